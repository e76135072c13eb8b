import type { Kiv } from "../core/kiv.ts";
import { type ChangeKind, type KindTable, resumeChanges } from "../core/page/ledger.ts";
import { loadPagePhrases } from "../phrases/translator.ts";

/** Kinds that are exported under their names, with the texts of the page that they belong to. */
const from = <Name extends string>(
  load: () => Promise<Record<Name, ChangeKind<never>>>,
  names: Name[],
  page?: string,
): KindTable =>
  Object.fromEntries(
    names.map((name) => [
      name,
      async () => {
        const [code] = await Promise.all([load(), page && loadPagePhrases(page)]);
        return code[name];
      },
    ]),
  );

/** Every kind of change by its name, for those that a reload has interrupted. */
export const kinds: KindTable = {
  ...from(
    () => import("../records/visit-changes.ts"),
    ["cancellation", "confirmation", "replacement", "refusal", "visitEnd", "clinicRequest"],
  ),
  ...from(() => import("../visit/move.ts"), ["move"]),
  ...from(() => import("./booking/index.ts"), ["sentBooking"]),
  ...from(() => import("../core/device/checkin-request.ts"), ["checkin"]),
  ...from(() => import("../kit/clinic/document-changes.ts"), ["newDocument", "removedDocument"]),
  ...from(() => import("./agenda/summary/note-changes.ts"), ["newNote", "changedNote", "removedNote"], "agenda"),
  ...from(() => import("./profile/relatives/changes.ts"), ["newRelative", "removedRelative"], "profile"),
  ...from(() => import("./profile/admin/changes.ts"), ["newPatient"], "profile"),
  ...from(() => import("./profile/registration/changes.ts"), ["newAccount", "oneTimeUser"], "profile"),
  ...from(
    () => import("./profile/changes.ts"),
    ["ownData", "relativeData", "patientData", "newPassword", "duePassword", "acceptedInvitation", "acceptedPolicy"],
    "profile",
  ),
  ...from(() => import("./profile/advanced-options/removal.ts"), ["removalRequest"], "profile"),
  ...from(() => import("./notifications/swap.ts"), ["swap"], "notifications"),
  ...from(() => import("./talk_doctor/changes.ts"), ["newQuestion", "newMessage", "closedIssue"], "talk_doctor"),
  ...from(() => import("./contactus/changes.ts"), ["supportMessage"], "contactus"),
  ...from(() => import("../records/payment-cards.ts"), ["newCard", "removedCard"], "payment"),
  ...from(() => import("./payment/changes.ts"), ["sentPayment"], "payment"),
  ...from(
    () => import("./booking/policies/kinds.ts"),
    ["newInsuranceCard", "insuranceCardPhotos", "removedInsuranceCard"],
  ),
  ...from(() => import("./find_doctor/doctor/favourite-change.ts"), ["favourite"]),
};

export const goOnWithChanges = (KIV: Kiv): Promise<void> => resumeChanges(KIV, kinds);
