/*
 * Lets the user page through the weeks of the list, with arrows around the shown days or with text
 * buttons. Both variants run the same store actions, `prevWeek` and `nextWeek`, and read the page
 * number from the store, so they stay in step without props. The flags `weekNavigation.top` and
 * `weekNavigation.bottom` decide separately whether each variant appears.
 */
import { UiIcon, useKiv } from "../../../kit/index.ts";
import {
  formatShownDays,
  getShownPageNumber,
  getShownSearch,
  nextWeek,
  prevWeek,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";

export function PreviousWeekArrow() {
  // Pages count from 1. The arrow is marked with `aria-disabled`, which keeps it focusable but
  // does not stop clicks, so the click handler has to check `isFirst` as well.
  const isFirst = useAvailabilities(getShownPageNumber) === 1;
  const showPreviousWeek = useStoreAction(prevWeek);
  return (
    <button
      type="button"
      className="qv-week-arrow"
      aria-label={t("Previous: week")}
      aria-disabled={isFirst}
      onClick={() => !isFirst && void showPreviousWeek()}
    >
      <UiIcon name="ChevronLeftSolid" size="medium" />
    </button>
  );
}

export function NextWeekArrow() {
  const showNextWeek = useStoreAction(nextWeek);
  return (
    <button type="button" className="qv-week-arrow" aria-label={t("Next: week")} onClick={() => void showNextWeek()}>
      <UiIcon name="ChevronRightSolid" size="medium" />
    </button>
  );
}

export function WeekChooser() {
  const KIV = useKiv();
  // If this yields an empty text, the heading asks the user to choose a week instead.
  const days = useAvailabilities((state) => formatShownDays(KIV, getShownSearch(state)));
  const isShown = useAvailabilities((state) => state.weekNavigation.top);
  if (!isShown) return null;
  return (
    <div className="qv-week-chooser">
      <PreviousWeekArrow />
      <h2 className="qv-week-chooser__days">{days || t("New Kiv Choose Week")}</h2>
      <NextWeekArrow />
    </div>
  );
}

export function WeekNavigationButtons() {
  const isShown = useAvailabilities((state) => state.weekNavigation.bottom);
  // On page 1 the back button is left out here, whereas the arrow stays visible and is marked as
  // disabled.
  const isFirst = useAvailabilities(getShownPageNumber) === 1;
  const showPreviousWeek = useStoreAction(prevWeek);
  const showNextWeek = useStoreAction(nextWeek);
  if (!isShown) return null;
  return (
    <div className="qv-week-buttons">
      {!isFirst && (
        <button type="button" className="qv-button" onClick={() => void showPreviousWeek()}>
          <UiIcon name="ArrowLeftLight" size="medium" />
          {t("Previous: week")}
        </button>
      )}
      <button type="button" className="qv-button qv-button--primary" onClick={() => void showNextWeek()}>
        {t("Next: week")}
        <UiIcon name="ArrowRightLight" size="medium" />
      </button>
    </div>
  );
}
