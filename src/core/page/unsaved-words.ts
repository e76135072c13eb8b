import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { hasWords } from "../memory/drafts.ts";
import { isAppLeaving, noteLeaving } from "../navigation/leave-page.ts";

/**
 * What staff have written about a patient, or anybody to a doctor or the clinic, ends with the window, so that the browser
 * asks before it closes, whoever is signed in by then. Wherever the app itself leads, it is found again. From a payment
 * page the provider takes the browser along.
 */
export function askBeforeClosing(KIV: Kiv): void {
  if (isMobileApp() || KIV.isKioskKiv()) return;
  const ask = (event: BeforeUnloadEvent) => {
    if (isAppLeaving() || KIV.getCurrentPage() === "payment" || !hasWords(KIV)) return;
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
    if (KIV.isAdminLoggedIn() || hasWords(KIV)) window.addEventListener("beforeunload", ask);
    else window.removeEventListener("beforeunload", ask);
  };
  KIV.vent.on("session:set", follow).on("session:reset", follow);
  // Heard once the form has kept what was typed.
  document.addEventListener("input", follow);
  follow();
}
