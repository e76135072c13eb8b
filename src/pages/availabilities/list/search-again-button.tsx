import { formatClockTime } from "../../../core/formats/human-dates.ts";
import { UiBackButton, useKiv } from "../../../kit/index.ts";
import {
  handleBackButton,
  hasSearchFailed,
  isRescheduling,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { useIsMobileList } from "./mobile-list-context.ts";

/**
 * Returns to the search. On phones the header has a back button, so this one is shown only if there is nothing else to
 * do.
 */
export function SearchAgainButton({ isNextStep: isOnlyAction = false }) {
  const KIV = useKiv();
  const searchAgain = useStoreAction(handleBackButton);
  const isMobileForm = useIsMobileList();
  const currentStartTime = useAvailabilities(
    (state) => isRescheduling(state) && state.rescheduling.prevReservation.startTime,
  );
  // After a failed search on a phone, the button "Try again" is enough.
  const hasFailed = useAvailabilities(hasSearchFailed);
  if (
    (isMobileForm && (!isOnlyAction || (hasFailed && !currentStartTime))) ||
    (KIV.isFromKEZ111() && !currentStartTime)
  )
    return null;
  if (!isOnlyAction) {
    return (
      <UiBackButton className="qv-customer-change-search" onClick={() => searchAgain()}>
        {t("Search Again")}
      </UiBackButton>
    );
  }
  return (
    <div className="qv-search-again">
      <button type="button" className="qv-button qv-customer-change-search" onClick={() => searchAgain()}>
        {currentStartTime
          ? t("Kiv Reschedule Keep Time", [formatClockTime(KIV, currentStartTime)])
          : t(hasFailed ? "KIV Change Search" : "Search Again")}
      </button>
    </div>
  );
}
