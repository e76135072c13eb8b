/*
 * Builds the warning from plain DOM elements as a dialog with a countdown to `end`.
 * `drawPlainWarning` returns the dialog detached, so its caller has to attach and open it, as
 * `showPlainWarning` does. The buttons only run the callbacks of the warning, and the dialog stays
 * until somebody calls the returned `close`.
 */
import { formatCountdown } from "../../core/formats/date-helpers.ts";
import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { showModalInView } from "../../utilities/seen-part.ts";
import { countDown } from "./clock.ts";
import { type ShowWarning, type Warning, warningLabel, warningTexts } from "./warning-content.ts";

function element<Name extends keyof HTMLElementTagNameMap>(name: Name, className: string, text = "") {
  return Object.assign(document.createElement(name), { className, textContent: text });
}

/** The warning without any code to load, to be put into the page; answers how to take it away, too. */
export function drawPlainWarning(KIV: Kiv, warning: Warning): { dialog: HTMLDialogElement; close: () => void } {
  const { type, end, onConfirm, onLeave } = warning;
  const texts = warningTexts(KIV, type);
  const dialog = element("dialog", "qv-dialog");
  dialog.setAttribute("aria-label", warningLabel(KIV, warning));
  // Nobody should lose the warning by a stray Escape.
  dialog.addEventListener("cancel", (event) => event.preventDefault());

  const content = element("div", "qv-dialog__content qv-stack");
  const left = element("strong", "qv-card__title");
  // Screen readers do not announce each change of a timer by default.
  left.setAttribute("role", "timer");
  const footer = element("div", "qv-flexend-container");
  const addButton = (look: string, text: string, run: () => void) => {
    const button = element("button", `qv-button ${look}`, text);
    button.type = "button";
    button.addEventListener("click", () => {
      // Disabled before the callback runs, so that a second tap cannot run it twice. The other
      // button stays usable.
      button.disabled = true;
      run();
    });
    footer.append(button);
  };
  // Without `onLeave`, confirming is the only choice.
  if (onLeave) addButton("", t("Kiosk Somebody Else"), onLeave);
  addButton("qv-button--primary", texts.button, onConfirm);
  content.append(...texts.lines.map((line) => element("span", "", line)), left, footer);
  dialog.append(content);

  const stop = countDown(end, (seconds) => {
    left.textContent = formatCountdown(KIV, seconds);
  });
  const close = () => {
    // Removing the dialog would not stop the countdown by itself.
    stop();
    dialog.close();
    dialog.remove();
  };
  return { dialog, close };
}

export const showPlainWarning: ShowWarning = (KIV, warning) => {
  const { dialog, close } = drawPlainWarning(KIV, warning);
  // A dialog must be in the document before it can open as a modal.
  document.body.append(dialog);
  showModalInView(dialog);
  return close;
};
