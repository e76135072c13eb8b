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
  // If the session has ended since, the stored phone call shows that the owner is staff.
  const isStaffDraft = KIV.isAdminLoggedIn() || KIV.localStorage.findUserSection(ownerid)?.has("call");
  return isStaffDraft && !empty(patient) ? [kind, patient, service].join(" ") : undefined;
}

export function saveStaffDraft(KIV: Kiv, name: string, form: object, files: UploadedDocument[], ownerid?: Id): void {
  const store = KIV.localStorage.findUserSection(ownerid);
  const omitThisDraft = (record: object = {}) => omitKeys(record as Record<string, never>, [name]);
  store?.set("written", getLatestEntries({ ...omitThisDraft(store.get("written")), [name]: form }));
  store?.memory.set(
    "staffDraftFiles",
    getLatestEntries({ ...omitThisDraft(store.memory.get("staffDraftFiles")), [name]: files }),
  );
}

export function findStaffDraft<Form>(
  { localStorage }: Kiv,
  name: string | undefined,
): { form: Form; files: UploadedDocument[] } | undefined {
  const form = name && localStorage.get("written")?.[name];
  return form ? { form: form as Form, files: localStorage.memory.get("staffDraftFiles")?.[name] ?? [] } : undefined;
}

export function deleteStaffDraft({ localStorage }: Kiv, name: string | undefined): void {
  if (!name) return;
  localStorage.set("written", omitKeys(localStorage.get("written") ?? {}, [name]));
  localStorage.memory.set("staffDraftFiles", omitKeys(localStorage.memory.get("staffDraftFiles") ?? {}, [name]));
}
