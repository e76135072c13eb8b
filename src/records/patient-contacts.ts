import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/emptiness.ts";

/** Doctors see how to reach a patient only where the clinic allows it. */
export const hidesContacts = (KIV: Kiv): boolean =>
  KIV.isResourceLoggedIn() && empty(KIV.config.getInstanceConfig("patientContactDataVisibility"));
