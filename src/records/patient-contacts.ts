import type { Kiv } from "../core/kiv.ts";

/** Whether contacts of patients are hidden from the signed-in doctor. Clinics can show them with a setting. */
export const shouldHidePatientContacts = (KIV: Kiv): boolean =>
  KIV.isResourceLoggedIn() && !KIV.config.isSettingOn("patientContactDataVisibility");
