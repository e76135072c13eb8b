import type { Kiv } from "../core/kiv.ts";
import { type ChangeKind, type KindTable, resumeChanges } from "../core/page/ledger.ts";
import { loadPagePhrases } from "../phrases/translator.ts";

/** A page's own code, with the texts that the page has loaded otherwise. */
const withPhrases =
  <Code>(page: string, load: () => Promise<Code>) =>
  async (): Promise<Code> => {
    const [code] = await Promise.all([load(), loadPagePhrases(page)]);
    return code;
  };

/** Kinds that are exported under their names. */
const from = <Name extends string>(load: () => Promise<Record<Name, ChangeKind<never>>>, names: Name[]): KindTable =>
  Object.fromEntries(names.map((name) => [name, async () => (await load())[name]]));

const loadRemoval = withPhrases("profile", () => import("./profile/advanced-options/removal.ts"));
const loadPayment = withPhrases("payment", () => import("./payment/changes.ts"));

/** Every kind of change by its name, for those that a reload has interrupted. */
export const kinds: KindTable = {
  cancel: async () => (await import("../records/visit-changes.ts")).cancellation,
  confirm: async () => (await import("../records/visit-changes.ts")).confirmation,
  replace: async () => (await import("../records/visit-changes.ts")).replacement,
  checkin: async () => (await import("../core/device/checkin-request.ts")).checkin,
  end: async () => (await import("../records/visit-changes.ts")).visitEnd,
  ...from(() => import("../kit/clinic/document-changes.ts"), ["newDocument", "removedDocument"]),
  ...from(
    withPhrases("agenda", () => import("./agenda/summary/note-changes.ts")),
    ["newNote", "changedNote", "removedNote"],
  ),
  ...from(
    withPhrases("profile", () => import("./profile/relatives/changes.ts")),
    ["newRelative", "removedRelative"],
  ),
  ...from(
    withPhrases("profile", () => import("./profile/admin/changes.ts")),
    ["newPatient"],
  ),
  ...from(
    withPhrases("notifications", () => import("./notifications/swap.ts")),
    ["swap"],
  ),
  ...from(
    withPhrases("talk_doctor", () => import("./talk_doctor/changes.ts")),
    ["newQuestion", "newMessage", "closedIssue"],
  ),
  ...from(
    withPhrases("profile", () => import("./profile/changes.ts")),
    ["ownData", "relativeData", "patientData", "newPassword", "duePassword", "acceptedInvitation", "acceptedPolicy"],
  ),
  ...from(
    withPhrases("profile", () => import("./profile/registration/changes.ts")),
    ["newAccount"],
  ),
  removal: async () => (await loadRemoval()).removalRequest,
  ...from(
    withPhrases("payment", () => import("../records/payment-cards.ts")),
    ["newCard", "removedCard"],
  ),
  ...from(
    () => import("./booking/policies/kinds.ts"),
    ["newInsuranceCard", "insuranceCardPhotos", "removedInsuranceCard"],
  ),
  ...from(() => import("./find_doctor/doctor/favourite-change.ts"), ["favourite"]),
  request: async () => (await import("../records/visit-changes.ts")).clinicRequest,
  ...from(
    withPhrases("contactus", () => import("./contactus/changes.ts")),
    ["supportMessage"],
  ),
  payment: async () => (await loadPayment()).sentPayment,
  book: async () => (await import("./booking/finding.ts")).sentBooking,
  move: async () => (await import("../visit/move.ts")).move,
};

export const goOnWithChanges = (KIV: Kiv): Promise<void> => resumeChanges(KIV, kinds);
