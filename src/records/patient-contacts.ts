import type { Kiv } from "../core/kiv.ts";

/** Doctors see how to reach a patient only where the clinic allows it. */
export const hidesContacts = (KIV: Kiv): boolean =>
  KIV.isResourceLoggedIn() && !KIV.config.isSettingOn("patientContactDataVisibility");
