import type { Kiv } from "../core/kiv.ts";
import type { WindowValues } from "../core/memory/stored-values.ts";
import { hasPendingChange } from "../core/page/pending-change-storage.ts";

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
  moveFromCall(earlierCall: string | undefined): void;
}

export function createPhoneCallForms(KIV: Kiv): PhoneCallForms {
  const getCall = () => KIV.localStorage.get("call");
  const deleteForms = (shouldDelete: (form: UnsentForms[string], key: string) => boolean) => {
    const forms = Object.entries(KIV.localStorage.get("unsentForms") ?? {});
    const remainingForms = forms.filter(([key, form]) => !shouldDelete(form, key));
    if (KIV.isAdminLoggedIn()) KIV.localStorage.set("unsentForms", Object.fromEntries(remainingForms));
  };
  return {
    deleteAll: () => deleteForms(({ call, work }) => call === getCall() && !hasPendingChange(KIV, work?.subject)),
    deleteWithoutPatient: (kind) => deleteForms((_, key) => key === `${kind} ${getCall()}`),
    moveFromCall(earlierCall) {
      const forms = KIV.localStorage.get("unsentForms") ?? {};
      for (const form of Object.values(forms)) if (form.call === earlierCall) form.call = getCall();
      KIV.localStorage.set("unsentForms", forms);
    },
  };
}
