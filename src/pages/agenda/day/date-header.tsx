/*
 * Turns the list's query from the agenda store into a date bar, and turns clicks back into
 * queries. `DateHeader` keeps no date of its own: a chosen day goes through
 * `updateQueryStringWithParam`, which changes the URL and the store and fetches the list, and the
 * new `start_date` then comes back as state. While a patient's list is shown, `app.day` remembers
 * the day to return to. `OwnAppointmentsToggle` changes only what is displayed and fetches
 * nothing.
 */
import { useEffect } from "react";
import { addDays, removeDays } from "../../../core/formats/calendar-days.ts";
import { formatInstanceDate, formatTodayInstanceDate, parseInstanceDate } from "../../../core/formats/date-helpers.ts";
import {
  formatAppointmentDateTime,
  getMonthsArray,
  getWeekDaysAbbreviatedArray,
} from "../../../core/formats/human-dates.ts";
import { Datepicker } from "../../../kit/calendar/datepicker.ts";
import { setSelectedUser } from "../../../kit/clinic/patient-search.ts";
import {
  type DropdownStateProps,
  UiButton,
  UiIcon,
  UiSettingsDropdown,
  UiToggle,
  useKiv,
  withClickOutside,
} from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { AgendaApp } from "../index.ts";
import { toggleMyAppointments, updateQueryStringWithParam } from "./agenda-thunks.ts";
import { useAgendaDispatch, useAgendaState } from "./store.ts";

interface DateHeaderProps extends DropdownStateProps {
  app: AgendaApp;
}

/**
 * Without a `start_date`, the bar can still appear if `KIV.querystring` contains a `userid`. It
 * then shows today's date, but has no arrows and its calendar button is disabled, because a
 * patient's list has no day to move from.
 */
function DateHeader({ app, open = false, onClick: toggleCalendar = () => {}, hocRef }: DateHeaderProps) {
  const KIV = useKiv();
  const dispatch = useAgendaDispatch();
  const { start_date } = useAgendaState((state) => state.reservations.querystring);
  // Prefers the store's day, which arrives together with a list, so that the header and the list
  // agree on what today is. The clock is used only until the store has a value.
  const today = useAgendaState((state) => state.reservations.today) ?? formatTodayInstanceDate(KIV);
  const shownDate = start_date || today;
  const date = parseInstanceDate(KIV, shownDate);
  // Saves today as `undefined`, so that `app.day ?? today` below gives the current day even after
  // midnight. On 15/06, choosing 16/06 saves "16/06", but choosing 15/06 saves nothing. A
  // patient's list has no `start_date` and leaves the saved day unchanged.
  useEffect(() => {
    if (start_date) app.day = start_date === today ? undefined : start_date;
  }, [app, start_date, today]);
  // The arrows also call this while the calendar is closed. Without the check for `open`, the
  // toggle would then open it.
  const showDay = (day: Date) => {
    if (open) toggleCalendar();
    dispatch(updateQueryStringWithParam(KIV, { start_date: formatInstanceDate(KIV, day) }));
  };
  if (!start_date && empty(KIV.querystring.userid)) {
    const lastDay = app.day ?? today;
    // The new query contains only the day, so the patient's filter is dropped. The patient
    // selected in the search is separate state and must be cleared as well.
    const showLastDay = () => {
      dispatch(updateQueryStringWithParam(KIV, { start_date: lastDay }));
      dispatch(setSelectedUser(null));
    };
    return (
      <div className="qv-agenda__date">
        <UiButton type="light" icon="CalendarDaysLight" onClick={showLastDay}>
          {t("Kiv Agenda Back To Day", [formatAppointmentDateTime(KIV, lastDay)])}
        </UiButton>
        <OwnAppointmentsToggle />
      </div>
    );
  }
  return (
    <div className="qv-agenda__date">
      {start_date && (
        <button
          type="button"
          className="ui-square-button"
          aria-label={t("Kiv Agenda Day Before")}
          onClick={() => showDay(removeDays(date, 1))}
        >
          <UiIcon name="ChevronLeftSolid" size="medium" />
        </button>
      )}
      <div ref={hocRef} className="qv-agenda__day-choice">
        <button
          type="button"
          className="qv-agenda__calendar-button"
          disabled={!start_date}
          aria-expanded={open}
          aria-label={`${formatAppointmentDateTime(KIV, shownDate)}. ${t("Kiv Agenda Other Day")}`}
          onClick={toggleCalendar}
        >
          <UiIcon name="CalendarDaysLight" size="medium" />
          <span>{formatAppointmentDateTime(KIV, shownDate)}</span>
          <UiIcon name="CaretDownSolid" size="small" />
        </button>
        {open && <MonthCalendar date={date} onSelectDay={showDay} />}
      </div>
      {start_date && (
        <button
          type="button"
          className="ui-square-button"
          aria-label={t("Kiv Agenda Day After")}
          onClick={() => showDay(addDays(date, 1))}
        >
          <UiIcon name="ChevronRightSolid" size="medium" />
        </button>
      )}
      <OwnAppointmentsToggle />
    </div>
  );
}

/**
 * Shows the day of the list, with buttons for the previous and next day and a calendar. Above a patient's list, shows a
 * button that returns to the day's list instead, unless the app was opened for a single patient.
 */
export const AgendaDateHeader = withClickOutside(DateHeader);

interface MonthCalendarProps {
  date: Date;
  onSelectDay: (day: Date) => void;
}

/**
 * Mounted only while the calendar is open, so each opening draws it again with the day shown at
 * that time. `onSelectDay` stays the function from that first render. It still closes the
 * calendar, because `open` was already true then.
 */
function MonthCalendar({ date, onSelectDay }: MonthCalendarProps) {
  const KIV = useKiv();
  // biome-ignore lint/correctness/useExhaustiveDependencies: draws the calendar only once, when it opens
  useEffect(() => {
    Datepicker({
      months: getMonthsArray(KIV),
      weekDays: getWeekDaysAbbreviatedArray(KIV),
      fixed: false,
      active: true,
      outerBackground: false,
      showShadow: true,
      fixBottom: true,
      direction: "bottom",
      dateToShow: date,
      selectedDate: date,
      onDaySelect: onSelectDay,
    });
  }, []);
  // Has no React children. Effects run after React has inserted the element, so it already exists
  // when `Datepicker` is called.
  return <div className="qv-agenda__calendar" data-qv-calendar />;
}

/**
 * Lets doctors hide their colleagues' appointments. Renders nothing for users without this option
 * (`canHideColleagues`).
 */
function OwnAppointmentsToggle() {
  const KIV = useKiv();
  const dispatch = useAgendaDispatch();
  const isVisible = useAgendaState((state) => state.showOnlyMyAppointmentsOptionVisibility);
  const isOn = useAgendaState((state) => state.showOnlyMyAppointments);
  // Must stay below the hooks, because React needs the same hooks in every render, even if the
  // option's visibility changes.
  if (!isVisible) return null;
  return (
    <UiSettingsDropdown>
      <UiToggle
        label={t("Kiv Adv Resource Show Only My Cal")}
        enabled={isOn}
        onClick={() => dispatch(toggleMyAppointments(KIV, !isOn))}
      />
    </UiSettingsDropdown>
  );
}
