/*
 * Shows an area's name, address and phone number as a link, with a static map image below it. The
 * image is requested in the exact width of the link, which is known only after layout. The first
 * render therefore leaves out the map, a layout effect stores the measured width, and the next
 * render adds the map.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { t } from "../core/translator.ts";
import { UiArrowLink } from "./arrow-link.tsx";
import { UiRoundIconButton } from "./round-icon-button.tsx";
import { UiText } from "./text.tsx";
import { useMobileLayout } from "./theme-context.tsx";
import "./area-map-card.css";

interface UiAreaMapCardProps {
  areaName?: string | null;
  address?: string | null;
  phone?: string | null;
  addressOnClick?: (() => void) | null;
  /** Key of the map service. */
  apiKey: string;
  lat?: number | string | null;
  lng?: number | string | null;
  mapOnClick?: (() => void) | null;
  showMap?: boolean;
  disablePointerEvents?: boolean;
}

/**
 * Pixels. Used for the element and for the requested image, so that both have the same size.
 */
const HEIGHT = 250;

export function UiAreaMapCard(props: UiAreaMapCardProps) {
  const { areaName, address, phone, addressOnClick, apiKey, lat, lng, mapOnClick, showMap } = props;
  const mobile = useMobileLayout();
  const link = useRef<HTMLAnchorElement>(null);
  const [width, setWidth] = useState(0);
  // Runs once, before the browser paints. While the width is 0, no map is rendered and no image is
  // requested.
  useLayoutEffect(() => setWidth(link.current?.offsetWidth ?? 0), []);

  return (
    <div className="ui-area-map" style={{ pointerEvents: props.disablePointerEvents ? "none" : undefined }}>
      <UiArrowLink ref={link} onClick={addressOnClick ?? undefined} arrow={mobile && !!addressOnClick}>
        <UiText size="medium" weight="medium" color="text">
          {areaName}
        </UiText>
        {[address, phone].map(
          (line) =>
            line && (
              <UiText key={line} color="text_light">
                {line}
              </UiText>
            ),
        )}
      </UiArrowLink>
      {width > 0 && showMap && apiKey && (
        <div
          className="ui-area-map__map"
          style={{ width, height: HEIGHT, backgroundImage: `url("${mapAddress(apiKey, `${lat},${lng}`, width)}")` }}
        >
          <div className="ui-area-map__button">
            <UiRoundIconButton
              label={t("KIV Open Map")}
              color="tufts_blue"
              icon="LocationArrowSolid"
              iconColor="white"
              iconSize="large"
              onClick={mapOnClick ?? undefined}
            />
          </div>
        </div>
      )}
    </div>
  );
}

/**
 * Uses the place both as the centre and as the marker. A width of 300 gives `size=300x250`.
 * `URLSearchParams` also encodes a double quote as `%22`, so a value cannot end the quoted
 * `url("…")` in the style.
 */
function mapAddress(key: string, place: string, width: number): string {
  const query = new URLSearchParams({ key, center: place, zoom: "15", size: `${width}x${HEIGHT}`, markers: place });
  return `https://maps.googleapis.com/maps/api/staticmap?${query}`;
}
