import type { Kiv } from "../core/kiv.ts";
import { getLatestEntries } from "../core/memory/latest-entries.ts";
import type { Id } from "../core/platform-data.ts";
import type { UploadedDocument } from "../kit/clinic/documents-slice.ts";
import { empty } from "../utilities/emptiness.ts";
import { omitKeys } from "../utilities/record-keys.ts";

/**
 * Returns the storage key of a staff draft. Each patient and service has its own draft, so that staff find it when they
 * return to this patient.
 *
 * Returns undefined for patients, and for staff who have not chosen a patient yet. The booking draft then contains the
 * form.
 */
export function getStaffDraftKey(
  KIV: Kiv,
  kind: "booking" | "request",
  patient: unknown,
  service: unknown,
  ownerid?: Id,
): string | undefined {
  // After the session has ended, a stored phone call shows that the owner of the draft is staff.
  const isStaffDraft = KIV.isAdminLoggedIn() || KIV.localStorage.findUserSection(ownerid)?.has("call");
  return isStaffDraft && !empty(patient) ? [kind, patient, service].join(" ") : undefined;
}

export function saveStaffDraft(
  KIV: Kiv,
  draftKey: string,
  form: object,
  files: UploadedDocument[],
  ownerid?: Id,
): void {
  const store = KIV.localStorage.findUserSection(ownerid);
  const omitThisDraft = (record: object = {}) => omitKeys(record as Record<string, never>, [draftKey]);
  store?.set("written", getLatestEntries({ ...omitThisDraft(store.get("written")), [draftKey]: form }));
  store?.memory.set(
    "staffDraftFiles",
    getLatestEntries({ ...omitThisDraft(store.memory.get("staffDraftFiles")), [draftKey]: files }),
  );
}

export function findStaffDraft<Form>(
  { localStorage }: Kiv,
  draftKey: string | undefined,
): { form: Form; files: UploadedDocument[] } | undefined {
  const form = draftKey && localStorage.get("written")?.[draftKey];
  return form ? { form: form as Form, files: localStorage.memory.get("staffDraftFiles")?.[draftKey] ?? [] } : undefined;
}

export function deleteStaffDraft({ localStorage }: Kiv, draftKey: string | undefined): void {
  if (!draftKey) return;
  localStorage.set("written", omitKeys(localStorage.get("written") ?? {}, [draftKey]));
  localStorage.memory.set("staffDraftFiles", omitKeys(localStorage.memory.get("staffDraftFiles") ?? {}, [draftKey]));
}
