import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { getLatestEntries } from "../core/storage/latest-entries.ts";
import type { UserSection } from "../core/storage/window-store.ts";
import type { UploadedDocument } from "../kit/clinic/documents-slice.ts";
import { empty } from "../utilities/emptiness.ts";
import { omitKeys } from "../utilities/record-keys.ts";
import type { SavedBookingForm } from "./booking-draft.ts";
import type { DeferredRequestDraft } from "./deferred/request-draft.ts";

/**
 * This file saves the forms of bookings and deferred requests that have not been sent. A patient has one form of each
 * kind. Staff have one of each kind for each of their patients, so that they find it when an interrupted caller calls
 * again. Until staff have chosen a patient, the form belongs to the phone call.
 */

interface FormsByKind {
  booking: SavedBookingForm;
  request: DeferredRequestDraft<unknown>;
}
type FormKind = keyof FormsByKind;

export type UnsentForm<Kind extends FormKind = FormKind> = FormsByKind[Kind] & {
  /** Id of the phone call in which staff have filled in the form. */
  phoneCallId?: string | undefined;
  /** When the form was saved, in milliseconds. */
  savedAt: number;
  /** The uploaded files. `toJSON` keeps them out of browser storage, because they are too large. */
  uploads?: { files: UploadedDocument[]; toJSON(): void };
};

function getFormKey(store: UserSection, kind: FormKind, patient: unknown): string {
  // Only staff have phone calls. Their id is also stored after the session has ended.
  const call = store.get("phoneCallId");
  return call ? `${kind} ${empty(patient) ? call : patient}` : kind;
}

function deleteForm(store: UserSection, key: string): void {
  const forms = store.get("unsentForms");
  // Writes nothing for a visitor, because an empty record would replace the user's forms at the next sign-in.
  if (forms) store.set("unsentForms", omitKeys(forms, [key]));
}

/** `ownerid` is the user who has filled in the form. Pass it if that user's session may have ended since. */
export function saveUnsentForm<Kind extends FormKind>(
  { localStorage }: Kiv,
  kind: Kind,
  patient: unknown,
  form: FormsByKind[Kind] & { phoneCallId?: string | undefined },
  files: UploadedDocument[],
  ownerid?: Id,
): void {
  const store = localStorage.findUserSection(ownerid);
  if (!store) return;
  const key = getFormKey(store, kind, patient);
  const savedForm = {
    phoneCallId: store.get("phoneCallId"),
    ...form,
    savedAt: Date.now(),
    uploads: { files, toJSON() {} },
  };
  // Removes the previous form first, so that the new one becomes the latest entry.
  const otherForms = omitKeys(store.get("unsentForms") ?? {}, [key]);
  store.set("unsentForms", getLatestEntries({ ...otherForms, [key]: savedForm as UnsentForm }));
}

/** Finds the form for this patient, or the one that staff have filled in before choosing a patient. */
export function findUnsentForm<Kind extends FormKind>(
  { localStorage }: Kiv,
  kind: Kind,
  patient?: unknown,
): UnsentForm<Kind> | undefined {
  const forms = localStorage.get("unsentForms") ?? {};
  const form = forms[getFormKey(localStorage, kind, patient)] ?? forms[getFormKey(localStorage, kind, undefined)];
  return form as UnsentForm<Kind> | undefined;
}

/** Without `patient`, deletes the form that staff have filled in before choosing a patient. */
export const deleteUnsentForm = ({ localStorage }: Kiv, kind: FormKind, patient?: unknown): void =>
  deleteForm(localStorage, getFormKey(localStorage, kind, patient));
