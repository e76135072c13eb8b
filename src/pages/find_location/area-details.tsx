import { useLayoutEffect, useRef, useState } from "react";
import { staticMapAddress } from "../../core/config/maps-script.ts";
import type { Kiv } from "../../core/kiv.ts";
import { goBackToList } from "../../core/navigation/way-back.ts";
import { UiIcon, useKiv } from "../../kit/index.ts";
import { safeMarkup } from "../../kit/markup.ts";
import { t } from "../../phrases/translator.ts";
import { openRightMap } from "../../services/navigation-apps.ts";
import { useHeaderBack, WayBack } from "../../shell/components/index.ts";
import { empty } from "../../utilities/emptiness.ts";
import { startVisit } from "../../visit/visit.ts";
import { addressForMap, addressLine, type Place } from "./places.ts";

const MAP_HEIGHT = 240;

function bookAt(KIV: Kiv, { areaid, areaTitle, province, region }: Place): void {
  const { config } = KIV;
  const answers = {
    areaid,
    areaTitle,
    ...(config.isSettingOn("activateProvincesResearch") && { province }),
    ...(config.isSettingOn("activateRegionsResearch") && { region }),
  };
  startVisit(KIV, answers, { entity: "area" });
}

/** To the places, unless another page has led here. Whoever has followed a link finds them, too. */
function goBack(KIV: Kiv, fromPage: string | null): void {
  if (fromPage) KIV.navigateBack();
  else if (!goBackToList(KIV)) KIV.changePage("find_location", null, { replace: true });
}

export function AreaDetails({ area, fromPage }: { area: Place; fromPage: string | null }) {
  const KIV = useKiv();
  const { face_img_link: picture, landline, adminEmail, webTitle, areaTitle, address, latitude, longitude } = area;
  useHeaderBack(() => goBack(KIV, fromPage));
  const mayBook =
    fromPage !== "find_doctor" &&
    KIV.isSearchEntitiesVisible("areas") &&
    empty(KIV.config.getInstanceShowDefaultArea()) &&
    KIV.TM.isMenuPageVisibileForUserRole("search");

  return (
    <div className="qv-page-stack qv-places">
      <WayBack onClick={() => goBack(KIV, fromPage)}>{t("Go Back")}</WayBack>
      <article className="qv-places__box qv-place">
        <div className={`qv-place__band ${picture ? "" : "qv-place__band--standard"}`}>
          <img src={picture || `${KIV.config.getKivImageBaseUrl()}/hospital-avatar-default.svg`} alt="" />
        </div>
        <div className="qv-place__texts">
          <h1>{webTitle || areaTitle}</h1>
          {mayBook && (
            <button type="button" className="qv-button qv-button--primary" onClick={() => bookAt(KIV, area)}>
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
              <p>{addressLine(area)}</p>
              {!KIV.isKioskKiv() && (
                <button
                  type="button"
                  className="qv-link"
                  onClick={() => void openRightMap(KIV, latitude ?? "", longitude ?? "", addressForMap(area))}
                >
                  {t("Facility Get Direction")}
                </button>
              )}
            </div>
          )}
          <Markup text={area.opening_hrs} />
          <StaticMap area={area} />
          <Markup text={area.how_to_arr} />
          <Markup text={area.webDescription} />
        </div>
      </article>
    </div>
  );
}

const Markup = ({ text }: { text?: string | null }) =>
  // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned where it is inserted
  text ? <div dangerouslySetInnerHTML={safeMarkup(text)} /> : null;

/** A picture of the map as wide as the page. Without a place or the maps service there is none, and no gap either. */
function StaticMap({ area: { latitude, longitude } }: { area: Place }) {
  const KIV = useKiv();
  const frame = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  const [isMissing, setMissing] = useState(false);
  useLayoutEffect(() => setWidth(Math.floor(frame.current?.offsetWidth ?? 0)), []);
  const key = KIV.config.getGoogleStaticMapAPIKey(KIV);
  const address = staticMapAddress({ key, latitude, longitude, width, height: MAP_HEIGHT });
  return (
    <div ref={frame}>
      {address && !isMissing && (
        <div id="google-static-map" style={{ width, height: MAP_HEIGHT, backgroundImage: `url("${address}")` }}>
          {/* A background does not tell when it cannot be fetched. */}
          <img src={address} alt="" hidden onError={() => setMissing(true)} />
        </div>
      )}
    </div>
  );
}
