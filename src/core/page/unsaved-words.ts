import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { isAppLeaving, noteLeaving } from "../navigation/leave-page.ts";
import { TALK_MESSAGE, unsavedNotes } from "../session/drafts.ts";

/** A doctor's notes, and answers to patients. */
const hasUnsavedWords = (KIV: Kiv): boolean =>
  unsavedNotes(KIV).length > 0 ||
  Object.keys(KIV.localStorage.memory.get("drafts") ?? {}).some((name) => name.includes(TALK_MESSAGE));

/**
 * What staff have written about a patient, or to one, ends with the window, so that the browser asks before it closes.
 * Wherever the app itself leads, it is found again. From a payment page the provider takes the browser along.
 */
export function askBeforeClosing(KIV: Kiv): void {
  if (isMobileApp()) return;
  const ask = (event: BeforeUnloadEvent) => {
    if (isAppLeaving() || KIV.getCurrentPage() === "payment" || !hasUnsavedWords(KIV)) return;
    event.preventDefault();
    // Chrome before 119 asks for this only.
    event.returnValue = true;
  };
  // The browser takes the way to another program, as for an email, for a way out.
  const noteProgram = ({ target }: Event) => {
    const link = target instanceof Element && target.closest<HTMLAnchorElement>("a[href]");
    if (link && !link.protocol.startsWith("http")) noteLeaving();
  };
  document.addEventListener("click", noteProgram, true);
  // Some browsers draw a page anew on the way back to it only because it listens to this.
  const follow = () => {
    if (KIV.isAdminLoggedIn()) window.addEventListener("beforeunload", ask);
    else window.removeEventListener("beforeunload", ask);
  };
  KIV.vent.on("session:set", follow).on("session:reset", follow);
  follow();
}
