import { isAppleDevice } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { pageGlobals } from "../start/globals.ts";
import { keepFieldInView } from "./field-in-view.ts";
import { keepFirstTap } from "./first-tap.ts";
import { keepFocus } from "./focus-keeper.ts";
import { watchHeaderHeight } from "./focus-room.ts";
import { watchReturns } from "./returns.ts";
import { askBeforeClosing } from "./unsaved-words.ts";

function watchKeyboard(): void {
  // Heard last, so that Enter still chooses from a field's own list.
  document.addEventListener("keydown", (event) => {
    const { target } = event;
    const isField = target instanceof HTMLInputElement && !["submit", "button", "reset", "file"].includes(target.type);
    // The profile form is long: a stray Enter must not send it half filled.
    if (event.key === "Enter" && pageGlobals().page === "profile" && isField) event.preventDefault();
  });
  if (!pageGlobals().fromMobileApp || !isAppleDevice()) return;
  // Fixed bars jump over the keyboard on these devices while a field has the focus.
  document.addEventListener("focusin", ({ target }) => {
    if (target instanceof HTMLInputElement) document.body.classList.add("fixfixed");
  });
  document.addEventListener("focusout", () => document.body.classList.remove("fixfixed"));
}

/** Keeps what somebody uses before their eyes and under their keys. It comes after the first page. */
export function watchUse(KIV: Kiv): void {
  watchHeaderHeight();
  keepFieldInView();
  keepFirstTap();
  keepFocus(KIV);
  watchKeyboard();
  watchReturns(KIV);
  askBeforeClosing(KIV);
}
