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
 * Returns to the search, or leaves the rescheduling without a change. On phones the header already has a back button,
 * so this button is shown only if the list is empty.
 */
export function SearchAgainButton({ isOnlyAction = false }) {
  const KIV = useKiv();
  const searchAgain = useStoreAction(handleBackButton);
  const isMobileList = useIsMobileList();
  const currentStartTime = useAvailabilities(
    (state) => isRescheduling(state) && state.rescheduling.prevReservation.startTime,
  );
  // Hides the button on a phone after a failed search for a new appointment, because the button "Try again" is enough
  // there.
  const hasFailed = useAvailabilities(hasSearchFailed);
  if (
    (isMobileList && (!isOnlyAction || (hasFailed && !currentStartTime))) ||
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
