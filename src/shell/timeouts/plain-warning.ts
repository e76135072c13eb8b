import { formatCountdown } from "../../core/formats/date-helpers.ts";
import { showModalInView } from "../../utilities/seen-part.ts";
import { countDown } from "./clock.ts";
import { type ShowWarning, warningLabel, warningTexts } from "./warning-content.ts";

function element<Name extends keyof HTMLElementTagNameMap>(name: Name, className: string, text = "") {
  return Object.assign(document.createElement(name), { className, textContent: text });
}

/** The warning without any code to load: a bad connection must not let a session end unannounced. */
export const showPlainWarning: ShowWarning = (KIV, warning) => {
  const { type, end, onConfirm } = warning;
  const texts = warningTexts(type);
  const dialog = element("dialog", "qv-dialog");
  dialog.setAttribute("aria-label", warningLabel(KIV, warning));
  // Nobody should lose the warning by a stray Escape.
  dialog.addEventListener("cancel", (event) => event.preventDefault());

  const content = element("div", "qv-dialog__content qv-stack");
  const left = element("strong", "qv-card__title");
  left.setAttribute("role", "timer");
  const footer = element("div", "qv-flexend-container");
  const button = element("button", "qv-button qv-button--primary", texts.button);
  button.type = "button";
  button.addEventListener("click", () => {
    button.disabled = true;
    onConfirm();
  });
  footer.append(button);
  content.append(...texts.lines.map((line) => element("span", "", line)), left, footer);
  dialog.append(content);
  document.body.append(dialog);
  showModalInView(dialog);

  const stop = countDown(end, (seconds) => {
    left.textContent = formatCountdown(KIV, seconds);
  });
  return () => {
    stop();
    dialog.close();
    dialog.remove();
  };
};
