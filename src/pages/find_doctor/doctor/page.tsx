/*
 * Draws the page of one doctor: a head card with the actions, a box with locations and the CV
 * link, and tabs for the curriculum and the reviews. All of it comes from the `doctor` object
 * passed in, except the reviews, which are given only the doctor's id. What appears depends on
 * three things together: the doctor's own flags, the clinic's settings and whether the user is
 * signed in. `Panels` keeps its own state for the tabs and drops the reviews tab once it is told
 * that there are none.
 */
import { useCallback, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { UiDoctorLanguages, UiDoctorRating, UiEntityPicture, UiEntryRow, UiIcon, useKiv } from "../../../kit/index.ts";
import { safeMarkup } from "../../../kit/markup.ts";
import { t } from "../../../phrases/translator.ts";
import { isWebAddress } from "../../../utilities/app-scheme.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { startVisit } from "../../../visit/visit.ts";
import { areaTitle, type Doctor } from "../doctors.ts";
import { Screen } from "../lists/screen.tsx";
import { Favourite } from "./favourite.tsx";
import { Reviews } from "./reviews.tsx";

/**
 * The comparison is strict, so a missing flag keeps ratings and reviews hidden unless
 * `wholeNumber` makes exactly 1 of it.
 */
const isOne = (value: unknown) => wholeNumber(value) === 1;

/**
 * One flag that is set is enough to take the button away, whatever the user's role. `every` also
 * hands the index and the array to `empty`, so a second parameter added to that function would
 * change the result here.
 */
const mayBeBooked = (KIV: Kiv, { isHidden, isHiddenResourceByTypology, is_machine }: Doctor) =>
  [isHidden, isHiddenResourceByTypology, is_machine].every(empty) && KIV.TM.isMenuPageVisibileForUserRole("search");

export function DoctorPage({ doctor }: { doctor: Doctor }) {
  const KIV = useKiv();
  const { resourceid, resourceName, name, title, email, areas, cv_link, privacy_review } = doctor;
  // The average and the written reviews share the doctor's flag but have separate settings. A
  // clinic can therefore show the stars here while `Panels` leaves out the reviews tab, or the
  // other way round.
  const hasRating = isOne(privacy_review) && KIV.config.isSettingOn("showDoctorReviews");
  // An "@" would have to be escaped in a CSS selector, so the id "a@b" gives the element id
  // "doctor-rating-a_b".
  const ratingId = String(resourceid).replaceAll("@", "_");
  // The title gets its own line only if the name doesn't already begin with it: "Dr." is left out
  // beside "Dr. A", but shown beside "A".
  return (
    <Screen>
      <article className="qv-doctor">
        <header className="qv-card qv-doctor__head">
          <UiEntityPicture of="doctor" address={doctor.face_img_link} size="large" />
          <div className="qv-doctor__who">
            <h1 className="qv-card__title">{name}</h1>
            {title && !name?.startsWith(title) && <p>{title}</p>}
            {hasRating && (
              <div id={`doctor-rating-${ratingId}`}>
                <UiDoctorRating average={doctor.avg_review} isPublic={privacy_review} />
              </div>
            )}
            <UiDoctorLanguages codes={doctor.langs} />
          </div>
          <div className="qv-doctor__actions">
            {KIV.config.isSettingOn("kivShowResourceEmail") && <Email address={email} />}
            {KIV.isLoggedIn() && <Favourite doctor={doctor} />}
          </div>
          {mayBeBooked(KIV, doctor) && (
            <button
              type="button"
              className="qv-button qv-button--primary qv-doctor__book"
              onClick={() => startVisit(KIV, { resourceid, resourceName }, { entity: "resource" })}
            >
              {t("Make a Reservation")}
            </button>
          )}
        </header>
        {(!empty(areas) || isWebAddress(cv_link)) && (
          <ul className="ui-entries qv-find__box">
            {areas?.map((area) => (
              <li key={area.areaid}>
                <UiEntryRow
                  title={areaTitle(area)}
                  picture={<UiIcon name="LocationDotSolid" color="primary" size="large" />}
                  route={`find_location/area/${pathSegment(area.areaid)}/fromPage/find_doctor`}
                  onOpen={() => KIV.goToLocationDetails(area.areaid ?? "", "find_doctor")}
                />
              </li>
            ))}
            {isWebAddress(cv_link) && (
              <li>
                <button
                  type="button"
                  className="ui-entry qv-doctor__cv"
                  onClick={() => KIV.DM.openURLNewTab(cv_link, KIV.config.isMobileApp())}
                >
                  <UiIcon name="FileLinesLight" color="primary" size="large" />
                  {t("App CV Link")}
                </button>
              </li>
            )}
          </ul>
        )}
        <Panels doctor={doctor} />
      </article>
    </Screen>
  );
}

function Email({ address }: { address?: string }) {
  const content = <UiIcon name="EnvelopeLight" size="large" />;
  // Shared by the link and the button, so that both look the same and have the same spoken name.
  // The icon alone has no text.
  const name = { className: "qv-doctor__round", "aria-label": t("App Send Email") };
  // A link has no `disabled` attribute, so a missing or empty address needs a real button to show
  // that the action is unavailable.
  return address ? (
    <a {...name} href={`mailto:${address}`}>
      {content}
    </a>
  ) : (
    <button {...name} type="button" disabled>
      {content}
    </button>
  );
}

function Panels({ doctor: { resourceid, cv_text, privacy_review } }: { doctor: Doctor }) {
  const KIV = useKiv();
  // Nothing sets this back to false, so the reviews tab stays away until `Panels` is mounted anew.
  const [hasNone, setNone] = useState(false);
  // Keeps the same identity between renders. An inline function would be a new prop each time, and
  // an effect that depends on it would run again.
  const onNone = useCallback(() => setNone(true), []);
  const hasReviews = isOne(privacy_review) && KIV.config.isSettingOn("showDoctorTextualReviews");
  // A tab whose condition fails leaves `false` in the array, and `flatMap` turns that into
  // nothing. Without a curriculum, [false, reviews] becomes [reviews].
  const tabs = [
    !empty(cv_text) && { name: "cv", label: t("Resource Curriculum Tab"), icon: "FileLinesLight" as const },
    hasReviews && !hasNone && { name: "reviews", label: t("Resource Reviews Tab"), icon: "StarSolid" as const },
  ].flatMap((tab) => tab || []);
  const [chosen, choose] = useState(tabs[0]?.name);
  // Has to come after the hooks, because React needs them called in the same order on each render.
  if (tabs.length === 0) return null;
  // The chosen tab can vanish. If "reviews" is chosen and `onNone` is called, only "cv" is left
  // and becomes active, without a second state update.
  const active = tabs.some(({ name }) => name === chosen) ? chosen : tabs[0]?.name;

  // The inactive panel is hidden but stays mounted, so changing tabs doesn't load the reviews
  // again. It also means that they begin to load while the curriculum is in front.
  return (
    <section className="qv-card">
      <div
        className="qv-doctor__tabs"
        role="tablist"
        onKeyDown={({ key, currentTarget }) => {
          if (key !== "ArrowLeft" && key !== "ArrowRight") return;
          // There are two at most, so that either key leads to the other one.
          const other = tabs.find(({ name }) => name !== active);
          if (!other) return;
          choose(other.name);
          // The other tab still has `tabIndex` -1 at this moment, but a script can focus it all
          // the same, so there is no need to wait for the next render.
          currentTarget.querySelector<HTMLElement>(`#doctor-tab-${other.name}`)?.focus();
        }}
      >
        {tabs.map(({ name, label, icon }) => (
          <button
            key={name}
            type="button"
            role="tab"
            id={`doctor-tab-${name}`}
            aria-selected={name === active}
            tabIndex={name === active ? 0 : -1}
            aria-controls={`doctor-panel-${name}`}
            onClick={() => choose(name)}
          >
            <UiIcon name={icon} size="medium" />
            {label}
          </button>
        ))}
      </div>
      {tabs.map(({ name }) => (
        <div
          key={name}
          id={`doctor-panel-${name}`}
          role="tabpanel"
          aria-labelledby={`doctor-tab-${name}`}
          hidden={name !== active}
        >
          {name === "cv" ? (
            // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned where it is inserted
            <div dangerouslySetInnerHTML={safeMarkup(cv_text ?? "")} />
          ) : (
            <Reviews resourceid={resourceid ?? ""} onNone={onNone} />
          )}
        </div>
      ))}
    </section>
  );
}
