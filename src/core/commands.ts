import type { Template, ViewEvents } from "../screen/index.ts";
import type { Kiv } from "./kiv.ts";

export interface AlertOptions {
  type?: "success" | "info" | "warning" | "danger";
  /** Markup; text from outside must be escaped before it comes here. */
  msg?: string;
  showChangeSearch?: boolean;
  showReloadPage?: boolean;
  showVcodeLink?: boolean;
  /** Keeps a success alert until the person closes it. */
  ignoreTimeout?: boolean;
  hideCloseAlertButton?: boolean;
}

export interface DialogOptions {
  /** The common dialog unless another is given. */
  template?: string | Template;
  events?: ViewEvents;
  /** Markup. */
  values?: { header?: string; body?: string; footer?: string };
  /** 1 gives the look of a warning. */
  type?: number;
}

export declare function registerCommands(KIV: Kiv): void;
