import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import { forgetVisit } from "../../../staff/visit-under-way.ts";
import type { AgendaApp } from "../index.ts";
import { AgendaPage } from "./page.tsx";
import { createAgendaStore } from "./store.ts";

/** The appointments of a day, or of one patient, as the route's query says. */
export function showDayList(KIV: Kiv, app: AgendaApp, query: string): void {
  forgetVisit(KIV);
  app.store = createAgendaStore(KIV, query);
  KIV.mainRegion.show(kitView(KIV, <AgendaPage app={app} />, app.store));
  KIV.trigger("showBack", false);
}
