import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { showPlainWarning } from "./plain-warning.ts";

export type WarningType = "DIALOG_TYPE_IDLE" | "DIALOG_TYPE_ABSOLUTE";

export interface Warning {
  type: WarningType;
  /** When the session ends, in milliseconds since 1970. */
  end: number;
  /** The dialog stays, with its button at work, until it is closed from outside. */
  onConfirm: () => void;
}

/** Puts a warning on the screen and answers how to take it away. */
export type ShowWarning = (KIV: Kiv, warning: Warning) => () => void;

export const warningTexts = (type: WarningType): { lines: string[]; button: string } =>
  type === "DIALOG_TYPE_IDLE"
    ? { lines: [t("Kiv Idle Timeout Remaining Time")], button: t("Kiv Keep Me Logged In") }
    : {
        lines: [t("Kiv Absolute Timeout Description"), t("Kiv Absolute Timeout Remaining Time")],
        button: t("Kiv Got It"),
      };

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
