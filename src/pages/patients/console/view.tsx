import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { PatientsApp } from "../module.ts";

export function showConsole(KIV: Kiv, app: PatientsApp, _userid: Id | null): void {
  KIV.mainRegion.show(kitView(KIV, <h1>{t(app.title)}</h1>));
}
