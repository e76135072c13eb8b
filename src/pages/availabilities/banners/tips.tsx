import type { BooleanSettingName } from "../../../core/config/instance-settings.ts";
import { UiIcon, UiNotice, useKiv } from "../../../kit/index.ts";
import { useAvailabilities } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";

/** Shows a tip of the clinic. Clinics hide it with a setting or with an empty translation. */
function ClinicTip({ setting, text }: { setting: BooleanSettingName; text: string }) {
  const KIV = useKiv();
  if (!KIV.config.isSettingOn(setting) || text.trim() === "") return null;
  return (
    <div className="qv-slot-tip">
      <UiIcon name="CircleInfoSolid" size="medium" />
      <span>{text}</span>
    </div>
  );
}

export const AvailabilitiesTip = () => (
  <ClinicTip setting="showAvailabilitiesCommunication" text={t("Availabilities tip")} />
);

export const PriceTip = () => <ClinicTip setting="showPriceTooltip" text={t("Price tip")} />;

/**
 * Warns about slots that overlap with events in the patient's calendar. Shown only in the phone app, because browsers
 * cannot read this calendar.
 */
export function SlotConflictWarning() {
  const hasConflicts = useAvailabilities((state) => state.conflictingSlots.length > 0);
  if (!isMobileApp() || !hasConflicts) return null;
  return (
    <UiNotice type="warning" customClass="qv-slot-conflicts">
      <UiIcon name="ClockLight" size="medium" /> {t("KIV Some Slots Conflict")}
    </UiNotice>
  );
}
