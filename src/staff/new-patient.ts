import type { Kiv } from "../core/kiv.ts";

const CURRENT = "newPatientForm";

/** The form that opens next is for somebody else, and holds nothing of the caller before. */
export const startNewPatient = (KIV: Kiv): void => void KIV.localStorage.set(CURRENT, String(Date.now()));

/**
 * The name by which the open form of a new patient keeps what is typed. It belongs to this step of the browser's history,
 * so that the way back leads to an unfinished patient; a new sign-in leads to the latest one.
 */
export function newPatientDraft(KIV: Kiv): string {
  const newPatient = window.history.state?.newPatient ?? KIV.localStorage.get(CURRENT) ?? "";
  window.history.replaceState({ ...window.history.state, newPatient }, "");
  return `patient-new${newPatient}`;
}
