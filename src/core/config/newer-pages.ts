import type { Kiv } from "../kiv.ts";
import { isFlagOn } from "../platform-data.ts";

const NEWER_PAGE_TRIAL_PARAMETERS = {
  search: "enableNewSearch",
  dossier: "enableNewDossier",
  patients: "enableNewPatientShow",
};

/**
 * Whether the newer version of a page is used, because of the clinic's setting or of a URL parameter for trials.
 * Spreads the setting into an object, because it may be an empty text, and every text has a method `search`.
 */
export const usesNewerPage = (KIV: Kiv, page: keyof typeof NEWER_PAGE_TRIAL_PARAMETERS): boolean =>
  isFlagOn({ ...KIV.config.getInstanceConfig("enableBetaKivPage") }[page]) ||
  isFlagOn(KIV.querystring[NEWER_PAGE_TRIAL_PARAMETERS[page]]);
