import { escapeMarkup } from "../../utilities/text.ts";
import type { Kiv } from "../kiv.ts";
import type { AlertOptions } from "./commands.ts";
import { watchPage } from "./left-page.ts";

/**
 * What becomes of a change. Taken before the change is sent, and given to its request as `outcome`, so that the request
 * layer speaks through it too.
 */
export interface Outcome {
  /** The person has stayed: only then may the answer lead on, choose something on the page or open a session. */
  isHere(): boolean;
  /** Nobody else has signed in. Also true for whoever has signed out since. */
  isOurs(): boolean;
  /**
   * Says what has become of it; by its name to a person who has gone on, and never to somebody else. `name` is for a
   * change that has made another one of it.
   */
  tell(alert: AlertOptions, name?: string): void;
}

interface Subject {
  /** What the person knows the change by, as text: "Follow-up visit, Mon 9 February, 09:00", "Jacopo Neri". */
  about: string;
  /** Which visit, person or document, if its name may change: of each only the latest message stands. */
  matter?: string;
  /** For a page that shows one record after another in place: whether it still shows this one. */
  isShown?(): boolean;
}

export function awaitOutcome(KIV: Kiv, { about, matter = about, isShown = () => true }: Subject): Outcome {
  const sender = KIV.getLoggedUserId() || undefined;
  const isLeft = watchPage();
  // What was said of an earlier try is over.
  if (matter) KIV.trigger("change:begins", matter);
  const isSender = () => (KIV.getLoggedUserId() || undefined) === sender;
  const isHere = () => isSender() && !isLeft() && isShown();
  // At a kiosk the next person stands there as soon as somebody has signed out.
  const isOurs = () => isSender() || (!KIV.isLoggedIn() && !KIV.isKioskKiv());
  return {
    isHere,
    isOurs,
    tell(alert, name = about) {
      if (!isOurs()) return;
      // Whoever has signed out knows what it was; others who see the screen need not.
      const isNamed = name && alert.msg && isSender();
      const msg = isNamed ? `${escapeMarkup(name)}: ${alert.msg}` : alert.msg;
      KIV.execute("KIV:alert", { matter, ...alert, ...(!isHere() && { msg, isOfLeftPage: true }) });
    },
  };
}

/** What several pages draw from, with the names by which answers about it are kept. */
const sharedData = {
  appointments: ["search_reservations", "reservations"],
  family: [],
  patients: [],
  documents: [],
  messages: [],
};

export type SharedData = keyof typeof sharedData;

declare module "../kiv.ts" {
  interface AppEvents {
    /** Something was changed, or may have been: a page that shows it fetches it again, without a word. */
    "data:changed": [data: SharedData];
    /** What was said of this matter is over. */
    "change:begins": [matter: string];
  }
}

/** For a page that must show what is true now. */
export function dropAnswers(KIV: Kiv, data: SharedData): void {
  for (const name of sharedData[data]) KIV.clearResponseCacheItemsByJsonFn(name);
}

/** To be called once a change was made, or may have been, wherever the person is by then. */
export function announceChange(KIV: Kiv, data: SharedData): void {
  dropAnswers(KIV, data);
  KIV.trigger("data:changed", data);
}
