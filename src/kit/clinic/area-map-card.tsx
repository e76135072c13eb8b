import { useLayoutEffect, useRef, useState } from "react";
import { staticMapAddress } from "../../core/config/maps-script.ts";
import { t } from "../../phrases/translator.ts";
import { UiArrowLink } from "../actions/arrow-link.tsx";
import { UiRoundIconButton } from "../actions/round-icon-button.tsx";
import { UiText } from "../display/text.tsx";
import { useMobileLayout } from "../theme/theme-context.tsx";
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

const HEIGHT = 250;

export function UiAreaMapCard(props: UiAreaMapCardProps) {
  const { areaName, address, phone, addressOnClick, apiKey, lat, lng, mapOnClick, showMap } = props;
  const mobile = useMobileLayout();
  const link = useRef<HTMLAnchorElement>(null);
  const [width, setWidth] = useState(0);
  const [failed, setFailed] = useState<string>();
  useLayoutEffect(() => setWidth(link.current?.offsetWidth ?? 0), []);
  const map = showMap && staticMapAddress({ key: apiKey, latitude: lat, longitude: lng, width, height: HEIGHT });

  return (
    <div className="ui-area-map" style={{ pointerEvents: props.disablePointerEvents ? "none" : undefined }}>
      <UiArrowLink ref={link} onClick={addressOnClick ?? undefined} arrow={mobile && !!addressOnClick}>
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
      {map && map === failed && <UiText color="text_light">{t("Maps Not Available")}</UiText>}
      {map && map !== failed && (
        <div className="ui-area-map__map" style={{ width, height: HEIGHT, backgroundImage: `url("${map}")` }}>
          {/* A background does not tell when it cannot be fetched. */}
          <img src={map} alt="" hidden onError={() => setFailed(map)} />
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
