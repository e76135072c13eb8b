import { UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import {
  currentPage,
  currentSearch,
  nextWeek,
  prevWeek,
  shownDays,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";

export function PreviousWeekArrow() {
  const isFirst = useAvailabilities(currentPage) === 1;
  const goBack = useStoreAction(prevWeek);
  return (
    <button
      type="button"
      className="qv-week-arrow"
      aria-label={t("Previous: week")}
      aria-disabled={isFirst}
      onClick={() => !isFirst && void goBack()}
    >
      <UiIcon name="ChevronLeftSolid" size="medium" />
    </button>
  );
}

export function NextWeekArrow() {
  const goOn = useStoreAction(nextWeek);
  return (
    <button type="button" className="qv-week-arrow" aria-label={t("Next: week")} onClick={() => void goOn()}>
      <UiIcon name="ChevronRightSolid" size="medium" />
    </button>
  );
}

export function WeekChooser() {
  const KIV = useKiv();
  const days = useAvailabilities((state) => shownDays(KIV, currentSearch(state)));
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
  const isFirst = useAvailabilities(currentPage) === 1;
  const goBack = useStoreAction(prevWeek);
  const goOn = useStoreAction(nextWeek);
  if (!isShown) return null;
  return (
    <div className="qv-week-buttons">
      {!isFirst && (
        <button type="button" className="qv-button" onClick={() => void goBack()}>
          <UiIcon name="ArrowLeftLight" size="medium" />
          {t("Previous: week")}
        </button>
      )}
      <button type="button" className="qv-button qv-button--primary" onClick={() => void goOn()}>
        {t("Next: week")}
        <UiIcon name="ArrowRightLight" size="medium" />
      </button>
    </div>
  );
}
