import { isMobileApp } from "../../utilities/browser.ts";
import type { Id } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";

/**
 * What has become of a change. `notMade` is what the platform lacks although it was sent, `unknown` what nobody can tell
 * yet; both may still turn out to be made.
 */
export type ChangeState = "sent" | "unknown" | "made" | "notMade" | "refused";

/** A change whose outcome is open, as it outlives a reload. */
export interface Entry<Data extends object = object> {
  kind: string;
  /** Which visit, person or document: "visit:7001". */
  matter: string;
  /** What the person knows it by. */
  about: string;
  /** For staff, who go on to another patient while the message still stands there. */
  whom?: string | undefined;
  ownerid: Id | undefined;
  /** Small and plain: what it takes to see whether the change was made, and to speak of it. */
  data: Data;
  state: ChangeState;
  at: number;
}

declare module "../kiv.ts" {
  interface AppEvents {
    /** The outcome of a change has become open, or known. */
    "change:state": [matter: string];
  }
}

/** By their matter, those of whoever is here. The ledger writes them; pages that show such a matter read them. */
export const openChanges = new Map<string, Entry>();

export const isOwn = (KIV: Kiv, { ownerid }: Entry): boolean => String(KIV.getLoggedUserId()) === String(ownerid);

/** Milliseconds. Of some nobody can ever tell, and a phone would ask for them at each start. */
const LASTS = 96 * 3_600_000;

/** To be called when somebody else has come, or the ledger has written. */
export function readOpenChanges(KIV: Kiv): void {
  const ofPhone = isMobileApp() ? KIV.permanentLocalStorage.get("changes") : undefined;
  openChanges.clear();
  for (const entry of [...(ofPhone ?? []), ...(KIV.localStorage.get("changes") ?? [])])
    if (isOwn(KIV, entry) && Date.now() - entry.at < LASTS) openChanges.set(entry.matter, entry);
}
