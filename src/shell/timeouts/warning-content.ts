import { formatCountdown } from "../../core/formats/date-helpers.ts";
import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";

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

/** Read out once, as the warning comes up: what follows is silent. */
export const warningLabel = (KIV: Kiv, { type, end }: Warning): string =>
  [...warningTexts(type).lines, formatCountdown(KIV, Math.max(0, Math.round((end - Date.now()) / 1000)))].join(" ");

export const warningTexts = (type: WarningType): { lines: string[]; button: string } =>
  type === "DIALOG_TYPE_IDLE"
    ? { lines: [t("Kiv Idle Timeout Remaining Time")], button: t("Kiv Keep Me Logged In") }
    : {
        lines: [t("Kiv Absolute Timeout Description"), t("Kiv Absolute Timeout Remaining Time")],
        button: t("Kiv Got It"),
      };
