/*
 * Shows a month calendar and stores the picked day as the selection of the criterion. Days travel
 * as text in the search store, as `Date` in the format helpers and as `CalendarDate` in the
 * calendar, so they are converted on the way in and back on a pick.
 */
import { CalendarDate, type DateValue } from "@internationalized/date";
import { useState } from "react";
import { Button, CalendarCell, CalendarGrid, CalendarGridBody } from "react-aria-components";
import { getInstanceToday } from "../../../core/formats/date-helpers.ts";
import { dateObjToHumanDate, humanDateToDateObj } from "../../../core/formats/human-dates.ts";
import { UiIcon } from "../../../kit/index.ts";
import { LocalizedCalendar } from "../../../kit/inputs/localized-calendar.tsx";
import { t } from "../../../translations/translator.ts";
import { MONTH_TEXT_KEYS, SHORT_WEEK_DAY_TEXT_KEYS } from "../../../utilities/date-names.ts";
import { type Criterion, isGroupedItem } from "../criteria/criterion-types.ts";
import { useSearch } from "../store/search-context.ts";
import { selectCriterion } from "../store/select-criterion.ts";
import "../../../kit/inputs/date-picker.css";

export interface DateCriterionProps {
  criterion: Criterion;
  onChosen?: () => void;
}

/**
 * `Date` counts months from 0 and `CalendarDate` from 1: 5 March has `getMonth()` 2 and becomes
 * month 3. Only the local day is kept, without the time.
 */
const toCalendarDate = (day: Date) => new CalendarDate(day.getFullYear(), day.getMonth() + 1, day.getDate());

/** Lets the user choose the first day of the search: today or later. */
export function DateCriterion({ criterion: { name, selected, labels }, onChosen }: DateCriterionProps) {
  const search = useSearch();
  const { KIV } = search;
  const today = toCalendarDate(getInstanceToday(KIV));
  // Grouped selections carry no date of their own, so they count as no selected day, as does an
  // empty `start_date`.
  const selectedText = selected && !isGroupedItem(selected) && selected.start_date;
  const selectedDay = selectedText ? humanDateToDateObj(KIV, selectedText) : undefined;
  const value = selectedDay && toCalendarDate(selectedDay);
  // Without a selected day, or with one before today, the calendar marks today: if today is the
  // 10th, a stored 3rd compares below 0 and gives the 10th. This changes only the display; the
  // store is written when a day is picked.
  const calendarValue = value && value.compare(today) > 0 ? value : today;
  // Kept here because the month heading is built from it, so the heading follows when the arrows
  // or keys move the focus to another month.
  const [focusedDay, setFocusedDay] = useState<DateValue>(today);
  // Reverses `toCalendarDate`, so month 3 goes back to index 2.
  const selectDay = ({ year, month, day: date }: CalendarDate) => {
    const text = dateObjToHumanDate(KIV, new Date(year, month - 1, date));
    // The same text serves as id, title and `start_date`; the next render parses `start_date` back
    // into a day.
    selectCriterion(search, name, { id: text, title: text, start_date: text });
    onChosen?.();
  };
  return (
    <LocalizedCalendar
      aria-label={t(labels.title)}
      className="date-criterion"
      value={calendarValue}
      focusedValue={focusedDay}
      onFocusChange={setFocusedDay}
      minValue={today}
      firstDayOfWeek="mon"
      onChange={(date) => selectDay(date as CalendarDate)}
    >
      <div className="ui-calendar__header">
        <Button slot="previous" className="ui-calendar__arrow" aria-label={t("KIV Calendar Previous Month")}>
          <UiIcon name="ArrowLeftLight" size="micro" />
        </Button>
        <span className="date-criterion__month" aria-live="polite">
          {`${t(MONTH_TEXT_KEYS[focusedDay.month - 1] ?? "")} ${focusedDay.year}`}
        </span>
        <Button slot="next" className="ui-calendar__arrow" aria-label={t("KIV Calendar Next Month")}>
          <UiIcon name="ArrowRightLight" size="micro" />
        </Button>
      </div>
      <CalendarGrid className="ui-calendar__month">
        <thead aria-hidden="true">
          <tr>
            {[...SHORT_WEEK_DAY_TEXT_KEYS.slice(1), SHORT_WEEK_DAY_TEXT_KEYS[0]].map((weekday) => (
              <th key={weekday}>{t(weekday)}</th>
            ))}
          </tr>
        </thead>
        <CalendarGridBody>{(date) => <CalendarCell date={date} className="ui-calendar__day" />}</CalendarGridBody>
      </CalendarGrid>
    </LocalizedCalendar>
  );
}
