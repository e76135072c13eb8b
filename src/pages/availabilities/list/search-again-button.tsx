import { formatClockTime } from "../../../core/formats/human-dates.ts";
import { UiBackButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import {
  handleBackButton,
  hasSearchFailed,
  isRescheduling,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { useMobileForm } from "./mobile-form.ts";

/** On phones the header leads back, so that it stands there only where nothing else is left to do. */
export function SearchAgainButton({ isNextStep = false }) {
  const KIV = useKiv();
  const searchAgain = useStoreAction(handleBackButton);
  const isMobileForm = useMobileForm();
  const kept = useAvailabilities((state) => isRescheduling(state) && state.rescheduling.prevReservation.startTime);
  // There the next step is another try.
  const hasFailed = useAvailabilities(hasSearchFailed);
  if ((isMobileForm && (!isNextStep || (hasFailed && !kept))) || (KIV.isFromKEZ111() && !kept)) return null;
  if (!isNextStep) {
    return (
      <UiBackButton className="qv-customer-change-search" onClick={() => searchAgain()}>
        {t("Search Again")}
      </UiBackButton>
    );
  }
  return (
    <div className="qv-search-again">
      <button type="button" className="qv-button qv-customer-change-search" onClick={() => searchAgain()}>
        {kept
          ? t("Kiv Reschedule Keep Time", [formatClockTime(KIV, kept)])
          : t(hasFailed ? "KIV Change Search" : "Search Again")}
      </button>
    </div>
  );
}
