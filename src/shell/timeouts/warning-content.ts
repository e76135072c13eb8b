import { formatCountdown } from "../../core/formats/date-helpers.ts";
import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { whoIsHere } from "./who-is-here.ts";

export type WarningType = "DIALOG_TYPE_IDLE" | "DIALOG_TYPE_ABSOLUTE" | "KIOSK_VISITOR";

export interface Warning {
  type: WarningType;
  /** When the session ends, in milliseconds since 1970. */
  end: number;
  /** The dialog stays, with its button at work, until it is closed from outside. */
  onConfirm: () => void;
  /** For the next person at a kiosk, who must not go on in the name of the one before. */
  onLeave?: (() => void) | undefined;
}

/** Puts a warning on the screen and answers how to take it away. */
export type ShowWarning = (KIV: Kiv, warning: Warning) => () => void;

/** Read out once, as the warning comes up: what follows is silent. */
export const warningLabel = (KIV: Kiv, { type, end }: Warning): string =>
  [...warningTexts(KIV, type).lines, formatCountdown(KIV, Math.max(0, Math.round((end - Date.now()) / 1000)))].join(
    " ",
  );

export function warningTexts(KIV: Kiv, type: WarningType): { lines: string[]; button: string } {
  const person = [KIV.isKioskKiv() ? whoIsHere(KIV) : ""].filter(Boolean);
  switch (type) {
    case "DIALOG_TYPE_IDLE":
      return { lines: [...person, t("Kiv Idle Timeout Remaining Time")], button: t("Kiv Keep Me Logged In") };
    case "DIALOG_TYPE_ABSOLUTE":
      return {
        lines: [...person, t("Kiv Absolute Timeout Description"), t("Kiv Absolute Timeout Remaining Time")],
        button: t("Kiv Got It"),
      };
    case "KIOSK_VISITOR": {
      const lines = KIV.isLoggedIn()
        ? [...person, t("Kiv Idle Timeout Remaining Time")]
        : [t("Kiosk Visitor Remaining Time")];
      return { lines, button: t("Kiosk Visitor Stays") };
    }
  }
}
