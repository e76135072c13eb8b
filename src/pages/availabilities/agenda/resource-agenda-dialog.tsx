import { useEffect, useState } from "react";
import type { Id } from "../../../core/envelope.ts";
import { getDayParts, minutesToTime } from "../../../core/formats/date-helpers.ts";
import { UiDialog, UiNotice, UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { hidesContacts } from "../../../records/patient-contacts.ts";
import { getAreaConfiguration } from "../../../visit/area-configuration.ts";
import { type AgendaGrid, appointmentText, isOutsideHours, type PlacedBooking, patientText } from "./agenda-grid.ts";
import { loadResourceAgenda } from "./requests.ts";
import "./agenda.css";

export interface AgendaOf {
  resourceid: Id;
  resourceName?: string;
  areaid: Id;
  areaTitle?: string;
  machid: Id;
  start_date: string;
  start_date_num_week?: number;
}

interface ResourceAgendaDialogProps {
  agenda: AgendaOf;
  open: boolean;
  close: () => void;
}

/** As tall as the window: whoever sees one hour of the day takes the rest for free. */
const SIZE = { width: "600px", maxWidth: "100%", maxHeight: "calc(var(--screen-height, 100vh) - 2rem)" };

/** Loading, the day, or nothing after a failure. */
function useAgenda(open: boolean, { resourceid, areaid, start_date, start_date_num_week }: AgendaOf) {
  const KIV = useKiv();
  const [grid, setGrid] = useState<AgendaGrid | "loading" | "failed">("loading");
  useEffect(() => {
    if (!open) return;
    let isCurrent = true;
    setGrid("loading");
    loadResourceAgenda(KIV, resourceid, areaid, start_date, start_date_num_week).then(
      (found) => isCurrent && setGrid(found),
      (failure) => {
        KIV.log(failure);
        if (isCurrent) setGrid("failed");
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [KIV, open, resourceid, areaid, start_date, start_date_num_week]);
  return grid;
}

/** What a doctor does on the day of the shown free times. */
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
      customStyle={isMobile ? undefined : SIZE}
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

/** Pixels for a minute. */
const SCALE = 5;

function AgendaDay({ grid: { hours, bookings }, areaid }: { grid: AgendaGrid; areaid: Id }) {
  const outside = bookings.filter(isOutsideHours);
  return (
    <>
      {hours.length === 0 && <UiNotice>{t("Kiv Agenda Day Off")}</UiNotice>}
      {outside.length > 0 && (
        <UiNotice type="warning" customClass="qv-agenda__outside">
          <strong>{t("Kiv Agenda Outside Hours")}</strong>
          <ul>
            {outside.map((booking) => (
              <li key={keyOf(booking)}>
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

const keyOf = ({ infos }: PlacedBooking) => `${infos.startTime} ${infos.memberid} ${infos.legacyid}`;

function AgendaBookingsColumn({ bookings, areaid }: { bookings: readonly PlacedBooking[]; areaid: Id }) {
  const shown = bookings.filter((booking) => !isOutsideHours(booking));
  if (shown.length === 0) return null;
  return (
    <ul className="qv-agenda__bookings">
      {shown.map((booking) => (
        <li key={keyOf(booking)} style={{ top: SCALE * booking.topUnits, height: SCALE * booking.heightUnits }}>
          <BookingText booking={booking} areaid={areaid} />
        </li>
      ))}
    </ul>
  );
}

function BookingText({ booking: { infos }, areaid }: { booking: PlacedBooking; areaid: Id }) {
  const KIV = useKiv();
  const questions = getAreaConfiguration(KIV, "customsReservationConfigurations", areaid) ?? {};
  const appointment = appointmentText(infos, questions);
  const patient = patientText(infos, hidesContacts(KIV));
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
