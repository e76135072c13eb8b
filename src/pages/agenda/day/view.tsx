import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import type { AgendaApp } from "../index.ts";
import { AgendaPage } from "./page.tsx";
import { createAgendaStore } from "./store.ts";

/** The appointments of a day, or of one patient, as the route's query says. */
export function showDayList(KIV: Kiv, app: AgendaApp, query: string): void {
  KIV.mainRegion.show(kitView(KIV, <AgendaPage app={app} />, createAgendaStore(KIV, query)));
  KIV.trigger("showBack", false);
}
