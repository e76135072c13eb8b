import { useState } from "react";
import { getTimeZoneOffsetSeconds } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ConfirmActionDialog } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { Availability } from "../../../visit/slot.ts";
import { useAvailabilities } from "../../../visit/store/index.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Markup by language. */
    summaryAvailabilityAdditionalInfo: Record<string, string | undefined>;
    /** Minutes. */
    kivShowBannerIfAvailabilityTooClose: number | string;
    kivSummaryAvailabilityBanner: unknown;
  }
}

interface Banner {
  markup: string;
  isWarning: boolean;
}

/** `slot` only of a booking of a single appointment. */
function bannersOf(KIV: Kiv, slot: Availability | undefined): Banner[] {
  const information = KIV.config.getInstanceConfig("summaryAvailabilityAdditionalInfo");
  const markup = information?.[String(KIV.config.get("lang"))] ?? "";
  const minutes = KIV.config.getInstanceConfig("kivShowBannerIfAvailabilityTooClose");
  const isTooClose =
    slot !== undefined &&
    !empty(minutes) &&
    KIV.isAdminLoggedIn() &&
    getTimeZoneOffsetSeconds(KIV, slot.start_datetime_timestamp) < 60 * Number(minutes);
  return [
    ...(empty(markup) ? [] : [{ markup, isWarning: false }]),
    ...(isTooClose ? [{ markup: t("Kiv Availability Too Close", [minutes]), isWarning: true }] : []),
  ];
}

export function SummaryBanners() {
  const KIV = useKiv();
  const slot = useAvailabilities((state) => (state.isMultiple ? undefined : state.selectedAvailabilities[0]));
  return bannersOf(KIV, slot).map(({ markup, isWarning }) => (
    <div key={markup} className={`qv-alert qv-summary__banner${isWarning ? " qv-alert--warning" : ""}`}>
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
      <UiText size="medium" dangerouslySetInnerHTML={markup} />
    </div>
  ));
}

export const ALERT_PLACE = "qv-js-open-dialog-summary-availability";

/** What the clinic wants every patient to read before booking. */
export function SummaryAlertDialog() {
  const KIV = useKiv();
  const [isOpen, setOpen] = useState(true);
  if (empty(KIV.config.getInstanceConfig("kivSummaryAvailabilityBanner"))) return null;
  return (
    <ConfirmActionDialog
      open={isOpen}
      description={t("Kiv Summary Alert")}
      confirmButtonLabel={t("Close")}
      confirmAction={() => setOpen(false)}
    />
  );
}
