import { CalendarDate, type DateValue, endOfMonth, getLocalTimeZone, today } from "@internationalized/date";
import { useState } from "react";
import { CalendarCell, CalendarGrid, CalendarGridBody } from "react-aria-components";
import { t } from "../../phrases/translator.ts";
import { MONTHS, SHORT_WEEK_DAYS } from "../../utilities/date-names.ts";
import { UiIcon } from "../display/icon.tsx";
import { PageCalendar } from "./page-calendar.tsx";

interface CalendarPanelProps {
  day: Date;
  onChoose: (day: Date) => void;
}

/** Each view shows the units of the next one out. */
const views = {
  month: { outer: "year", step: { months: 1 } },
  year: { outer: "decade", step: { years: 1 } },
  decade: { outer: undefined, step: { years: 10 } },
} as const;
type View = keyof typeof views;

const toCalendarDate = (day: Date) => new CalendarDate(day.getFullYear(), day.getMonth() + 1, day.getDate());
const decadeStart = (year: number) => year - (year % 10);
const monthName = (month: number) => t(MONTHS[month - 1] ?? "");

/** A calendar of the days up to today that also leads through the years, for dates long ago. */
export function CalendarPanel({ day, onChoose }: CalendarPanelProps) {
  const value = toCalendarDate(day);
  const now = today(getLocalTimeZone());
  const [view, setView] = useState<View>("month");
  const [shown, setShown] = useState(value);
  const { outer, step } = views[view];

  const show = (date: DateValue) => {
    const next = new CalendarDate(date.year, date.month, date.day);
    setShown(next.compare(now) > 0 ? now : next);
  };
  const zoomTo = (date: CalendarDate, next: View) => {
    show(date);
    setView(next);
  };

  const first = decadeStart(shown.year);
  const titles: Record<View, string> = {
    month: `${monthName(shown.month)} ${shown.year}`,
    year: String(shown.year),
    decade: `${first} – ${first + 9}`,
  };
  const ends: Record<View, CalendarDate> = {
    month: endOfMonth(shown),
    year: new CalendarDate(shown.year, 12, 31),
    decade: new CalendarDate(first + 9, 12, 31),
  };

  return (
    <>
      <div className="ui-calendar__header">
        <button
          type="button"
          className="ui-calendar__arrow"
          aria-label={t("KIV Calendar Previous")}
          onClick={() => show(shown.subtract(step))}
        >
          <UiIcon name="ArrowLeftLight" size="micro" />
        </button>
        <button
          type="button"
          className="ui-calendar__title"
          aria-live="polite"
          disabled={!outer}
          onClick={() => outer && setView(outer)}
        >
          {titles[view]}
        </button>
        <button
          type="button"
          className="ui-calendar__arrow"
          aria-label={t("KIV Calendar Next")}
          disabled={ends[view].compare(now) >= 0}
          onClick={() => show(shown.add(step))}
        >
          <UiIcon name="ArrowRightLight" size="micro" />
        </button>
      </div>
      {view === "month" && (
        <PageCalendar
          aria-label={t("KIV Date Picker")}
          value={value}
          maxValue={now}
          focusedValue={shown}
          onFocusChange={show}
          firstDayOfWeek="mon"
          onChange={(date) => onChoose(new Date(date.year, date.month - 1, date.day))}
        >
          <CalendarGrid className="ui-calendar__month">
            <thead aria-hidden="true">
              <tr>
                {[...SHORT_WEEK_DAYS.slice(1), SHORT_WEEK_DAYS[0]].map((name) => (
                  <th key={name}>{t(name)}</th>
                ))}
              </tr>
            </thead>
            <CalendarGridBody>{(date) => <CalendarCell date={date} className="ui-calendar__day" />}</CalendarGridBody>
          </CalendarGrid>
        </PageCalendar>
      )}
      {view === "year" && (
        <Tiles
          tiles={MONTHS.map((name, at) => ({ label: t(name), date: new CalendarDate(shown.year, at + 1, 1) }))}
          isChosen={({ year, month }) => year === value.year && month === value.month}
          onChoose={(date) => zoomTo(date, "month")}
          now={now}
        />
      )}
      {view === "decade" && (
        <Tiles
          tiles={Array.from({ length: 10 }, (_, at) => ({
            label: String(first + at),
            date: new CalendarDate(first + at, 1, 1),
          }))}
          isChosen={({ year }) => year === value.year}
          onChoose={(date) => zoomTo(date, "year")}
          now={now}
        />
      )}
    </>
  );
}

interface TilesProps {
  tiles: { label: string; date: CalendarDate }[];
  isChosen: (date: CalendarDate) => boolean;
  onChoose: (date: CalendarDate) => void;
  now: CalendarDate;
}

const Tiles = ({ tiles, isChosen, onChoose, now }: TilesProps) => (
  <div className="ui-calendar__tiles">
    {tiles.map(({ label, date }) => (
      <button
        key={label}
        type="button"
        className="ui-calendar__tile"
        aria-pressed={isChosen(date)}
        disabled={date.compare(now) > 0}
        onClick={() => onChoose(date)}
      >
        {label}
      </button>
    ))}
  </div>
);
