import type { Id } from "../../../core/envelope.ts";
import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { goBackToList } from "../../../core/navigation/way-back.ts";
import { kitView } from "../../../kit/index.ts";
import { bookedLast, forgetVisit } from "../../../staff/visit-under-way.ts";
import { isPastDay } from "../day/groups.ts";
import type { AgendaApp } from "../index.ts";
import { OperationsContext } from "./context.ts";
import { summaryOperations } from "./operations.ts";
import { AgendaSummaryPage } from "./page.tsx";
import { createSummaryStore } from "./store.ts";

/** One appointment as its doctor sees it. */
export function showSummary(KIV: Kiv, app: AgendaApp, resid: Id): void {
  if (!bookedLast(KIV, resid)) forgetVisit(KIV);
  const store = createSummaryStore(resid);
  const operations = summaryOperations(KIV, store);
  const day = () => store.getState().reservation.data.start_date ?? "";
  // Whoever comes back to a visit on the next morning goes on with the new day, and who has chosen a past one stays there.
  const isOver = () => !app.list && isPastDay(KIV, day(), formatTodayInstanceDate(KIV));
  // Whoever has just booked it for a later day is still with today's patients.
  const showList = () => KIV.trigger("agenda:show", bookedLast(KIV, resid) || isOver() ? undefined : day());
  const goBack = () => void ((!isOver() && goBackToList(KIV)) || showList());
  const page = (
    <OperationsContext value={operations}>
      <AgendaSummaryPage onBack={goBack} />
    </OperationsContext>
  );
  KIV.mainRegion.show(kitView(KIV, page, store), () => operations.fetchReservationIfNeeded(true), true);
}
