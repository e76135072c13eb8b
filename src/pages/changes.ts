import type { Kiv } from "../core/kiv.ts";
import { type KindTable, resumeChanges } from "../core/page/ledger.ts";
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

/** Every kind of change by its name, for those that a reload has interrupted. */
const kinds: KindTable = {
  cancel: async () => (await import("../records/visit-changes.ts")).cancellation,
  confirm: async () => (await import("../records/visit-changes.ts")).confirmation,
  replace: async () => (await import("../records/visit-changes.ts")).replacement,
  checkin: async () => (await import("../core/device/checkin-request.ts")).checkin,
  end: async () => (await import("../records/visit-changes.ts")).visitEnd,
  newDocument: async () => (await import("../kit/clinic/document-changes.ts")).newDocument,
  removedDocument: async () => (await import("../kit/clinic/document-changes.ts")).removedDocument,
  newNote: async () => (await loadNoteChanges()).newNote,
  changedNote: async () => (await loadNoteChanges()).changedNote,
  removedNote: async () => (await loadNoteChanges()).removedNote,
  newRelative: async () => (await loadFamilyChanges()).newRelative,
  removedRelative: async () => (await loadFamilyChanges()).removedRelative,
  newPatient: async () => (await loadPatientChanges()).newPatient,
  swap: async () => (await loadSwap()).swap,
  newQuestion: async () => (await loadTalkChanges()).newQuestion,
  newMessage: async () => (await loadTalkChanges()).newMessage,
  closedIssue: async () => (await loadTalkChanges()).closedIssue,
  move: async () => (await import("../visit/move.ts")).move,
};

export const goOnWithChanges = (KIV: Kiv): Promise<void> => resumeChanges(KIV, kinds);
