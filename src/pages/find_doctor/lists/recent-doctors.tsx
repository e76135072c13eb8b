/*
 * Shows the doctors of a patient's past appointments, either as rows that lead to the doctors or
 * as cards for writing an email. `showDoctorsOfPastAppointments` picks one of the two by its
 * purpose and passes an empty array if nothing was loaded, for example without a login.
 */
import { UiDoctorOrAreaPicture } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import type { DoctorWithAppointments } from "../doctors.ts";
import { DoctorRows } from "./doctor-rows.tsx";
import { FindDoctorSubpageLayout, NoResources } from "./subpage-layout.tsx";

const LAST_APPOINTMENT_TRANSLATION_KEY = "Last Reservation [C]";

interface RecentsResourcesProps {
  doctors: readonly DoctorWithAppointments[];
}

export const RecentsResources = ({ doctors }: RecentsResourcesProps) => (
  <FindDoctorSubpageLayout title={t("Search Doctor Recent")}>
    {doctors.length > 0 ? (
      <div className="qv-find__box">
        <DoctorRows doctors={doctors} />
      </div>
    ) : (
      <NoResources />
    )}
  </FindDoctorSubpageLayout>
);

/**
 * The first entry of `reservations` is printed as the last appointment, so the caller must put the
 * latest one first. Without entries, the label stays with no date. A doctor without `adminEmail`
 * keeps the card but gets no link.
 */
export const RecentsResourcesToContact = ({ doctors }: RecentsResourcesProps) => (
  <FindDoctorSubpageLayout title={t("App Send Email")}>
    <p className="qv-alert">{t("App Talk Doctor Intro")}</p>
    {doctors.length === 0 && <NoResources />}
    {doctors.map(({ machid, name, typologyTitle, face_img_link, adminEmail, reservations }) => (
      <section key={machid} className="qv-card qv-find__contact">
        <UiDoctorOrAreaPicture of="doctor" url={face_img_link} />
        <div>
          <h2>{name}</h2>
          <p>{typologyTitle}</p>
          <p>
            {t(LAST_APPOINTMENT_TRANSLATION_KEY)}: {reservations[0]?.start_date}
          </p>
          {adminEmail && (
            <a className="qv-button" href={`mailto:${adminEmail}`}>
              {t("App Send Email")}
            </a>
          )}
        </div>
      </section>
    ))}
  </FindDoctorSubpageLayout>
);
