import type { Kiv } from "../core/kiv.ts";
import { t } from "../translations/translator.ts";

const READ_AFTER_MS = 5000;

const MESSAGE_SELECTOR = '[id^="late-alert-"]:not(:empty, [hidden])';

function createCollapsedMessagesElement(): HTMLDetailsElement {
  const detailsElement = document.createElement("details");
  detailsElement.className = "qv-late-alert qv-staff-earlier";
  const summaryElement = detailsElement.appendChild(document.createElement("summary"));
  // Updates the number of messages after each change, because every message can be closed separately.
  const updateCount = () => {
    const { length } = detailsElement.querySelectorAll(MESSAGE_SELECTOR);
    const text = t("Kiv Earlier Messages", [length]);
    detailsElement.hidden = length === 0;
    if (summaryElement.textContent !== text) summaryElement.textContent = text;
  };
  new MutationObserver(updateCount).observe(detailsElement, { childList: true, subtree: true });
  return detailsElement;
}

let line: HTMLDetailsElement | undefined;

const isProbablyRead = (shownAt: string | undefined) => Date.now() - Number(shownAt) > READ_AFTER_MS;

/**
 * Call this when staff open the next patient. Collapses messages that have been read into one line, so that the patient
 * stays visible, and closes success messages that have been read. Newer messages stay: an error may arrive after staff
 * have told the caller that the appointment is cancelled.
 */
export function collapseReadMessages(KIV: Kiv): void {
  if (!KIV.isAdminLoggedIn()) return;
  for (const message of document.querySelectorAll<HTMLElement>(MESSAGE_SELECTOR)) {
    if (!isProbablyRead(message.dataset.at) || !message.querySelector(".qv-alert--success")) continue;
    // Hides the message at once. Otherwise it would fade out on the next patient's page, and the page would move up.
    message.hidden = true;
    message.querySelector<HTMLElement>(".js-alert-close")?.click();
  }
  const messages = [...document.querySelectorAll<HTMLElement>(MESSAGE_SELECTOR)];
  for (const { dataset } of messages) dataset.above ??= String(Date.now());
  const readMessages = messages.filter(({ dataset }) => isProbablyRead(dataset.above));
  KIV.alertRegion.el.before(...messages);
  if (readMessages.length < 2) return;
  line ??= createCollapsedMessagesElement();
  line.open = false;
  messages[0]?.before(line);
  line.append(...readMessages);
}
