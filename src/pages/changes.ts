import type { Kiv } from "../core/kiv.ts";
import { type ChangeKind, type KindTable, resumeChanges } from "../core/page/ledger.ts";
import { loadPagePhrases } from "../phrases/translator.ts";

async function loadNoteChanges() {
  const [code] = await Promise.all([import("./agenda/summary/note-changes.ts"), loadPagePhrases("agenda")]);
  return code;
}

async function loadFamilyChanges() {
  const [code] = await Promise.all([import("./profile/relatives/changes.ts"), loadPagePhrases("profile")]);
  return code;
}

async function loadPatientChanges() {
  const [code] = await Promise.all([import("./profile/admin/changes.ts"), loadPagePhrases("profile")]);
  return code;
}

async function loadSwap() {
  const [code] = await Promise.all([import("./notifications/swap.ts"), loadPagePhrases("notifications")]);
  return code;
}

async function loadTalkChanges() {
  const [code] = await Promise.all([import("./talk_doctor/changes.ts"), loadPagePhrases("talk_doctor")]);
  return code;
}

async function loadPersonChanges() {
  const [code] = await Promise.all([import("./profile/changes.ts"), loadPagePhrases("profile")]);
  return code;
}

async function loadCardChanges() {
  const [code] = await Promise.all([import("../records/payment-cards.ts"), loadPagePhrases("payment")]);
  return code;
}

/** Kinds that are exported under their names. */
const from = <Name extends string>(load: () => Promise<Record<Name, ChangeKind<never>>>, names: Name[]): KindTable =>
  Object.fromEntries(names.map((name) => [name, async () => (await load())[name]]));

/** Every kind of change by its name, for those that a reload has interrupted. */
export const kinds: KindTable = {
  cancel: async () => (await import("../records/visit-changes.ts")).cancellation,
  confirm: async () => (await import("../records/visit-changes.ts")).confirmation,
  replace: async () => (await import("../records/visit-changes.ts")).replacement,
  checkin: async () => (await import("../core/device/checkin-request.ts")).checkin,
  end: async () => (await import("../records/visit-changes.ts")).visitEnd,
  newDocument: async () => (await import("../kit/clinic/document-changes.ts")).newDocument,
  removedDocument: async () => (await import("../kit/clinic/document-changes.ts")).removedDocument,
  ...from(loadNoteChanges, ["newNote", "changedNote", "removedNote"]),
  ...from(loadFamilyChanges, ["newRelative", "removedRelative"]),
  newPatient: async () => (await loadPatientChanges()).newPatient,
  swap: async () => (await loadSwap()).swap,
  ...from(loadTalkChanges, ["newQuestion", "newMessage", "closedIssue"]),
  ...from(loadPersonChanges, [
    "ownData",
    "relativeData",
    "patientData",
    "newPassword",
    "duePassword",
    "acceptedInvitation",
    "acceptedPolicy",
  ]),
  newAccount: async () => {
    await loadPersonChanges();
    return (await import("./profile/registration/changes.ts")).newAccount;
  },
  removal: async () => {
    await loadPersonChanges();
    return (await import("./profile/advanced-options/removal.ts")).removalRequest;
  },
  ...from(loadCardChanges, ["newCard", "removedCard"]),
  ...from(
    () => import("./booking/policies/kinds.ts"),
    ["newInsuranceCard", "insuranceCardPhotos", "removedInsuranceCard"],
  ),
  ...from(() => import("./find_doctor/doctor/favourite-change.ts"), ["favourite"]),
  request: async () => (await import("../records/visit-changes.ts")).clinicRequest,
  supportMessage: async () => {
    const [code] = await Promise.all([import("./contactus/changes.ts"), loadPagePhrases("contactus")]);
    return code.supportMessage;
  },
  payment: async () => {
    const [code] = await Promise.all([import("./payment/changes.ts"), loadPagePhrases("payment")]);
    return code.sentPayment;
  },
  move: async () => (await import("../visit/move.ts")).move,
};

export const goOnWithChanges = (KIV: Kiv): Promise<void> => resumeChanges(KIV, kinds);
