import { isAppleDevice } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { getPageGlobals } from "../start/globals.ts";
import { startAutoRefresh } from "./auto-refresh.ts";
import { startFocusRestorer } from "./focus-restorer.ts";
import { keepFocusedFieldVisible } from "./focused-field-scroll.ts";
import { observeHeaderHeight } from "./header-height.ts";
import { ignoreDoubleTapsOnToggles } from "./ignore-double-taps.ts";
import { startUnloadConfirmation } from "./unload-confirmation.ts";

function addKeyboardListeners(): void {
  // Listens on the document, so that a field's own list handles Enter first.
  document.addEventListener("keydown", (event) => {
    const { target } = event;
    const isField = target instanceof HTMLInputElement && !["submit", "button", "reset", "file"].includes(target.type);
    // Stops Enter from sending the long profile form before it is complete.
    if (event.key === "Enter" && getPageGlobals().page === "profile" && isField) event.preventDefault();
  });
  if (!getPageGlobals().fromMobileApp || !isAppleDevice()) return;
  // Marks the page while a field has the focus, because fixed bars would jump over the keyboard on these devices.
  document.addEventListener("focusin", ({ target }) => {
    if (target instanceof HTMLInputElement) document.body.classList.add("fixfixed");
  });
  document.addEventListener("focusout", () => document.body.classList.remove("fixfixed"));
}

/**
 * Starts the listeners that work on all pages: scrolling, taps, focus, keyboard, refresh and the question before
 * closing. Call this after the app has started.
 */
export function startGlobalListeners(KIV: Kiv): void {
  observeHeaderHeight();
  keepFocusedFieldVisible();
  ignoreDoubleTapsOnToggles();
  startFocusRestorer(KIV);
  addKeyboardListeners();
  startAutoRefresh(KIV);
  startUnloadConfirmation(KIV);
}
