import { showPlainWarning } from "./plain-warning.ts";
import type { ShowWarning } from "./warning-content.ts";

const PATIENCE = 2000;

/** The dialog's code, which a page without components has not loaded yet. */
export const loadWarning = (): Promise<ShowWarning> => import("./timeout-dialog.tsx").then((code) => code.showWarning);

export const showWarning: ShowWarning = (KIV, warning) => {
  let close: (() => void) | undefined;
  let isClosed = false;
  const show = (how: ShowWarning) => {
    if (!isClosed) close ??= how(KIV, warning);
  };
  // The browser draws its own modal dialogs above everything else, so only another one of them is seen over them.
  const isCovered = document.querySelector("dialog[open]") !== null;
  const late = setTimeout(() => show(showPlainWarning), isCovered ? 0 : PATIENCE);
  if (!isCovered) {
    loadWarning().then(show, () => show(showPlainWarning));
  }
  return () => {
    isClosed = true;
    clearTimeout(late);
    close?.();
  };
};
