import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import { bookedLast, forgetVisit } from "../../../staff/visit-under-way.ts";
import { OperationsContext } from "./context.ts";
import { summaryOperations } from "./operations.ts";
import { AgendaSummaryPage } from "./page.tsx";
import { createSummaryStore } from "./store.ts";

/** One appointment as its doctor sees it. */
export function showSummary(KIV: Kiv, resid: Id): void {
  if (!bookedLast(KIV, resid)) forgetVisit(KIV);
  const store = createSummaryStore(resid);
  const operations = summaryOperations(KIV, store);
  const page = (
    <OperationsContext value={operations}>
      <AgendaSummaryPage />
    </OperationsContext>
  );
  KIV.mainRegion.show(kitView(KIV, page, store), () => operations.fetchReservationIfNeeded(true), true);
  KIV.trigger("showBack", true);
}
