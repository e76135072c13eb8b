import { memo, useLayoutEffect, useRef } from "react";
import { formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { keepInPlace } from "../../../shell/list-place.ts";
import { type RowDay, type WeekRow, weekDayKeys } from "../../../visit/grouping/rows.ts";
import { currentPage, nextWeek, prevWeek, useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";
import { RowAvatar, RowTexts, useRowName } from "../details/index.ts";
import { useOpened } from "./opened.ts";
import { SlotGrid, SlotRows } from "./slot-grid.tsx";

const daysWithSlots = (days: WeekRow["days"]): RowDay[] =>
  weekDayKeys.map((key) => days[key]).filter(({ slots }) => slots.length > 0);

interface DaysProps {
  row: WeekRow;
  /** Of the doctor and the place. */
  rowName: string;
}

const dayName = (date: string | undefined, rowName: string) => [date, rowName].filter(Boolean).join(", ");

/** All days at once, where the list has a single row. */
const MobileDayList = ({ row: { days, groupKey }, rowName }: DaysProps) =>
  daysWithSlots(days).map(({ dayUi, dateFull, slots }) => (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for what is filled in
    <div key={dayUi.date} className="qv-mobile-day" role="group" aria-label={dayName(dateFull, rowName)}>
      <div className="qv-mobile-day__date">
        <div className="qv-week-day__name">{dayUi.name}</div>
        <div>{dayUi.date}</div>
      </div>
      <SlotGrid slots={slots} part={`${groupKey} ${dateFull}`} />
    </div>
  ));

/** One day at a time; beyond the last one lies the next week, in which the doctor's days go on where they are read. */
function MobileDayPager({ row, rowName }: DaysProps) {
  const KIV = useKiv();
  const isFirstPage = useAvailabilities(currentPage) === 1;
  const goBackAWeek = useStoreAction(prevWeek);
  const goOnAWeek = useStoreAction(nextWeek);
  const [shown, setShown] = useOpened(row.groupKey);
  const pager = useRef<HTMLDivElement>(null);
  const filled = daysWithSlots(row.days);
  // By its date: the list may be refreshed while somebody reads it.
  const found = filled.findIndex(({ start_date }) => start_date === shown.date);
  const position = Math.max(0, found < 0 && shown.isFromEnd ? filled.length - 1 : found);
  const isExpanded = found >= 0 && shown.isExpanded;
  const day = filled[position];
  const date = day?.start_date ?? "";
  const isFirst = position === 0;
  const isStart = isFirst && isFirstPage;
  const show = (next: number) => setShown({ date: filled[next]?.start_date ?? "", isExpanded: false });
  const followed = (isFromEnd: boolean) => ({
    row,
    opened: { date, isExpanded: false, isFromEnd, top: pager.current?.getBoundingClientRect().top },
  });
  const goBack = () => {
    if (!isFirst) show(position - 1);
    else if (!isStart) void goBackAWeek(followed(true));
  };
  const goOn = () => {
    if (position < filled.length - 1) show(position + 1);
    else void goOnAWeek(followed(false));
  };
  useLayoutEffect(() => {
    const { top, isFromEnd } = shown;
    if (top === undefined || !pager.current) return;
    keepInPlace(KIV, pager.current, top);
    const pressed = isFromEnd ? pager.current.firstElementChild : pager.current.lastElementChild;
    // A frame must not take the focus from the page around it.
    if (document.hasFocus()) (pressed as HTMLElement).focus({ preventScroll: true });
    setShown({ ...shown, top: undefined });
  });
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for what is filled in
    <div role="group" aria-label={dayName(day?.dateFull, rowName)}>
      <div ref={pager} className="qv-day-pager">
        <button
          type="button"
          className="qv-week-arrow"
          aria-label={t("Kiv Previous Day")}
          aria-disabled={isStart}
          onClick={goBack}
        >
          <UiIcon name="ChevronLeftSolid" size="medium" />
        </button>
        <div className="qv-day-pager__day" aria-live="polite">
          {date ? formatWeekdayDayMonth(KIV, date) : t("Kiv No Times These Days")}
        </div>
        <button type="button" className="qv-week-arrow" aria-label={t("Kiv Next Day")} onClick={goOn}>
          <UiIcon name="ChevronRightSolid" size="medium" />
        </button>
      </div>
      <SlotRows
        slots={day?.slots ?? []}
        slotsPerRow={4}
        hideRowsIndex={1}
        isExpanded={isExpanded}
        onExpand={() => setShown({ date, isExpanded: true })}
      />
    </div>
  );
}

export const MobileResourceRow = memo(function MobileResourceRow({ row }: { row: WeekRow }) {
  const isOnlyRow = useAvailabilities((state) => state.slots.data.length === 1);
  const rowName = useRowName(row);
  const Days = isOnlyRow ? MobileDayList : MobileDayPager;
  return (
    <article className="qv-mobile-row" data-e2eid="availabilities-slots-container">
      <div className="qv-mobile-row__details">
        <RowAvatar {...row} />
        <div className="qv-mobile-row__texts">
          <RowTexts row={row} isMobile />
        </div>
      </div>
      <Days row={row} rowName={rowName} />
    </article>
  );
});
