/*
 * Draws a calendar that ends at today and lets the user zoom out from days to months to years and
 * back in. Two states drive it: the current view and the shown date, which is where the panel is
 * looking and is separate from the chosen day. Arrows, grid focus and tiles move the shown date
 * through `showDate`, which holds it at or before today, while the title changes only the view.
 * Picking a tile goes one level in, and only a day picked in the month view is reported to the
 * caller.
 */
import { CalendarDate, type DateValue, endOfMonth, getLocalTimeZone, today } from "@internationalized/date";
import { useState } from "react";
import { CalendarCell, CalendarGrid, CalendarGridBody } from "react-aria-components";
import { t } from "../../translations/translator.ts";
import { MONTH_TEXT_KEYS, SHORT_WEEK_DAY_TEXT_KEYS } from "../../utilities/date-names.ts";
import { UiIcon } from "../display/icon.tsx";
import { LocalizedCalendar } from "./localized-calendar.tsx";

interface CalendarPanelProps {
  day: Date;
  /**
   * Gets a `Date` built from the picked local year, month and day, without the time of day that
   * `day` may carry.
   */
  onChoose: (day: Date) => void;
}

/** Zoom levels. A click on the title opens the larger view, and the arrows move by `step`. */
const ZOOM_LEVELS = {
  month: { largerView: "year", step: { months: 1 } },
  year: { largerView: "decade", step: { years: 1 } },
  decade: { largerView: undefined, step: { years: 10 } },
} as const;
type ZoomLevel = keyof typeof ZOOM_LEVELS;

/**
 * Reads the local date and drops the time. `Date` counts months from 0 and `CalendarDate` from 1,
 * so 5 March goes from month 2 to month 3.
 */
const toCalendarDate = (day: Date) => new CalendarDate(day.getFullYear(), day.getMonth() + 1, day.getDate());
/**
 * 1987 gives 1987 - 7 = 1980.
 */
const getDecadeStart = (year: number) => year - (year % 10);
const getMonthName = (month: number) => t(MONTH_TEXT_KEYS[month - 1] ?? "");

/** A calendar for days up to today. Months and years can be chosen, too, to reach a birthday quickly. */
export function CalendarPanel({ day, onChoose }: CalendarPanelProps) {
  const value = toCalendarDate(day);
  const currentDay = today(getLocalTimeZone());
  const [view, setView] = useState<ZoomLevel>("month");
  // Starts at the chosen day and then lives on its own: a later change of `day` moves the
  // selection mark, but not the shown date.
  const [shownDate, setShownDate] = useState(value);
  const { largerView, step } = ZOOM_LEVELS[view];

  const showDate = (date: DateValue) => {
    // Keeps only year, month and day, so the state stays a plain `CalendarDate` whatever kind of
    // `DateValue` the calendar's focus handler passes in.
    const newDate = new CalendarDate(date.year, date.month, date.day);
    // An arrow can overshoot today inside a month that has begun: if today is 10 May, one month
    // after 20 April is 20 May, so 10 May is shown instead.
    setShownDate(newDate.compare(currentDay) > 0 ? currentDay : newDate);
  };
  // Tiles carry the first day of their year or month: 1987 opens the year view at 1 January 1987,
  // and March then opens the month view at 1 March.
  const zoomTo = (date: CalendarDate, nextView: ZoomLevel) => {
    showDate(date);
    setView(nextView);
  };

  const firstYear = getDecadeStart(shownDate.year);
  // Both records are keyed by `ZoomLevel`, so a new level does not compile until it has a title
  // and a last day.
  const titles: Record<ZoomLevel, string> = {
    month: `${getMonthName(shownDate.month)} ${shownDate.year}`,
    year: String(shownDate.year),
    decade: `${firstYear} – ${firstYear + 9}`,
  };
  // The "next" arrow is disabled once the view's last day reaches today. On 15 May, April ends
  // before today and can be left, but May ends on the 31st and cannot.
  const lastDays: Record<ZoomLevel, CalendarDate> = {
    month: endOfMonth(shownDate),
    year: new CalendarDate(shownDate.year, 12, 31),
    decade: new CalendarDate(firstYear + 9, 12, 31),
  };

  return (
    <>
      <div className="ui-calendar__header">
        <button
          type="button"
          className="ui-calendar__arrow"
          aria-label={t("KIV Calendar Previous")}
          onClick={() => showDate(shownDate.subtract(step))}
        >
          <UiIcon name="ArrowLeftLight" size="micro" />
        </button>
        <button
          type="button"
          className="ui-calendar__title"
          aria-live="polite"
          disabled={!largerView}
          onClick={() => largerView && setView(largerView)}
        >
          {titles[view]}
        </button>
        <button
          type="button"
          className="ui-calendar__arrow"
          aria-label={t("KIV Calendar Next")}
          disabled={lastDays[view].compare(currentDay) >= 0}
          onClick={() => showDate(shownDate.add(step))}
        >
          <UiIcon name="ArrowRightLight" size="micro" />
        </button>
      </div>
      {view === "month" && (
        <LocalizedCalendar
          aria-label={t("KIV Date Picker")}
          value={value}
          maxValue={currentDay}
          focusedValue={shownDate}
          onFocusChange={showDate}
          firstDayOfWeek="mon"
          onChange={(date) => onChoose(new Date(date.year, date.month - 1, date.day))}
        >
          <CalendarGrid className="ui-calendar__month">
            <thead aria-hidden="true">
              <tr>
                {[...SHORT_WEEK_DAY_TEXT_KEYS.slice(1), SHORT_WEEK_DAY_TEXT_KEYS[0]].map((name) => (
                  <th key={name}>{t(name)}</th>
                ))}
              </tr>
            </thead>
            <CalendarGridBody>{(date) => <CalendarCell date={date} className="ui-calendar__day" />}</CalendarGridBody>
          </CalendarGrid>
        </LocalizedCalendar>
      )}
      {view === "year" && (
        <MonthOrYearButtons
          tiles={MONTH_TEXT_KEYS.map((name, index) => ({
            label: t(name),
            date: new CalendarDate(shownDate.year, index + 1, 1),
          }))}
          isSelected={({ year, month }) => year === value.year && month === value.month}
          onChoose={(date) => zoomTo(date, "month")}
          maxDate={currentDay}
        />
      )}
      {view === "decade" && (
        <MonthOrYearButtons
          tiles={Array.from({ length: 10 }, (_, index) => ({
            label: String(firstYear + index),
            date: new CalendarDate(firstYear + index, 1, 1),
          }))}
          isSelected={({ year }) => year === value.year}
          onChoose={(date) => zoomTo(date, "year")}
          maxDate={currentDay}
        />
      )}
    </>
  );
}

interface MonthOrYearButtonsProps {
  /**
   * Labels also serve as React keys, so they must differ within one set of tiles.
   */
  tiles: { label: string; date: CalendarDate }[];
  isSelected: (date: CalendarDate) => boolean;
  onChoose: (date: CalendarDate) => void;
  /**
   * Compared with a tile's first day: on 15 May the tile for 1 May stays enabled and the one for 1
   * June is disabled.
   */
  maxDate: CalendarDate;
}

const MonthOrYearButtons = ({ tiles, isSelected, onChoose, maxDate }: MonthOrYearButtonsProps) => (
  <div className="ui-calendar__tiles">
    {tiles.map(({ label, date }) => (
      <button
        key={label}
        type="button"
        className="ui-calendar__tile"
        aria-pressed={isSelected(date)}
        disabled={date.compare(maxDate) > 0}
        onClick={() => onChoose(date)}
      >
        {label}
      </button>
    ))}
  </div>
);
