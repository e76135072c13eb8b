/*
 * Renders a field for choosing the day on which a shared link expires. The parent keeps the value
 * as text in the clinic's format, while the component itself only keeps whether the calendar is
 * open. A tap on the button opens it, and the effect that follows this render starts the date
 * picker. The chosen day goes back through `onChange` as formatted text, after which the calendar
 * closes.
 */
import { useEffect, useId, useRef, useState } from "react";
import { formatInstanceDate, formatTodayInstanceDate, parseInstanceDate } from "../../../core/formats/date-helpers.ts";
import { getDatePlaceholder, getMonthsArray, getWeekDaysAbbreviatedArray } from "../../../core/formats/human-dates.ts";
import { Datepicker } from "../../../kit/calendar/datepicker.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";

interface ExpiryFieldProps {
  /** Date in the clinic's format. Empty if the link never expires. */
  value: string;
  onChange(value: string): void;
}

/** Selects the day on which the shared link expires, today or later. */
export function ExpiryField({ value, onChange }: ExpiryFieldProps) {
  const KIV = useKiv();
  const id = useId();
  const buttonElement = useRef<HTMLButtonElement>(null);
  // Holds the callback of the latest render. ShareForm passes a new function each time it renders,
  // so with `onChange` as a dependency the effect would start the date picker again whenever the
  // parent renders.
  const latestOnChange = useRef(onChange);
  latestOnChange.current = onChange;
  const [isOpen, setIsOpen] = useState(false);

  useEffect(() => {
    if (!isOpen) return;
    const today = parseInstanceDate(KIV, formatTodayInstanceDate(KIV));
    // Without a value the calendar starts at today, which is also passed as the earliest day.
    const day = value ? parseInstanceDate(KIV, value) : today;
    Datepicker({
      months: getMonthsArray(KIV),
      weekDays: getWeekDaysAbbreviatedArray(KIV),
      fixed: false,
      active: true,
      outerBackground: false,
      fixBottom: true,
      selectedDate: day,
      dateToShow: day,
      minDate: today,
      onDaySelect(selectedDay) {
        latestOnChange.current(formatInstanceDate(KIV, selectedDay));
        // Moves the focus back to the button because the calendar disappears, so keyboard users
        // keep their place.
        buttonElement.current?.focus();
        setIsOpen(false);
      },
    });
  }, [KIV, isOpen, value]);

  return (
    <div className="qv-health__field">
      <span id={`${id}label`} className="qv-label">
        {t("Dossier Expiry")}
      </span>
      <button
        ref={buttonElement}
        id={`${id}field`}
        type="button"
        className="qv-health-selector__head"
        aria-expanded={isOpen}
        aria-labelledby={`${id}label ${id}field`}
        aria-describedby={`${id}about`}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span>{value || getDatePlaceholder(KIV)}</span>
        <UiIcon name="CalendarDaysLight" color="primary" size="medium" />
      </button>
      {isOpen && <div data-qv-calendar />}
      <span id={`${id}about`} className="qv-health__text">
        {t("Dossier Expiry Subtitle")}
      </span>
    </div>
  );
}
