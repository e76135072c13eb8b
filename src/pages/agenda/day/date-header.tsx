import { useEffect } from "react";
import { addDays, removeDays } from "../../../core/formats/calendar-days.ts";
import { formatInstanceDate, formatTodayInstanceDate, parseInstanceDate } from "../../../core/formats/date-helpers.ts";
import {
  formatAppointmentTime,
  getMonthsArray,
  getWeekDaysAbbreviatedArray,
} from "../../../core/formats/human-dates.ts";
import { Datepicker } from "../../../kit/calendar/datepicker.ts";
import { setSelectedUser } from "../../../kit/clinic/patient-search.ts";
import {
  type ClickOutsideProps,
  UiButton,
  UiIcon,
  UiSettingsDropdown,
  UiToggle,
  useKiv,
  withClickOutside,
} from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { AgendaApp } from "../index.ts";
import { toggleMyAppointments, updateQueryStringWithParam } from "./operations.ts";
import { useAgenda, useAgendaDispatch } from "./store.ts";

interface DateHeaderProps extends ClickOutsideProps {
  app: AgendaApp;
}

function DateHeader({ app, open = false, onClick: toggle = () => {}, hocRef }: DateHeaderProps) {
  const KIV = useKiv();
  const dispatch = useAgendaDispatch();
  const { start_date } = useAgenda((state) => state.reservations.querystring);
  const today = formatTodayInstanceDate(KIV);
  const shown = start_date || today;
  const date = parseInstanceDate(KIV, shown);
  useEffect(() => {
    if (start_date) app.day = start_date === today ? undefined : start_date;
  }, [app, start_date, today]);
  const show = (day: Date) => {
    if (open) toggle();
    dispatch(updateQueryStringWithParam(KIV, { start_date: formatInstanceDate(KIV, day) }));
  };
  if (!start_date && empty(KIV.querystring.userid)) {
    const lastDay = app.day ?? today;
    const leavePatient = () => {
      dispatch(updateQueryStringWithParam(KIV, { start_date: lastDay }));
      dispatch(setSelectedUser(null));
    };
    return (
      <div className="qv-agenda__date">
        <UiButton type="light" icon="CalendarDaysLight" onClick={leavePatient}>
          {t("Kiv Agenda Back To Day", [formatAppointmentTime(KIV, lastDay)])}
        </UiButton>
        <OwnOnlySwitch />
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
          onClick={() => show(removeDays(date, 1))}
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
          aria-label={`${formatAppointmentTime(KIV, shown)}. ${t("Kiv Agenda Other Day")}`}
          onClick={toggle}
        >
          <UiIcon name="CalendarDaysLight" size="medium" />
          <span>{formatAppointmentTime(KIV, shown)}</span>
          <UiIcon name="CaretDownSolid" size="small" />
        </button>
        {open && <MonthCalendar date={date} onChoose={show} />}
      </div>
      {start_date && (
        <button
          type="button"
          className="ui-square-button"
          aria-label={t("Kiv Agenda Day After")}
          onClick={() => show(addDays(date, 1))}
        >
          <UiIcon name="ChevronRightSolid" size="medium" />
        </button>
      )}
      <OwnOnlySwitch />
    </div>
  );
}

/** The day on show, and the way to others. */
export const AgendaDateHeader = withClickOutside(DateHeader);

interface MonthCalendarProps {
  date: Date;
  onChoose: (day: Date) => void;
}

function MonthCalendar({ date, onChoose }: MonthCalendarProps) {
  const KIV = useKiv();
  // biome-ignore lint/correctness/useExhaustiveDependencies: drawn once, when it opens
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
      onDaySelect: onChoose,
    });
  }, []);
  return <div className="qv-agenda__calendar" data-qv-calendar />;
}

/** For doctors who also see their colleagues' appointments. */
function OwnOnlySwitch() {
  const KIV = useKiv();
  const dispatch = useAgendaDispatch();
  const isOffered = useAgenda((state) => state.showOnlyMyAppointmentsOptionVisibility);
  const isOn = useAgenda((state) => state.showOnlyMyAppointments);
  if (!isOffered) return null;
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
