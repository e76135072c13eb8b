import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { AgendaApp } from "../index.ts";

export function showDayList(KIV: Kiv, app: AgendaApp, _query: string): void {
  KIV.mainRegion.show(kitView(KIV, <h1>{t(app.title)}</h1>));
  KIV.trigger("showBack", false);
}
