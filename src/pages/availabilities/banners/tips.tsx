import type { SwitchName } from "../../../core/config/instance-settings.ts";
import { UiIcon, UiNotice, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { useAvailabilities } from "../../../visit/store/index.ts";

/** Clinics switch a tip off by its setting, or by a phrase of blanks. */
function Tip({ setting, text }: { setting: SwitchName; text: string }) {
  const KIV = useKiv();
  if (!KIV.config.isSettingOn(setting) || text.trim() === "") return null;
  return (
    <div className="qv-slot-tip">
      <UiIcon name="CircleInfoSolid" size="medium" />
      <span>{text}</span>
    </div>
  );
}

export const AvailabilitiesTip = () => <Tip setting="showAvailabilitiesCommunication" text={t("Availabilities tip")} />;

export const PriceTip = () => <Tip setting="showPriceTooltip" text={t("Price tip")} />;

/** Only the phone app knows the patient's calendar. */
export function SlotConflictWarning() {
  const hasConflicts = useAvailabilities((state) => state.conflictingSlots.length > 0);
  if (!isMobileApp() || !hasConflicts) return null;
  return (
    <UiNotice type="warning" customClass="qv-slot-conflicts">
      <UiIcon name="ClockLight" size="medium" /> {t("KIV Some Slots Conflict")}
    </UiNotice>
  );
}
