/*
 * Renders the page of one doctor: a header with contact, favourite and booking actions, a list of
 * locations with the CV link, and tabs for the CV text and the reviews. What appears depends on
 * the doctor's own fields together with clinic settings, login and role. The tabs keep their own
 * state, because the reviews report only after they are rendered that there are none, and their
 * tab then disappears.
 */
import { useCallback, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import {
  UiDoctorLanguages,
  UiDoctorOrAreaPicture,
  UiDoctorRating,
  UiIcon,
  UiListItem,
  useKiv,
} from "../../../kit/index.ts";
import { sanitizeClinicHtml } from "../../../kit/sanitize-html.ts";
import { openSearchForNewBooking } from "../../../scheduling/booking-draft.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { isWebUrl } from "../../../utilities/url-checks.ts";
import { type Doctor, getLocationTitle } from "../doctors.ts";
import { FindDoctorSubpageLayout } from "../lists/subpage-layout.tsx";
import { FavouriteButton } from "./favourite-button.tsx";
import { Reviews } from "./reviews.tsx";

/**
 * Other non-zero values do not count: 2 gives false, although it is truthy.
 */
const isExactlyOne = (value: unknown) => toInteger(value) === 1;

/**
 * Each of the three flags must be empty, and the user's role must have access to the search page,
 * since that is where booking starts.
 */
const canBeBooked = (KIV: Kiv, { isHidden, isHiddenResourceByTypology, is_machine }: Doctor) =>
  [isHidden, isHiddenResourceByTypology, is_machine].every(empty) && KIV.TM.isMenuPageVisibileForUserRole("search");

/**
 * The title is left out when the name already begins with it: "Dr." is not repeated beside "Dr.
 * Rossi". The box below the header is rendered if there are locations or a valid CV link, so one
 * of them is enough.
 */
export function DoctorPage({ doctor }: { doctor: Doctor }) {
  const KIV = useKiv();
  const { resourceid, resourceName, name, title, email, areas, cv_link, privacy_review } = doctor;
  // Needs both the doctor's privacy value and the clinic's setting. The textual reviews further
  // down depend on a setting of their own.
  const hasRating = isExactlyOne(privacy_review) && KIV.config.isSettingOn("showDoctorReviews");
  // An "@" would need escaping in a CSS selector, so "12@3" becomes "12_3" in the element's id.
  const ratingId = String(resourceid).replaceAll("@", "_");
  return (
    <FindDoctorSubpageLayout>
      <article className="qv-doctor">
        <header className="qv-card qv-doctor__head">
          <UiDoctorOrAreaPicture of="doctor" url={doctor.face_img_link} size="large" />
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
            {KIV.config.isSettingOn("kivShowResourceEmail") && <EmailButton address={email} />}
            {KIV.isLoggedIn() && <FavouriteButton doctor={doctor} />}
          </div>
          {canBeBooked(KIV, doctor) && (
            <button
              type="button"
              className="qv-button qv-button--primary qv-doctor__book"
              onClick={() => openSearchForNewBooking(KIV, { resourceid, resourceName }, { entity: "resource" })}
            >
              {t("Make a Reservation")}
            </button>
          )}
        </header>
        {(!empty(areas) || isWebUrl(cv_link)) && (
          <ul className="ui-entries qv-find__box">
            {areas?.map((area) => (
              <li key={area.areaid}>
                <UiListItem
                  title={getLocationTitle(area)}
                  picture={<UiIcon name="LocationDotSolid" color="primary" size="large" />}
                  route={`find_location/area/${encodePathSegment(area.areaid)}/fromPage/find_doctor`}
                  onOpen={() => KIV.goToLocationDetails(area.areaid ?? "", "find_doctor")}
                />
              </li>
            ))}
            {isWebUrl(cv_link) && (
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
        <DoctorTabs doctor={doctor} />
      </article>
    </FindDoctorSubpageLayout>
  );
}

/**
 * Without an address it renders a disabled button in place of the link, because an anchor has no
 * disabled state. The actions thus keep their layout.
 */
function EmailButton({ address }: { address?: string }) {
  const icon = <UiIcon name="EnvelopeLight" size="large" />;
  // Shared by both variants. The label is needed because the icon carries no text.
  const name = { className: "qv-doctor__round", "aria-label": t("App Send Email") };
  return address ? (
    <a {...name} href={`mailto:${address}`}>
      {icon}
    </a>
  ) : (
    <button {...name} type="button" disabled>
      {icon}
    </button>
  );
}

/**
 * Both panels are rendered and the inactive one is merely hidden. Reviews is therefore mounted
 * while the CV is selected, and can report that it is empty before the user opens its tab.
 */
function DoctorTabs({ doctor: { resourceid, cv_text, privacy_review } }: { doctor: Doctor }) {
  const KIV = useKiv();
  // Changes once, from false to true. That removes the reviews tab and unmounts Reviews with it.
  const [hasNoReviews, setHasNoReviews] = useState(false);
  // Stays the same function across renders, so Reviews does not receive a new prop each time.
  const onNoReviews = useCallback(() => setHasNoReviews(true), []);
  const hasReviews = isExactlyOne(privacy_review) && KIV.config.isSettingOn("showDoctorTextualReviews");
  // Conditions that fail leave false or undefined in the array, and flatMap drops those, so the
  // array holds real tabs in display order.
  const tabs = [
    !empty(cv_text) && { name: "cv", label: t("Resource Curriculum Tab"), icon: "FileLinesLight" as const },
    hasReviews && !hasNoReviews && { name: "reviews", label: t("Resource Reviews Tab"), icon: "StarSolid" as const },
  ].flatMap((tab) => tab || []);
  // The initial value is taken from the first render alone; later changes to the tabs are handled
  // by activeTab.
  const [selectedTab, setSelectedTab] = useState(tabs[0]?.name);
  // Must stay below the hooks, because React requires the same hooks to run on every render.
  if (tabs.length === 0) return null;
  // Falls back to the first tab when the selected one is gone. If "reviews" was selected and turns
  // out to be empty, "cv" becomes active.
  const activeTab = tabs.some(({ name }) => name === selectedTab) ? selectedTab : tabs[0]?.name;

  return (
    <section className="qv-card">
      <div
        className="qv-doctor__tabs"
        role="tablist"
        onKeyDown={({ key, currentTarget }) => {
          // Other keys keep their normal browser behaviour.
          if (key !== "ArrowLeft" && key !== "ArrowRight") return;
          // Both arrow keys select the other tab, because there are at most two.
          const otherTab = tabs.find(({ name }) => name !== activeTab);
          // With a single tab there is nothing to switch to.
          if (!otherTab) return;
          setSelectedTab(otherTab.name);
          // Focus has to follow the selection, because the tab that was left gets tabIndex -1. The
          // new tab can take focus before the next render, since -1 excludes an element from
          // tabbing but not from focus().
          currentTarget.querySelector<HTMLElement>(`#doctor-tab-${otherTab.name}`)?.focus();
        }}
      >
        {tabs.map(({ name, label, icon }) => (
          <button
            key={name}
            type="button"
            role="tab"
            id={`doctor-tab-${name}`}
            aria-selected={name === activeTab}
            tabIndex={name === activeTab ? 0 : -1}
            aria-controls={`doctor-panel-${name}`}
            onClick={() => setSelectedTab(name)}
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
          hidden={name !== activeTab}
        >
          {name === "cv" ? (
            // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized
            <div dangerouslySetInnerHTML={sanitizeClinicHtml(cv_text ?? "")} />
          ) : (
            <Reviews resourceid={resourceid ?? ""} onNoReviews={onNoReviews} />
          )}
        </div>
      ))}
    </section>
  );
}
