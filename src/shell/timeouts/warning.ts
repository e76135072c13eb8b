import { formatCountdown } from "../../core/formats/date-helpers.ts";
import type { Kiv } from "../../core/kiv.ts";
import { blockDoubleTap } from "../../core/page/double-tap-blocker.ts";
import { t } from "../../translations/translator.ts";
import { showModalInVisibleArea } from "../../utilities/visible-area.ts";
import { getKioskUserText } from "./kiosk-user-text.ts";
import { startCountdown } from "./timers.ts";

export type WarningReason = "DIALOG_TYPE_IDLE" | "DIALOG_TYPE_ABSOLUTE" | "KIOSK_VISITOR";

export interface Warning {
  reason: WarningReason;
  /** Timestamp in ms when the session ends. */
  end: number;
  /** Called when the user confirms. The dialog stays open until the caller closes it. */
  onConfirm: () => void;
  /** Only at a kiosk: lets the next person end the previous user's session. */
  onLeave?: (() => void) | undefined;
}

function getWarningTexts(KIV: Kiv, reason: WarningReason): { lines: string[]; button: string } {
  const userLines = [KIV.isKioskKiv() ? getKioskUserText(KIV) : ""].filter(Boolean);
  switch (reason) {
    case "DIALOG_TYPE_IDLE":
      return { lines: [...userLines, t("Kiv Idle Timeout Remaining Time")], button: t("Kiv Keep Me Logged In") };
    case "DIALOG_TYPE_ABSOLUTE":
      return {
        lines: [...userLines, t("Kiv Absolute Timeout Description"), t("Kiv Absolute Timeout Remaining Time")],
        button: t("Kiv Got It"),
      };
    case "KIOSK_VISITOR":
      return KIV.isLoggedIn()
        ? { lines: [...userLines, t("Kiv Idle Timeout Remaining Time")], button: t("Kiv Keep Me Logged In: kiosk") }
        : { lines: [t("Kiosk Visitor Remaining Time")], button: t("Kiosk Visitor Stays") };
  }
}

function createTextElement<Name extends keyof HTMLElementTagNameMap>(name: Name, className: string, text = "") {
  return Object.assign(document.createElement(name), { className, textContent: text });
}

/** Creates the dialog, its text for screen readers, and a function that closes it. */
function createWarningDialog(KIV: Kiv, { reason, end, onConfirm, onLeave }: Warning) {
  const { lines, button: confirmLabel } = getWarningTexts(KIV, reason);
  const dialog = createTextElement("dialog", "qv-dialog");
  // Keeps this dialog usable while a dialog of the kit is open, which blocks other elements.
  dialog.dataset.reactAriaTopLayer = "true";
  const content = createTextElement("div", "qv-dialog__content qv-stack");
  const countdownElement = createTextElement("strong", "qv-card__title");
  countdownElement.setAttribute("role", "timer");
  const footer = createTextElement("div", "qv-flexend-container");
  const addButton = (look: string, text: string, run: () => void) => {
    const button = createTextElement("button", `qv-button ${look}`, text);
    button.type = "button";
    button.addEventListener("click", () => {
      if (button.hasAttribute("aria-busy")) return;
      button.setAttribute("aria-busy", "true");
      run();
    });
    footer.append(button);
  };
  if (onLeave) addButton("", t("Kiosk Somebody Else"), onLeave);
  addButton("qv-button--primary", confirmLabel, onConfirm);
  content.append(...lines.map((line) => createTextElement("span", "", line)), countdownElement, footer);
  dialog.append(content);

  const stopCountdown = startCountdown(end, (seconds) => {
    countdownElement.textContent = formatCountdown(KIV, seconds);
  });
  // Screen readers read this text once when the dialog opens, and not every second.
  const label = [...lines, countdownElement.textContent].join(" ");
  dialog.setAttribute("aria-label", label);
  // Opens the dialog again if Escape has closed it.
  const reopenDialog = () => void (dialog.isConnected && !dialog.open && showModalInVisibleArea(dialog));
  dialog.addEventListener("cancel", (event) => event.preventDefault());
  dialog.addEventListener("close", reopenDialog);
  const close = () => {
    stopCountdown();
    dialog.removeEventListener("close", reopenDialog);
    dialog.close();
    dialog.remove();
  };
  return { dialog, label, close };
}

function openModalDialog(KIV: Kiv, dialog: HTMLDialogElement): void {
  dialog.classList.toggle("qv-dialog--alone", Boolean(KIV.isKioskKiv()));
  document.body.append(dialog);
  showModalInVisibleArea(dialog);
  blockDoubleTap(dialog);
}

/** Shows the warning as a modal dialog. Returns a function that closes it. */
export function showModalWarning(KIV: Kiv, warning: Warning): () => void {
  const { dialog, close } = createWarningDialog(KIV, warning);
  openModalDialog(KIV, dialog);
  return close;
}

const FIELD_FOCUS_CHECK_INTERVAL_MS = 250;
const TEXT_FIELD_SELECTOR =
  "textarea, iframe, input:not([type=checkbox], [type=radio], [type=file], [type=submit], [type=button])";

const findFocusedTextField = () => {
  const { activeElement } = document;
  return activeElement?.matches(TEXT_FIELD_SELECTOR) ? (activeElement as HTMLElement) : undefined;
};

/**
 * Shows the warning. While the user is typing, it stays next to the field without taking the focus, because typed text
 * would be lost and a space would press a button. Returns a function that closes it.
 */
export function showWarning(KIV: Kiv, warning: Warning): () => void {
  const field = findFocusedTextField();
  if (!field) return showModalWarning(KIV, warning);
  const { dialog, label, close } = createWarningDialog(KIV, warning);
  dialog.classList.add("qv-dialog--beside");
  // Keeps the focus in the field when the dialog is clicked.
  dialog.addEventListener("mousedown", (event) => event.preventDefault());
  const announcement = createTextElement("span", "qv-visually-hidden");
  announcement.setAttribute("role", "alert");
  dialog.append(announcement);
  // Adds the warning to an open dialog, because keyboards and screen readers ignore other elements.
  (field.closest("dialog[open], .ui-dialog__overlay") ?? document.body).append(dialog);
  showModalInVisibleArea(dialog, () => {
    dialog.open = true;
    const [{ bottom, right }, dialogRectangle] = [field.getBoundingClientRect(), dialog.getBoundingClientRect()];
    dialog.classList.toggle("qv-dialog--above", bottom > dialogRectangle.top && right > dialogRectangle.left);
    announcement.textContent = label;
  });

  const timer = setInterval(() => {
    if (dialog.isConnected && (findFocusedTextField() || dialog.contains(document.activeElement))) return;
    clearInterval(timer);
    announcement.remove();
    dialog.classList.remove("qv-dialog--beside", "qv-dialog--above");
    dialog.close();
    openModalDialog(KIV, dialog);
  }, FIELD_FOCUS_CHECK_INTERVAL_MS);
  return () => {
    clearInterval(timer);
    close();
    if (document.activeElement === document.body) field.focus({ preventScroll: true });
  };
}
