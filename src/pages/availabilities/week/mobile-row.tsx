/*
 * Renders a doctor or location of the week list for narrow screens. `MobileResourceRow` shows all
 * days at once if the list has one row, and otherwise a pager with one day at a time. The pager
 * keeps its day, expansion and screen position in the list part state under the row's `groupKey`.
 * At either end of the week it passes this state to `prevWeek` or `nextWeek`, and after the new
 * render a layout effect puts the row back where it was.
 */
import { memo, useLayoutEffect, useRef } from "react";
import { formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { dayColumnKeys, type RowDay, type WeekRow } from "../../../scheduling/grouping/row-types.ts";
import {
  getShownPageNumber,
  nextWeek,
  prevWeek,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { keepElementPosition } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";
import { RowAvatar, RowDetails, useRowName } from "../details/index.ts";
import { ControlledSlotGrid, SlotGrid } from "./slot-grid.tsx";
import { useListPartView } from "./use-list-part-view.ts";

/**
 * Keeps the order of `dayColumnKeys`. The result is empty if the week has no free slots, which
 * callers must handle.
 */
const getDaysWithSlots = (days: WeekRow["days"]): RowDay[] =>
  dayColumnKeys.map((key) => days[key]).filter(({ slots }) => slots.length > 0);

interface DaysProps {
  row: WeekRow;
  /** The doctor and the location, for screen readers. */
  rowName: string;
}

/**
 * Drops a missing date or an empty name, so no stray comma is read out.
 */
const formatDayLabel = (date: string | undefined, rowName: string) => [date, rowName].filter(Boolean).join(", ");

/** Shows all days with free slots below each other. Used if the list has only one row. */
const MobileDayList = ({ row: { days, groupKey }, rowName }: DaysProps) =>
  getDaysWithSlots(days).map(({ dayUi, dateFull, slots }) => (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is only for form fields
    <div key={dayUi.date} className="qv-mobile-day" role="group" aria-label={formatDayLabel(dateFull, rowName)}>
      <div className="qv-mobile-day__date">
        <div className="qv-week-day__name">{dayUi.name}</div>
        <div>{dayUi.date}</div>
      </div>
      <SlotGrid slots={slots} partKey={`${groupKey} ${dateFull}`} />
    </div>
  ));

/**
 * Shows one day at a time. Before the first and after the last day, it loads the previous or next week and stays at the
 * same row.
 */
function MobileDayPager({ row, rowName }: DaysProps) {
  const KIV = useKiv();
  const isFirstPage = useAvailabilities(getShownPageNumber) === 1;
  const showPreviousWeek = useStoreAction(prevWeek);
  const showNextWeek = useStoreAction(nextWeek);
  const [partView, setPartView] = useListPartView(row.groupKey);
  const pagerElement = useRef<HTMLDivElement>(null);
  const daysWithFreeSlots = getDaysWithSlots(row.days);
  // Finds the day by its date, because a refresh may change the list.
  const shownIndex = daysWithFreeSlots.findIndex(({ start_date }) => start_date === partView.date);
  // If the stored date is not found, `shownIndex` is -1. With four days this gives index 3 when
  // `startsWithLastDay` is set, and 0 otherwise. `Math.max` also turns the -1 of an empty list
  // into 0.
  const dayIndex = Math.max(
    0,
    shownIndex < 0 && partView.startsWithLastDay ? daysWithFreeSlots.length - 1 : shownIndex,
  );
  // Expansion belongs to the stored date. If another day has to stand in for it, that day starts
  // collapsed.
  const isExpanded = shownIndex >= 0 && partView.isExpanded;
  const day = daysWithFreeSlots[dayIndex];
  const date = day?.start_date ?? "";
  const isFirst = dayIndex === 0;
  const isFirstDayOfList = isFirst && isFirstPage;
  const showDay = (nextIndex: number) =>
    setPartView({ date: daysWithFreeSlots[nextIndex]?.start_date ?? "", isExpanded: false });
  // Measures the pager at the click, before the new week changes the layout. `startsWithLastDay`
  // decides where to go on if `date` is not among the new days: going back continues at the end of
  // the week, going forward at its start.
  const createPinnedRow = (startsWithLastDay: boolean) => ({
    row,
    partView: {
      date,
      isExpanded: false,
      startsWithLastDay,
      top: pagerElement.current?.getBoundingClientRect().top,
    },
  });
  // `aria-disabled` does not block clicks, so the handler itself must do nothing on the first day
  // of the first page. In a week without slots `isFirst` is true, so the arrow still leads to the
  // previous week.
  const showPreviousDay = () => {
    if (!isFirst) showDay(dayIndex - 1);
    else if (!isFirstDayOfList) void showPreviousWeek(createPinnedRow(true));
  };
  // Without slots, the index 0 is not below -1, so the click loads the next week.
  const showNextDay = () => {
    if (dayIndex < daysWithFreeSlots.length - 1) showDay(dayIndex + 1);
    else void showNextWeek(createPinnedRow(false));
  };
  // Runs after each render, because the row can arrive with a new `top` at any time. As a layout
  // effect, it corrects the position before the browser paints, which avoids a visible jump.
  useLayoutEffect(() => {
    const { top, startsWithLastDay } = partView;
    // Compares with undefined because 0 is a valid position: the pager at the upper edge of the
    // window.
    if (top === undefined || !pagerElement.current) return;
    keepElementPosition(KIV, pagerElement.current, top);
    // Depends on the markup below: the previous arrow must stay the pager's first child and the
    // next arrow its last.
    const clickedButton = startsWithLastDay
      ? pagerElement.current.firstElementChild
      : pagerElement.current.lastElementChild;
    // Focuses the arrow that the user has clicked. Inside a frame, the app must not take the focus from the parent
    // page.
    if (document.hasFocus()) (clickedButton as HTMLElement).focus({ preventScroll: true });
    // Clears `top` so that later renders neither move the list nor take the focus again.
    setPartView({ ...partView, top: undefined });
  });
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is only for form fields
    <div role="group" aria-label={formatDayLabel(day?.dateFull, rowName)}>
      <div ref={pagerElement} className="qv-day-pager">
        <button
          type="button"
          className="qv-week-arrow"
          aria-label={t("Kiv Previous Day")}
          aria-disabled={isFirstDayOfList}
          onClick={showPreviousDay}
        >
          <UiIcon name="ChevronLeftSolid" size="medium" />
        </button>
        <div className="qv-day-pager__day" aria-live="polite">
          {date ? formatWeekdayDayMonth(KIV, date) : t("Kiv No Times These Days")}
        </div>
        <button type="button" className="qv-week-arrow" aria-label={t("Kiv Next Day")} onClick={showNextDay}>
          <UiIcon name="ChevronRightSolid" size="medium" />
        </button>
      </div>
      <ControlledSlotGrid
        slots={day?.slots ?? []}
        slotsPerRow={4}
        hideRowsIndex={1}
        isExpanded={isExpanded}
        onExpand={() => setPartView({ date, isExpanded: true })}
      />
    </div>
  );
}

export const MobileResourceRow = memo(function MobileResourceRow({ row }: { row: WeekRow }) {
  const isOnlyRow = useAvailabilities((state) => state.slots.data.length === 1);
  const rowName = useRowName(row);
  // Both components accept `DaysProps`, so they are interchangeable here. When the number of rows
  // changes to or from one, React mounts the other component anew.
  const DaysComponent = isOnlyRow ? MobileDayList : MobileDayPager;
  return (
    <article className="qv-mobile-row" data-e2eid="availabilities-slots-container">
      <div className="qv-mobile-row__details">
        <RowAvatar {...row} />
        <div className="qv-mobile-row__texts">
          <RowDetails row={row} isMobile />
        </div>
      </div>
      <DaysComponent row={row} rowName={rowName} />
    </article>
  );
});
