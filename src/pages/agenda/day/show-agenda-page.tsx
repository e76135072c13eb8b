/*
 * Opens the agenda page with a new store built from the route's query, after deleting the ongoing
 * appointment. The main region receives the view together with a refresh function tied to the same
 * store.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { RefreshFunction } from "../../../core/page/page-refresh.ts";
import { createKitView } from "../../../kit/index.ts";
import { deleteOngoingAppointment } from "../../../staff/ongoing-appointment.ts";
import type { AgendaApp } from "../index.ts";
import { refreshAgendaReservations } from "./agenda-thunks.ts";
import { AgendaPage } from "./page.tsx";
import { createAgendaStore } from "./store.ts";

/** Shows the appointments of the day or patient that the route's query selects. */
export function showAgendaPage(KIV: Kiv, app: AgendaApp, query: string): void {
  deleteOngoingAppointment(KIV);
  const store = createAgendaStore(KIV, query);
  // Hands isLatest through to the thunk, whose result goes back to the caller.
  const refresh: RefreshFunction = (isLatest) => store.dispatch(refreshAgendaReservations(KIV, isLatest));
  KIV.mainRegion.show(createKitView(KIV, <AgendaPage app={app} />, store), refresh, true);
  KIV.trigger("showBack", false);
}
