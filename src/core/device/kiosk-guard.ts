import type { Kiv } from "../kiv.ts";
import { reloadPage } from "../navigation/leave-page.ts";

/** How long it waits for somebody who has typed something and may have walked away, in milliseconds. */
const PATIENCE = 5 * 60_000;

/** No session ends for a visitor who has not signed in, and the next person would read what was typed. */
function forgetWhoWalksAway(KIV: Kiv): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  const leave = () => {
    end();
    if (KIV.isLoggedIn()) return;
    KIV.resetSession();
    KIV.changePage("search", null, { force: true });
  };
  const watch = ({ type }: Event) => {
    if (KIV.isLoggedIn() || (type !== "input" && !timer)) return;
    clearTimeout(timer);
    timer = setTimeout(leave, PATIENCE);
  };
  for (const type of ["input", "keydown", "pointerdown", "scroll"]) window.addEventListener(type, watch, true);
  KIV.vent.on("session:reset", end);
}

/**
 * One person after another uses a kiosk, all in one window. The browser's buttons lead to no page of the person before,
 * and its forms suggest nothing that was typed.
 */
export function guardKiosk(KIV: Kiv): void {
  forgetWhoWalksAway(KIV);
  // Browsers keep a page that the app has left for another language as it stood.
  window.addEventListener("pageshow", ({ persisted }) => persisted && reloadPage());
  document.addEventListener("focusin", ({ target }) => {
    const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
    if (isField && target.autocomplete !== "new-password") target.autocomplete = "off";
  });
}
