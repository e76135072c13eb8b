import { CalendarDate, type DateValue } from "@internationalized/date";
import { useState } from "react";
import { Button, CalendarCell, CalendarGrid, CalendarGridBody } from "react-aria-components";
import { getInstanceToday } from "../../../core/formats/date-helpers.ts";
import { dateObjToHumanDate, humanDateToDateObj } from "../../../core/formats/human-dates.ts";
import { UiIcon } from "../../../kit/index.ts";
import { PageCalendar } from "../../../kit/inputs/page-calendar.tsx";
import { t } from "../../../phrases/translator.ts";
import { MONTHS, SHORT_WEEK_DAYS } from "../../../utilities/date-names.ts";
import { type Criterion, isPair } from "../criteria/types.ts";
import { useSearch } from "../store/context.ts";
import { selectCriterion } from "../store/selection.ts";
import "../../../kit/inputs/date-picker.css";

export interface DateCriterionProps {
  criterion: Criterion;
  onChosen?: () => void;
}

const toCalendarDate = (day: Date) => new CalendarDate(day.getFullYear(), day.getMonth() + 1, day.getDate());

/** The day from which free times are looked for: today or later. */
export function DateCriterion({ criterion: { name, selected, labels }, onChosen }: DateCriterionProps) {
  const search = useSearch();
  const { KIV } = search;
  const now = toCalendarDate(getInstanceToday(KIV));
  const chosen = selected && !isPair(selected) && selected.start_date;
  const day = chosen ? humanDateToDateObj(KIV, chosen) : undefined;
  const value = day && toCalendarDate(day);
  const start = value && value.compare(now) > 0 ? value : now;
  const [shown, setShown] = useState<DateValue>(now);
  const choose = ({ year, month, day: date }: CalendarDate) => {
    const text = dateObjToHumanDate(KIV, new Date(year, month - 1, date));
    selectCriterion(search, name, { id: text, title: text, start_date: text });
    onChosen?.();
  };
  return (
    <PageCalendar
      aria-label={t(labels.title)}
      className="date-criterion"
      value={start}
      focusedValue={shown}
      onFocusChange={setShown}
      minValue={now}
      firstDayOfWeek="mon"
      onChange={(date) => choose(date as CalendarDate)}
    >
      <div className="ui-calendar__header">
        <Button slot="previous" className="ui-calendar__arrow" aria-label={t("KIV Calendar Previous Month")}>
          <UiIcon name="ArrowLeftLight" size="micro" />
        </Button>
        <span className="date-criterion__month" aria-live="polite">
          {t(MONTHS[shown.month - 1] ?? "")} {shown.year}
        </span>
        <Button slot="next" className="ui-calendar__arrow" aria-label={t("KIV Calendar Next Month")}>
          <UiIcon name="ArrowRightLight" size="micro" />
        </Button>
      </div>
      <CalendarGrid className="ui-calendar__month">
        <thead aria-hidden="true">
          <tr>
            {[...SHORT_WEEK_DAYS.slice(1), SHORT_WEEK_DAYS[0]].map((weekday) => (
              <th key={weekday}>{t(weekday)}</th>
            ))}
          </tr>
        </thead>
        <CalendarGridBody>{(date) => <CalendarCell date={date} className="ui-calendar__day" />}</CalendarGridBody>
      </CalendarGrid>
    </PageCalendar>
  );
}
