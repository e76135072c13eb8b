/*
 * Puts the day list into the main region with a store of its own, made from the route's query,
 * once the visit under way is forgotten. The view and its background reading share that store.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { Reading } from "../../../core/page/readings.ts";
import { kitView } from "../../../kit/index.ts";
import { forgetVisit } from "../../../staff/visit-under-way.ts";
import type { AgendaApp } from "../index.ts";
import { refreshReservations } from "./operations.ts";
import { AgendaPage } from "./page.tsx";
import { createAgendaStore } from "./store.ts";

/** The appointments of a day, or of one patient, as the route's query says. */
export function showDayList(KIV: Kiv, app: AgendaApp, query: string): void {
  forgetVisit(KIV);
  const store = createAgendaStore(KIV, query);
  // refreshReservations asks isLatest after its answer has come, and leaves the store untouched if
  // a newer reading has begun.
  const reading: Reading = (isLatest) => store.dispatch(refreshReservations(KIV, isLatest));
  KIV.mainRegion.show(kitView(KIV, <AgendaPage app={app} />, store), reading, true);
  KIV.trigger("showBack", false);
}
