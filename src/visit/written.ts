import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { latestWork } from "../core/memory/latest-work.ts";
import type { UploadedDocument } from "../kit/clinic/upload-document.ts";
import { empty } from "../utilities/emptiness.ts";
import { omitKeys } from "../utilities/record-keys.ts";

/**
 * The name under which staff's words about a patient are kept, for each service: by that patient, whichever way they come
 * back to them. Nothing for patients, nor as long as nobody is chosen: that is part of the visit.
 */
export function nameOfWritten(
  KIV: Kiv,
  kind: "booking" | "request",
  patient: unknown,
  service: unknown,
  ownerid?: Id,
): string | undefined {
  // The session may have ended since.
  const isStaffs = KIV.isAdminLoggedIn() || KIV.localStorage.of(ownerid)?.has("call");
  return isStaffs && !empty(patient) ? [kind, patient, service].join(" ") : undefined;
}

export function keepWritten(KIV: Kiv, name: string, form: object, files: UploadedDocument[], ownerid?: Id): void {
  const store = KIV.localStorage.of(ownerid);
  const others = (record: object = {}) => omitKeys(record as Record<string, never>, [name]);
  store?.set("written", latestWork({ ...others(store.get("written")), [name]: form }));
  store?.memory.set("writtenFiles", latestWork({ ...others(store.memory.get("writtenFiles")), [name]: files }));
}

export function findWritten<Form>(
  { localStorage }: Kiv,
  name: string | undefined,
): { form: Form; files: UploadedDocument[] } | undefined {
  const form = name && localStorage.get("written")?.[name];
  return form ? { form: form as Form, files: localStorage.memory.get("writtenFiles")?.[name] ?? [] } : undefined;
}

export function forgetWritten({ localStorage }: Kiv, name: string | undefined): void {
  if (!name) return;
  localStorage.set("written", omitKeys(localStorage.get("written") ?? {}, [name]));
  localStorage.memory.set("writtenFiles", omitKeys(localStorage.memory.get("writtenFiles") ?? {}, [name]));
}
