import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { isAppLeaving, markAppAsLeaving } from "../navigation/leave-page.ts";
import { hasUnsavedTexts } from "../storage/drafts.ts";

/**
 * Makes the browser ask before the window is closed, if there are texts that are only stored for this window: notes of
 * staff about a patient, or messages to a doctor or the clinic. The app's own page changes keep these texts. The
 * payment provider's page may open without a question.
 */
export function startUnloadConfirmation(KIV: Kiv): void {
  if (isMobileApp() || KIV.isKioskKiv()) return;
  const preventClosing = (event: BeforeUnloadEvent) => {
    if (isAppLeaving() || KIV.getCurrentPage() === "payment" || !hasUnsavedTexts(KIV)) return;
    event.preventDefault();
    // Chrome before version 119 ignores `preventDefault` and needs this value.
    event.returnValue = true;
  };
  // Allows links to other programs, such as an email, because browsers treat them as leaving the page.
  const allowExternalProgram = ({ target }: Event) => {
    const link = target instanceof Element && target.closest<HTMLAnchorElement>("a[href]");
    if (link && !link.protocol.startsWith("http")) markAppAsLeaving();
  };
  document.addEventListener("click", allowExternalProgram, true);
  // Only listens when necessary. Otherwise some browsers would reload the page when the user goes back to it.
  const updateListener = () => {
    if (KIV.isAdminLoggedIn() || hasUnsavedTexts(KIV)) window.addEventListener("beforeunload", preventClosing);
    else window.removeEventListener("beforeunload", preventClosing);
  };
  KIV.vent.on("session:set", updateListener).on("session:reset", updateListener);
  // Updates the listener after each input. The form has then already saved its draft.
  document.addEventListener("input", updateListener);
  updateListener();
}
