import { reloadPage } from "../navigation/leave-page.ts";

/**
 * One person after another uses a kiosk, all in one window. The browser's buttons lead to no page of the person before,
 * and its forms suggest nothing that was typed. Only where nobody is signed in does it start afresh after a while without a
 * touch (`shell/timeouts/kiosk-visitor.ts`): somebody may be typing into a payment provider's frame, which the app cannot see.
 */
export function guardKiosk(): void {
  // Browsers keep a page that the app has left for another language as it stood.
  window.addEventListener("pageshow", ({ persisted }) => persisted && reloadPage());
  document.addEventListener("focusin", ({ target }) => {
    const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
    if (isField && target.autocomplete !== "new-password") target.autocomplete = "off";
  });
}
