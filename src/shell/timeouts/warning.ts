import { formatCountdown } from "../../core/formats/date-helpers.ts";
import type { Kiv } from "../../core/kiv.ts";
import { shieldFromSecondTap } from "../../core/page/second-tap.ts";
import { t } from "../../phrases/translator.ts";
import { showModalInView } from "../../utilities/seen-part.ts";
import { countDown } from "./clock.ts";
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

function warningTexts(KIV: Kiv, type: WarningType): { lines: string[]; button: string } {
  const person = [KIV.isKioskKiv() ? whoIsHere(KIV) : ""].filter(Boolean);
  switch (type) {
    case "DIALOG_TYPE_IDLE":
      return { lines: [...person, t("Kiv Idle Timeout Remaining Time")], button: t("Kiv Keep Me Logged In") };
    case "DIALOG_TYPE_ABSOLUTE":
      return {
        lines: [...person, t("Kiv Absolute Timeout Description"), t("Kiv Absolute Timeout Remaining Time")],
        button: t("Kiv Got It"),
      };
    case "KIOSK_VISITOR":
      return KIV.isLoggedIn()
        ? { lines: [...person, t("Kiv Idle Timeout Remaining Time")], button: t("Kiv Keep Me Logged In: kiosk") }
        : { lines: [t("Kiosk Visitor Remaining Time")], button: t("Kiosk Visitor Stays") };
  }
}

function element<Name extends keyof HTMLElementTagNameMap>(name: Name, className: string, text = "") {
  return Object.assign(document.createElement(name), { className, textContent: text });
}

/** The dialog, which is to be put into the page, and how to take it away. */
function drawWarning(KIV: Kiv, { type, end, onConfirm, onLeave }: Warning) {
  const { lines, button: answer } = warningTexts(KIV, type);
  const dialog = element("dialog", "qv-dialog");
  // The components' open windows let nobody out but to what says this of itself.
  dialog.dataset.reactAriaTopLayer = "true";
  const content = element("div", "qv-dialog__content qv-stack");
  const left = element("strong", "qv-card__title");
  left.setAttribute("role", "timer");
  const footer = element("div", "qv-flexend-container");
  const addButton = (look: string, text: string, run: () => void) => {
    const button = element("button", `qv-button ${look}`, text);
    button.type = "button";
    button.addEventListener("click", () => {
      if (button.hasAttribute("aria-busy")) return;
      button.setAttribute("aria-busy", "true");
      run();
    });
    footer.append(button);
  };
  if (onLeave) addButton("", t("Kiosk Somebody Else"), onLeave);
  addButton("qv-button--primary", answer, onConfirm);
  content.append(...lines.map((line) => element("span", "", line)), left, footer);
  dialog.append(content);

  const stop = countDown(end, (seconds) => {
    left.textContent = formatCountdown(KIV, seconds);
  });
  // Read out once, as the warning comes up: what follows is silent.
  const label = [...lines, left.textContent].join(" ");
  dialog.setAttribute("aria-label", label);
  // Nobody should lose the warning by a stray Escape.
  const stay = () => void (dialog.isConnected && !dialog.open && showModalInView(dialog));
  dialog.addEventListener("cancel", (event) => event.preventDefault());
  dialog.addEventListener("close", stay);
  const close = () => {
    stop();
    dialog.removeEventListener("close", stay);
    dialog.close();
    dialog.remove();
  };
  return { dialog, label, close };
}

function coverPage(KIV: Kiv, dialog: HTMLDialogElement): void {
  dialog.classList.toggle("qv-dialog--alone", Boolean(KIV.isKioskKiv()));
  document.body.append(dialog);
  showModalInView(dialog);
  shieldFromSecondTap(dialog);
}

/** Covers the page until somebody answers, and answers how to take it away. */
export function showDialog(KIV: Kiv, warning: Warning): () => void {
  const { dialog, close } = drawWarning(KIV, warning);
  coverPage(KIV, dialog);
  return close;
}

const LOOK_AGAIN = 250;
const TEXT_FIELDS =
  "textarea, iframe, input:not([type=checkbox], [type=radio], [type=file], [type=submit], [type=button])";

const typedField = () => {
  const { activeElement } = document;
  return activeElement?.matches(TEXT_FIELDS) ? (activeElement as HTMLElement) : undefined;
};

/**
 * Whoever is typing keeps the focus: the letters would be lost otherwise, and a blank would answer. So the warning stands
 * beside the page until the field is left, and its answer leads back there.
 */
export function showWarning(KIV: Kiv, warning: Warning): () => void {
  const field = typedField();
  if (!field) return showDialog(KIV, warning);
  const { dialog, label, close } = drawWarning(KIV, warning);
  dialog.classList.add("qv-dialog--beside");
  // A press takes the focus as little.
  dialog.addEventListener("mousedown", (event) => event.preventDefault());
  const said = element("span", "qv-visually-hidden");
  said.setAttribute("role", "alert");
  dialog.append(said);
  // What stands outside an open window can be reached neither by keyboard nor by a screen reader.
  (field.closest("dialog[open], .ui-dialog__overlay") ?? document.body).append(dialog);
  showModalInView(dialog, () => {
    dialog.open = true;
    const [{ bottom, right }, place] = [field.getBoundingClientRect(), dialog.getBoundingClientRect()];
    dialog.classList.toggle("qv-dialog--above", bottom > place.top && right > place.left);
    said.textContent = label;
  });

  const timer = setInterval(() => {
    if (dialog.isConnected && (typedField() || dialog.contains(document.activeElement))) return;
    clearInterval(timer);
    said.remove();
    dialog.classList.remove("qv-dialog--beside", "qv-dialog--above");
    dialog.close();
    coverPage(KIV, dialog);
  }, LOOK_AGAIN);
  return () => {
    clearInterval(timer);
    close();
    if (document.activeElement === document.body) field.focus({ preventScroll: true });
  };
}
