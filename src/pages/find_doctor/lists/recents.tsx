/*
 * Renders recent doctors in two forms that take the same array: rows, or contact cards with a
 * `mailto:` link. Both sit inside `Screen`, which supplies the title and the way back, and both
 * fall back to `NoResources` when the array is empty.
 */
import { UiEntityPicture } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { RecentDoctor } from "../doctors.ts";
import { DoctorRows } from "./doctor-rows.tsx";
import { NoResources, Screen } from "./screen.tsx";

const LAST_VISIT = "Last Reservation [C]";

interface RecentsProps {
  doctors: readonly RecentDoctor[];
}

export const RecentsResources = ({ doctors }: RecentsProps) => (
  <Screen title={t("Search Doctor Recent")}>
    {doctors.length > 0 ? (
      <div className="qv-find__box">
        <DoctorRows doctors={doctors} />
      </div>
    ) : (
      <NoResources />
    )}
  </Screen>
);

/**
 * The introduction stays visible above the empty state. `machid` is the React key, so it must be
 * unique among the doctors. Only `reservations[0]` is read for the date, so the order of that
 * array matters.
 */
export const RecentsResourcesToContact = ({ doctors }: RecentsProps) => (
  <Screen title={t("App Send Email")}>
    <p className="qv-alert">{t("App Talk Doctor Intro")}</p>
    {doctors.length === 0 && <NoResources />}
    {doctors.map(({ machid, name, typologyTitle, face_img_link, adminEmail, reservations }) => (
      <section key={machid} className="qv-card qv-find__contact">
        <UiEntityPicture of="doctor" address={face_img_link} />
        <div>
          <h2>{name}</h2>
          <p>{typologyTitle}</p>
          <p>
            {t(LAST_VISIT)}: {reservations[0]?.start_date}
          </p>
          {adminEmail && (
            <a className="qv-button" href={`mailto:${adminEmail}`}>
              {t("App Send Email")}
            </a>
          )}
        </div>
      </section>
    ))}
  </Screen>
);
