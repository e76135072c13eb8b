/*
 * Shows a doctor's appointments for one day in a dialog. useAgenda loads the grid when the dialog
 * opens and reports loading, failure or the result, and the dialog renders one of the three.
 * AgendaDay then splits the bookings with isOutsideWorkingHours: those that do not fit are listed
 * in a warning, the others are placed beside the hours. Both lists use BookingText, so an
 * appointment reads the same in either place.
 */
import { useEffect, useState } from "react";
import { getDayParts, minutesToTime } from "../../../core/formats/date-helpers.ts";
import type { Id } from "../../../core/platform-data.ts";
import { UiDialog, UiNotice, UiSpinner, useKiv } from "../../../kit/index.ts";
import { shouldHidePatientContacts } from "../../../records/patient-contacts.ts";
import { getAreaConfiguration } from "../../../scheduling/area-configuration.ts";
import { t } from "../../../translations/translator.ts";
import {
  type AgendaGrid,
  formatAppointmentText,
  formatPatientText,
  type GridBooking,
  isOutsideWorkingHours,
} from "./agenda-grid.ts";
import { loadResourceAgenda } from "./requests.ts";
import "./agenda.css";

/**
 * Also describes the week in the printable calendar, which identifies the doctor by machid, while
 * the request for this dialog uses resourceid.
 */
export interface DoctorDay {
  resourceid: Id;
  resourceName?: string;
  areaid: Id;
  areaTitle?: string;
  machid: Id;
  start_date: string;
  start_date_num_week?: number;
}

interface ResourceAgendaDialogProps {
  agenda: DoctorDay;
  open: boolean;
  close: () => void;
}

/**
 * Uses the full height of the window. In a small dialog, staff could see only one hour and believe that the rest of the
 * day is free.
 */
const DIALOG_STYLE = { width: "600px", maxWidth: "100%", maxHeight: "calc(var(--screen-height, 100vh) - 2rem)" };

/** Loads the doctor's day while the dialog is open. Returns its grid, or "loading" or "failed". */
function useAgenda(open: boolean, { resourceid, areaid, start_date, start_date_num_week }: DoctorDay) {
  const KIV = useKiv();
  // One value holds all three states, so a grid can never be shown together with a spinner or a
  // failure notice.
  const [grid, setGrid] = useState<AgendaGrid | "loading" | "failed">("loading");
  useEffect(() => {
    if (!open) return;
    // Belongs to this run of the effect. If the user switches from one day to another and the
    // first answer arrives last, its flag is already false and it cannot replace the newer grid.
    let isCurrent = true;
    // Removes the grid of the previous day or opening, which would otherwise stay visible under
    // the new date.
    setGrid("loading");
    loadResourceAgenda(KIV, resourceid, areaid, start_date, start_date_num_week).then(
      (loadedGrid) => isCurrent && setGrid(loadedGrid),
      (error) => {
        // Logged even if the answer is outdated; only the state change depends on isCurrent.
        KIV.log(error);
        if (isCurrent) setGrid("failed");
      },
    );
    // Runs when the dialog closes, the day changes or the component unmounts. The request itself
    // continues, but its answer is ignored.
    return () => {
      isCurrent = false;
    };
  }, [KIV, open, resourceid, areaid, start_date, start_date_num_week]);
  return grid;
}

/** Shows staff the doctor's appointments on the day of a free slot. */
export function ResourceAgendaDialog({ agenda, open, close }: ResourceAgendaDialogProps) {
  const KIV = useKiv();
  const grid = useAgenda(open, agenda);
  const { day, dayNum, month, year } = getDayParts(KIV, agenda.start_date);
  const isMobile = KIV.config.isMobile();
  return (
    <UiDialog
      open={open}
      onClose={close}
      title={t("KIV Surgeon Agenda At", [agenda.resourceName, agenda.areaTitle])}
      fullScreen={isMobile}
      customStyle={isMobile ? undefined : DIALOG_STYLE}
      e2eid="resource-agenda"
    >
      <p className="qv-agenda__day">{t("KIV Surgeon Agenda Appointment For", [day, dayNum, month, year])}</p>
      {grid === "loading" && (
        <div className="qv-agenda__wait">
          <UiSpinner />
        </div>
      )}
      {grid === "failed" && <UiNotice type="warning">{t("Kiv Agenda Failed: calendar")}</UiNotice>}
      {typeof grid === "object" && <AgendaDay grid={grid} areaid={agenda.areaid} />}
    </UiDialog>
  );
}

/**
 * Scale of the bookings column: 30 minutes are 150 pixels. The hours are 15 minutes apart, so they
 * line up with the bookings only if each row is 75 pixels high.
 */
const PIXELS_PER_MINUTE = 5;

/**
 * On a day off there are no hours and all bookings count as outside. The notice and the warning
 * list can then appear together, and the column is left out, so the infinite offsets of such a
 * grid never reach a style.
 */
function AgendaDay({ grid: { hours, bookings }, areaid }: { grid: AgendaGrid; areaid: Id }) {
  const outsideHours = bookings.filter(isOutsideWorkingHours);
  return (
    <>
      {hours.length === 0 && <UiNotice>{t("Kiv Agenda Day Off")}</UiNotice>}
      {outsideHours.length > 0 && (
        <UiNotice type="warning" customClass="qv-agenda__outside">
          <strong>{t("Kiv Agenda Outside Hours")}</strong>
          <ul>
            {outsideHours.map((booking) => (
              <li key={getBookingKey(booking)}>
                <BookingText booking={booking} areaid={areaid} />
              </li>
            ))}
          </ul>
        </UiNotice>
      )}
      {hours.length > 0 && (
        <div className="qv-doctor-day">
          <ol className="qv-agenda__hours">
            {hours.map((minutes) => (
              <li key={minutes}>{minutesToTime(minutes)}</li>
            ))}
          </ol>
          <AgendaBookingsColumn bookings={bookings} areaid={areaid} />
        </div>
      )}
    </>
  );
}

/**
 * The ids are optional and one patient can have several appointments, so the key combines them
 * with the start time.
 */
const getBookingKey = ({ infos }: GridBooking) => `${infos.startTime} ${infos.memberid} ${infos.legacyid}`;

function AgendaBookingsColumn({ bookings, areaid }: { bookings: readonly GridBooking[]; areaid: Id }) {
  // Exact opposite of the filter in AgendaDay. Both must use the same test, or an appointment
  // could appear twice or not at all.
  const insideHours = bookings.filter((booking) => !isOutsideWorkingHours(booking));
  if (insideHours.length === 0) return null;
  return (
    <ul className="qv-agenda__bookings">
      {insideHours.map((booking) => (
        <li
          key={getBookingKey(booking)}
          style={{ top: PIXELS_PER_MINUTE * booking.topUnits, height: PIXELS_PER_MINUTE * booking.heightUnits }}
        >
          <BookingText booking={booking} areaid={areaid} />
        </li>
      ))}
    </ul>
  );
}

function BookingText({ booking: { infos }, areaid }: { booking: GridBooking; areaid: Id }) {
  const KIV = useKiv();
  // The definitions of the custom fields depend on the location. Without any, the empty object
  // makes formatAppointmentText leave out all custom values.
  const customFields = getAreaConfiguration(KIV, "customsReservationConfigurations", areaid) ?? {};
  const appointment = formatAppointmentText(infos, customFields);
  // Phone and email are left out if contacts must be hidden. The text can be empty, which is why
  // the comma before it is conditional.
  const patient = formatPatientText(infos, shouldHidePatientContacts(KIV));
  return (
    <>
      <strong>
        {infos.startTime} - {infos.endTime}
      </strong>{" "}
      <span>
        {appointment}
        {appointment && patient && ", "}
      </span>
      <span>{patient}</span>
    </>
  );
}
