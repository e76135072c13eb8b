import type { Kiv } from "../core/kiv.ts";
import { hasPendingChange } from "../core/page/pending-change-storage.ts";
import type { WindowValues } from "../core/storage/stored-values.ts";

type UnsentForms = WindowValues["unsentForms"];

/** Changes the unsent forms of the staff's current phone call (`src/scheduling/unsent-forms.ts`). */
export interface PhoneCallForms {
  /**
   * Deletes all forms, except that of a booking that is still being sent. Call this when staff send a booking or a
   * request, because the caller no longer needs the others.
   */
  deleteAll(): void;
  /** Deletes the form that staff have filled in before choosing a patient. It might belong to the previous caller. */
  deleteWithoutPatient(kind: "booking" | "request"): void;
  /**
   * Moves all forms of an earlier phone call to the current one. Call this when staff continue one of them, so that
   * `deleteAll` also deletes the others.
   */
  moveFromPhoneCall(earlierPhoneCallId: string | undefined): void;
}

export function createPhoneCallForms(KIV: Kiv): PhoneCallForms {
  const getPhoneCallId = () => KIV.localStorage.get("phoneCallId");
  const deleteForms = (shouldDelete: (form: UnsentForms[string], key: string) => boolean) => {
    const forms = Object.entries(KIV.localStorage.get("unsentForms") ?? {});
    const remainingForms = forms.filter(([key, form]) => !shouldDelete(form, key));
    if (KIV.isAdminLoggedIn()) KIV.localStorage.set("unsentForms", Object.fromEntries(remainingForms));
  };
  return {
    deleteAll: () =>
      deleteForms(({ phoneCallId, work }) => phoneCallId === getPhoneCallId() && !hasPendingChange(KIV, work?.subject)),
    deleteWithoutPatient: (kind) => deleteForms((_, key) => key === `${kind} ${getPhoneCallId()}`),
    moveFromPhoneCall(earlierPhoneCallId) {
      const forms = KIV.localStorage.get("unsentForms") ?? {};
      for (const form of Object.values(forms))
        if (form.phoneCallId === earlierPhoneCallId) form.phoneCallId = getPhoneCallId();
      KIV.localStorage.set("unsentForms", forms);
    },
  };
}
