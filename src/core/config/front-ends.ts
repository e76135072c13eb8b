import { isOn } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";

const queryFlags = { search: "enableNewSearch", dossier: "enableNewDossier", patients: "enableNewPatientShow" };

/**
 * Some pages exist twice; the clinic, or the page query for a trial, chooses the newer one. A clinic that has chosen none
 * may say so by an empty text, and every text has a member called "search".
 */
export const usesNewerPage = (KIV: Kiv, page: keyof typeof queryFlags): boolean =>
  isOn({ ...KIV.config.getInstanceConfig("enableBetaKivPage") }[page]) || isOn(KIV.querystring[queryFlags[page]]);
