import type { Kiv } from "../core/kiv.ts";
import { forgetDraft } from "../core/session/drafts.ts";

const FORM = "patient-new";

/** What a patient's form is kept by until the clinic has it. */
export const patientDraft = (patient?: { id?: unknown }): string => (patient ? `patient-${patient.id}` : FORM);

/** Nothing of the caller before may stand in the next one's form. */
export const forgetNewPatient = (KIV: Kiv): void => forgetDraft(KIV, FORM);
