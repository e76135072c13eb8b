import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import type { DeferredRequest } from "../../services/deferred-requests.ts";
import type { BookingOrRequestDraft } from "../../shell/confirm-sign-out.ts";
import { findUnsentForm } from "../unsent-forms.ts";
import { findDraftPatientId } from "./request-patient.ts";

/**
 * What the user has typed into the request form. It is restored after a reload, a new sign-in, or after adding a family
 * member.
 */
export interface DeferredRequestDraft<Values = Record<string, string>> {
  activityid: Id | undefined;
  patientId: Id | undefined;
  values: Values;
  /** The form already contained values when the patient was changed. The page then warns that they were kept. */
  hadValuesBefore?: boolean | undefined;
  /** Key: patient id. Questionnaires that were answered for patients other than the chosen one. */
  valuesOfOtherPatients?: Record<string, Record<string, unknown>> | undefined;
  /** The request was sent, but it is unknown whether it has reached the clinic. */
  isResultUnknown?: boolean;
  /** Set if the user has typed something, because a sign-out then asks for confirmation. */
  work?: BookingOrRequestDraft | undefined;
}

/**
 * Removes contacts that the app has prefilled, because the user may correct them in the profile before returning to the
 * form.
 */
export function omitPrefilledContacts<Value>(KIV: Kiv, values: Record<string, Value>): Record<string, Value> {
  const { email, phone } = KIV.getLoggedUserData() ?? {};
  const ownContacts: Record<string, unknown> = { communication_email: email, communication_phone: phone };
  const isOwnContact = ([name, value]: [string, Value]) =>
    name in ownContacts && (value || "") === (ownContacts[name] || "");
  return Object.fromEntries(Object.entries(values).filter((entry) => !isOwnContact(entry)));
}

/** Finds the saved form for this service and the chosen patient. */
export function findDeferredRequestDraft<Values = Record<string, string>>(KIV: Kiv, { activityid }: DeferredRequest) {
  const savedForm = findUnsentForm(KIV, "request", findDraftPatientId(KIV));
  if (!savedForm || String(savedForm.activityid) !== String(activityid)) return undefined;
  return { ...savedForm, values: savedForm.values as Values };
}
