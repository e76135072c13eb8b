import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import type { NewDossierApp } from "../index.ts";
import { DossierAuthPage } from "./auth-page.tsx";

/** What stands before a record. `forceOtp` asks for the code that switches biometrics on. */
export function showAccess(KIV: Kiv, app: NewDossierApp, userid: Id | null, forceOtp = false): void {
  KIV.mainRegion.show(kitView(KIV, <DossierAuthPage forceOtp={forceOtp} />, app.storeOf(userid)), "never ages");
}
