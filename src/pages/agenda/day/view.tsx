import type { Kiv } from "../../../core/kiv.ts";
import { kitView, UiText } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { AgendaApp } from "../index.ts";

export function showDayList(KIV: Kiv, app: AgendaApp, _query: string): void {
  KIV.mainRegion.show(kitView(KIV, <UiText>{t(app.title)}</UiText>));
  KIV.trigger("showBack", false);
}
