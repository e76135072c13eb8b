import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { deleteDraft, loadDraft, saveDraft } from "../core/storage/drafts.ts";
import { empty } from "../utilities/emptiness.ts";
import { isPrescribedServiceBooked } from "./prescription-search.ts";

/** The codes of a prescription while the user is typing them. */
export interface PrescriptionDraft {
  code: string;
  idnumber: string;
  /**
   * The user has continued without the prescription. The typed codes stay saved, because the user may return to them.
   */
  isSkipped?: boolean;
}

const EMPTY_DRAFT: PrescriptionDraft = { code: "", idnumber: "" };

/** Returns what staff have typed for this patient during an earlier phone call, unless all services are booked. */
function findDraftInEarlierPhoneCalls({ localStorage }: Kiv, userid: unknown): PrescriptionDraft | undefined {
  const phoneCalls = Object.values(localStorage.get("archivedPhoneCalls") ?? {}).reverse();
  const phoneCall = phoneCalls.find(
    ({ prescriptionPatient: usedPrescription }) => String(usedPrescription?.userid) === String(userid),
  );
  const prescription = phoneCall?.searchByPrescription ?? phoneCall?.foundPrescription;
  if (!prescription || prescription.activities?.every(isPrescribedServiceBooked)) return undefined;
  return { code: prescription.prescription_code, idnumber: prescription.user_idnumber };
}

/**
 * Loads and saves the prescription codes that are typed for a patient. The codes survive a reload, a change of the page
 * and a sign-in. Nothing is saved while staff have not chosen a patient, because the codes would then appear during the
 * next phone call.
 */
export function createPrescriptionDraftStorage(KIV: Kiv, userid: unknown) {
  const name = `prescription-${empty(userid) ? "" : userid}`;
  const hasNoPatient = KIV.isAdminLoggedIn() && empty(userid);
  const loadPrescriptionDraft = (): PrescriptionDraft =>
    hasNoPatient
      ? EMPTY_DRAFT
      : { ...EMPTY_DRAFT, ...findDraftInEarlierPhoneCalls(KIV, userid), ...loadDraft(KIV, name) };
  return {
    load: loadPrescriptionDraft,
    /**
     * Deletes the draft. For staff, also saves the patient to whom the prescription belongs. Call this after the
     * platform has found the prescription.
     */
    complete(code: string): void {
      deleteDraft(KIV, name);
      if (KIV.isAdminLoggedIn() && !hasNoPatient)
        KIV.localStorage.set("prescriptionPatient", { code, userid: userid as Id });
    },
    save(change: Partial<PrescriptionDraft>): void {
      if (!hasNoPatient) saveDraft(KIV, name, { ...loadPrescriptionDraft(), ...change });
    },
  };
}
