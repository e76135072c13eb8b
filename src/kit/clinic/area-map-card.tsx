/*
 * Shows an area's name, address and phone number, with a static map below them if a map URL can be
 * made. The map needs a width in pixels, so the card first renders, measures its address link and
 * then renders again with that width. If the map image fails to load, a short text takes its
 * place.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { getStaticMapUrl } from "../../core/config/maps-script.ts";
import { t } from "../../translations/translator.ts";
import { UiArrowLink } from "../actions/arrow-link.tsx";
import { UiRoundIconButton } from "../actions/round-icon-button.tsx";
import { UiText } from "../display/text.tsx";
import { useIsNarrowWindow } from "../theme/theme-context.tsx";
import "./area-map-card.css";

interface UiAreaMapCardProps {
  areaName?: string | null;
  address?: string | null;
  phone?: string | null;
  addressOnClick?: (() => void) | null;
  apiKey: string;
  lat?: number | string | null;
  lng?: number | string | null;
  mapOnClick?: (() => void) | null;
  showMap?: boolean;
  /**
   * Turns off the mouse and touch for the whole card, including the phone link and the map button.
   */
  disablePointerEvents?: boolean;
}

/**
 * Used both in the requested URL and in the style, so that the image and its box have the same
 * height.
 */
const MAP_HEIGHT_PX = 250;

export function UiAreaMapCard(props: UiAreaMapCardProps) {
  const { areaName, address, phone, addressOnClick, apiKey, lat, lng, mapOnClick, showMap } = props;
  const mobile = useIsNarrowWindow();
  const linkRef = useRef<HTMLAnchorElement>(null);
  const [width, setWidth] = useState(0);
  // Holds the URL that failed rather than a flag, so a changed URL, for example after new
  // coordinates, gets a fresh attempt.
  const [failedUrl, setFailedUrl] = useState<string>();
  // Runs once after mounting and before the browser paints, so the first render with a width of 0
  // is not seen. The link is always rendered, which makes it usable for measuring even while there
  // is no map.
  useLayoutEffect(() => setWidth(linkRef.current?.offsetWidth ?? 0), []);
  const mapUrl =
    showMap && getStaticMapUrl({ key: apiKey, latitude: lat, longitude: lng, width, height: MAP_HEIGHT_PX });

  return (
    <div className="ui-area-map" style={{ pointerEvents: props.disablePointerEvents ? "none" : undefined }}>
      <UiArrowLink ref={linkRef} onClick={addressOnClick ?? undefined} arrow={mobile && !!addressOnClick}>
        <UiText size="medium" weight="semiBold" color="text">
          {areaName}
        </UiText>
        {address && <UiText color="text_light">{address}</UiText>}
      </UiArrowLink>
      {phone && (
        <a className="ui-area-map__phone" href={`tel:${phone}`}>
          {phone}
        </a>
      )}
      {mapUrl && mapUrl === failedUrl && <UiText color="text_light">{t("Maps Not Available")}</UiText>}
      {mapUrl && mapUrl !== failedUrl && (
        <div className="ui-area-map__map" style={{ width, height: MAP_HEIGHT_PX, backgroundImage: `url("${mapUrl}")` }}>
          {/* A CSS background has no error event, so this hidden image detects a failed map. */}
          <img src={mapUrl} alt="" hidden onError={() => setFailedUrl(mapUrl)} />
          {mapOnClick && (
            <div className="ui-area-map__button">
              <UiRoundIconButton
                label={t("KIV Open Map")}
                color="tufts_blue"
                icon="LocationArrowSolid"
                iconColor="white"
                iconSize="large"
                onClick={mapOnClick}
              />
            </div>
          )}
        </div>
      )}
    </div>
  );
}
