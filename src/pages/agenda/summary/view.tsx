import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { goBackToList } from "../../../core/navigation/return-route.ts";
import type { Id } from "../../../core/platform-data.ts";
import { createKitView } from "../../../kit/index.ts";
import { deleteOngoingAppointment, findLastBookedAppointment } from "../../../staff/ongoing-appointment.ts";
import { isPastDay } from "../day/day-groups.ts";
import type { AgendaApp } from "../index.ts";
import { OperationsContext } from "./context.ts";
import { AgendaSummaryPage } from "./page.tsx";
import { createSummaryStore } from "./store.ts";
import { createSummaryOperations } from "./summary-operations.ts";

/** Shows an appointment to its doctor. */
export function showSummary(KIV: Kiv, app: AgendaApp, resid: Id): void {
  if (!findLastBookedAppointment(KIV, resid)) deleteOngoingAppointment(KIV);
  const store = createSummaryStore(resid);
  const operations = createSummaryOperations(KIV, store);
  const getDay = () => store.getState().reservation.data.start_date ?? "";
  // Returns true if the appointment was on an earlier day, so that the back button opens today's list. A list that the
  // doctor has chosen stays.
  const isFromPastDay = () => !app.list && isPastDay(KIV, getDay(), formatTodayInstanceDate(KIV));
  // Opens today's list if the doctor has just booked this appointment for a later day.
  const showList = () =>
    KIV.trigger("agenda:show", findLastBookedAppointment(KIV, resid) || isFromPastDay() ? undefined : getDay());
  const goBack = () => void ((!isFromPastDay() && goBackToList(KIV)) || showList());
  const page = (
    <OperationsContext value={operations}>
      <AgendaSummaryPage onBack={goBack} />
    </OperationsContext>
  );
  KIV.mainRegion.show(createKitView(KIV, page, store), () => operations.fetchReservationIfNeeded(true), true);
}
