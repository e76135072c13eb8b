import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { goBackToList } from "../../../core/navigation/return-route.ts";
import type { Id } from "../../../core/platform-data.ts";
import { createKitView } from "../../../kit/index.ts";
import { deleteOngoingAppointment, findJustBookedAppointment } from "../../../staff/ongoing-appointment.ts";
import { isPastDay } from "../day/day-groups.ts";
import type { AgendaApp } from "../index.ts";
import { SummaryOperationsContext } from "./context.ts";
import { AgendaSummaryPage } from "./page.tsx";
import { createSummaryStore } from "./store.ts";
import { createSummaryOperations } from "./summary-operations.ts";

/** Shows the doctor's page of an appointment. */
export function showSummary(KIV: Kiv, app: AgendaApp, resid: Id): void {
  if (!findJustBookedAppointment(KIV, resid)) deleteOngoingAppointment(KIV);
  const store = createSummaryStore(resid);
  const operations = createSummaryOperations(KIV, store);
  const getDay = () => store.getState().reservation.data.start_date ?? "";
  // Returns true for an appointment of an earlier day, unless the doctor has selected another day or a patient in the
  // agenda. The back button then opens today's list.
  const isFromPastDay = () => !app.list && isPastDay(KIV, getDay(), formatTodayInstanceDate(KIV));
  // Opens the list that was shown last. If there is none, opens the list of the appointment's day, or today's list if
  // the doctor has just booked the appointment or its day is over.
  const showList = () =>
    KIV.trigger("agenda:show", findJustBookedAppointment(KIV, resid) || isFromPastDay() ? undefined : getDay());
  const goBack = () => void ((!isFromPastDay() && goBackToList(KIV)) || showList());
  const page = (
    <SummaryOperationsContext value={operations}>
      <AgendaSummaryPage onBack={goBack} />
    </SummaryOperationsContext>
  );
  KIV.mainRegion.show(createKitView(KIV, page, store), () => operations.fetchReservationIfNeeded(true), true);
}
