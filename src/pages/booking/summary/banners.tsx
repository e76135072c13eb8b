/*
 * Builds the notices of the booking summary: banners within the page and a dialog on top of it.
 * `getBannerTexts` turns the clinic's settings and the chosen slot into a list of texts, and
 * `SummaryBanners` renders one box for each, so an empty list shows nothing. `SummaryAlertDialog`
 * depends only on its own setting and keeps its open state locally.
 */
import { useState } from "react";
import { getTimeZoneOffsetSeconds } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiText, useKiv } from "../../../kit/index.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import { useAvailabilities } from "../../../scheduling/store/index.ts";
import { ConfirmActionDialog } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** HTML by language. */
    summaryAvailabilityAdditionalInfo: Record<string, string | undefined>;
    /** In minutes. */
    kivShowBannerIfAvailabilityTooClose: number | string;
    /**
     * Only switches the dialog on when it is not empty. The text itself comes from the translation
     * `Kiv Summary Alert`.
     */
    kivSummaryAvailabilityBanner: unknown;
  }
}

interface BannerText {
  markup: string;
  isWarning: boolean;
}

/** `slot` is undefined for a booking of several appointments. */
function getBannerTexts(KIV: Kiv, slot: Availability | undefined): BannerText[] {
  const textsByLanguage = KIV.config.getInstanceConfig("summaryAvailabilityAdditionalInfo");
  const markup = textsByLanguage?.[String(KIV.config.get("lang"))] ?? "";
  const minutes = KIV.config.getInstanceConfig("kivShowBannerIfAvailabilityTooClose");
  // Only staff get this warning, and only for a single slot. The setting is in minutes and the
  // compared value in seconds: with 30, the warning appears below 1800, but not at exactly 1800.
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
  return getBannerTexts(KIV, slot).map(({ markup, isWarning }) => (
    <div key={markup} className={`qv-alert qv-summary__banner${isWarning ? " qv-alert--warning" : ""}`}>
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
      <UiText size="medium" isClinicText dangerouslySetInnerHTML={markup} />
    </div>
  ));
}

export const ALERT_ANCHOR_CLASS = "qv-js-open-dialog-summary-availability";

/** Shows a message of the clinic that every patient should read before booking. */
export function SummaryAlertDialog() {
  const KIV = useKiv();
  // Starts open, so the dialog appears as soon as the summary mounts. Closing it is not stored
  // anywhere, so a new mount shows it again.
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
