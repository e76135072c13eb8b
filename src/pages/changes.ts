import type { Kiv } from "../core/kiv.ts";
import { type KindTable, resumeChanges } from "../core/page/ledger.ts";

/** Every kind of change by its name, for those that a reload has interrupted. */
const kinds: KindTable = {
  cancel: async () => (await import("../records/visit-changes.ts")).cancellation,
  confirm: async () => (await import("../records/visit-changes.ts")).confirmation,
  replace: async () => (await import("../records/visit-changes.ts")).replacement,
  end: async () => (await import("../records/visit-changes.ts")).visitEnd,
  move: async () => (await import("../visit/move.ts")).move,
};

export const goOnWithChanges = (KIV: Kiv): Promise<void> => resumeChanges(KIV, kinds);
