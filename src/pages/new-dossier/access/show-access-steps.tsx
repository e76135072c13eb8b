import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { createKitView } from "../../../kit/index.ts";
import type { NewDossierApp } from "../index.ts";
import { DossierAuthPage } from "./auth-page.tsx";

/** Shows the steps that are required before a record opens. `forceOtp` asks for the code that activates biometrics. */
export function showAccessSteps(KIV: Kiv, app: NewDossierApp, userid: Id | null, forceOtp = false): void {
  KIV.mainRegion.show(createKitView(KIV, <DossierAuthPage forceOtp={forceOtp} />, app.getStore(userid)), "never ages");
}
