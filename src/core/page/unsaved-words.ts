import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { ANSWER, isInOwnWords, unsavedDrafts, unsavedNotes } from "../memory/drafts.ts";
import { isAppLeaving, noteLeaving } from "../navigation/leave-page.ts";
import type { PageRoute } from "../navigation/page-route.ts";

/** Where staff go on with what they have not saved or sent: a doctor's note, or an answer to a patient. */
export function unsavedWords(KIV: Kiv): PageRoute | undefined {
  if (!KIV.isAdminLoggedIn()) return undefined;
  const notes = unsavedNotes(KIV).map((resid) => `agenda/${resid}/summary`);
  // The doctor sees the one that stands on the page, and may not think of another one.
  const route = notes.find((one) => one !== KIV.getCurrentRoute()) ?? notes[0];
  if (route) return { page: "agenda", route };
  const [answer] = unsavedDrafts(KIV)[0] ?? [];
  return answer ? { page: "talk_doctor", route: `talk_doctor/issue/${answer.split(ANSWER)[1]}` } : undefined;
}

/**
 * What staff have written about a patient, or anybody to a doctor or the clinic, ends with the window, so that the browser
 * asks before it closes, also when their session has ended. Wherever the app itself leads, it is found again. From a
 * payment page the provider takes the browser along.
 */
export function askBeforeClosing(KIV: Kiv): void {
  if (isMobileApp() || KIV.isKioskKiv()) return;
  const isWritten = () => unsavedDrafts(KIV, isInOwnWords).length > 0;
  const ask = (event: BeforeUnloadEvent) => {
    if (isAppLeaving() || KIV.getCurrentPage() === "payment" || !isWritten()) return;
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
    if (KIV.isAdminLoggedIn() || isWritten()) window.addEventListener("beforeunload", ask);
    else window.removeEventListener("beforeunload", ask);
  };
  KIV.vent.on("session:set", follow).on("session:reset", follow);
  // Heard once the form has kept what was typed.
  document.addEventListener("input", follow);
  follow();
}
