/*
 * Shows one clinic location with its contacts, address, opening hours and map, and lets the user
 * book there. `fromPage` controls both the way back and whether booking is offered. Texts that
 * hold HTML go through `SanitizedHtml`, and the map measures its own width before it settles on an
 * image. Parts whose data is missing are left out.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { getStaticMapUrl } from "../../core/config/maps-script.ts";
import type { Kiv } from "../../core/kiv.ts";
import { goBackToList } from "../../core/navigation/return-route.ts";
import { UiIcon, useKiv } from "../../kit/index.ts";
import { sanitizeClinicHtml } from "../../kit/sanitize-html.ts";
import { openSearchForNewBooking } from "../../scheduling/booking-draft.ts";
import { openRightMap } from "../../services/navigation-apps.ts";
import { PageBackButton, useHeaderBackButton } from "../../shell/components/index.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { type ClinicLocation, formatAddressLine, formatFullAddress } from "./clinic-locations.ts";

/**
 * Used for the requested image and for the element that shows it, so both keep the same height.
 */
const MAP_HEIGHT_PX = 240;

function startBookingAtLocation(KIV: Kiv, { areaid, areaTitle, province, region }: ClinicLocation): void {
  const { config } = KIV;
  // A setting that is off spreads `false`, which adds no key. With only
  // `activateProvincesResearch` on, the criteria are `areaid`, `areaTitle` and `province`.
  const criteria = {
    areaid,
    areaTitle,
    ...(config.isSettingOn("activateProvincesResearch") && { province }),
    ...(config.isSettingOn("activateRegionsResearch") && { region }),
  };
  openSearchForNewBooking(KIV, criteria, { entity: "area" });
}

/**
 * Returns to `fromPage`, or else to the list of locations. If the app was opened with a link to this location, the
 * history contains no list, so the list replaces this page.
 */
function goBack(KIV: Kiv, fromPage: string | null): void {
  // An empty string counts as no page, like null. `goBackToList` is tried first, and `changePage`
  // runs only if it returns a falsy value.
  if (fromPage) KIV.navigateBack();
  else if (!goBackToList(KIV)) KIV.changePage("find_location", null, { replace: true });
}

export function AreaDetails({ area, fromPage }: { area: ClinicLocation; fromPage: string | null }) {
  const KIV = useKiv();
  const { face_img_link: picture, landline, adminEmail, webTitle, areaTitle, address, latitude, longitude } = area;
  useHeaderBackButton(() => goBack(KIV, fromPage));
  // All four conditions must hold. A user who comes from the doctor search gets no booking button,
  // nor does anyone if a default area is configured or the search page is not visible for the
  // role.
  const canBook =
    fromPage !== "find_doctor" &&
    KIV.isSearchEntitiesVisible("areas") &&
    empty(KIV.config.getInstanceShowDefaultArea()) &&
    KIV.TM.isMenuPageVisibileForUserRole("search");

  // The address block depends on the street: a location with only a city shows neither the address
  // line nor the directions. Kiosks show the address without the directions link. Missing
  // coordinates are passed on as "", together with the full address.
  return (
    <div className="qv-page-stack qv-places">
      <PageBackButton onClick={() => goBack(KIV, fromPage)}>{t("Go Back")}</PageBackButton>
      <article className="qv-places__box qv-place">
        <div className={`qv-place__band ${picture ? "" : "qv-place__band--standard"}`}>
          <img src={picture || `${KIV.config.getKivImageBaseUrl()}/hospital-avatar-default.svg`} alt="" />
        </div>
        <div className="qv-place__texts">
          <h1>{webTitle || areaTitle}</h1>
          {canBook && (
            <button
              type="button"
              className="qv-button qv-button--primary"
              onClick={() => startBookingAtLocation(KIV, area)}
            >
              {t("Make a Reservation")}
            </button>
          )}
          {(landline || adminEmail) && (
            <div className="qv-place__contacts">
              {landline && (
                <a className="qv-button" href={`tel:${landline}`}>
                  <UiIcon name="PhoneSolid" size="medium" />
                  {landline}
                </a>
              )}
              {adminEmail && (
                <a className="qv-button" href={`mailto:${adminEmail}`}>
                  <UiIcon name="EnvelopeLight" size="medium" />
                  {adminEmail}
                </a>
              )}
            </div>
          )}
          {address && (
            <div>
              <p>{formatAddressLine(area)}</p>
              {!KIV.isKioskKiv() && (
                <button
                  type="button"
                  className="qv-link"
                  onClick={() => void openRightMap(KIV, latitude ?? "", longitude ?? "", formatFullAddress(area))}
                >
                  {t("Facility Get Direction")}
                </button>
              )}
            </div>
          )}
          <SanitizedHtml text={area.opening_hrs} />
          <StaticMap area={area} />
          <SanitizedHtml text={area.how_to_arr} />
          <SanitizedHtml text={area.webDescription} />
        </div>
      </article>
    </div>
  );
}

/**
 * HTML from the records must pass through `sanitizeClinicHtml` before React inserts it unescaped.
 * Null or empty text renders no element at all.
 */
const SanitizedHtml = ({ text }: { text?: string | null }) =>
  // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized
  text ? <div dangerouslySetInnerHTML={sanitizeClinicHtml(text)} /> : null;

/**
 * Shows an image of the map, as wide as the page. Shows nothing if the coordinates or the API key are missing, or if
 * the image cannot be loaded.
 */
function StaticMap({ area: { latitude, longitude } }: { area: ClinicLocation }) {
  const KIV = useKiv();
  // The container is rendered even without a map, because its width has to be known before the map
  // can be sized.
  const container = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  // Stays true until the component is mounted anew, so a failed image is not requested again.
  const [hasImageFailed, setImageFailed] = useState(false);
  // Runs after the first render but before the browser paints, so the width of 0 is never visible.
  // The empty dependency list means that later resizing does not change the map.
  useLayoutEffect(() => setWidth(Math.floor(container.current?.offsetWidth ?? 0)), []);
  const key = KIV.config.getGoogleStaticMapAPIKey(KIV);
  // In a container 360 pixels wide, the second render asks for an image of 360 by 240.
  const mapUrl = getStaticMapUrl({ key, latitude, longitude, width, height: MAP_HEIGHT_PX });
  return (
    <div ref={container}>
      {mapUrl && !hasImageFailed && (
        <div id="google-static-map" style={{ width, height: MAP_HEIGHT_PX, backgroundImage: `url("${mapUrl}")` }}>
          {/* This hidden image reports loading errors, because a background image does not. */}
          <img src={mapUrl} alt="" hidden onError={() => setImageFailed(true)} />
        </div>
      )}
    </div>
  );
}
