import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";

/** Milliseconds in which a message has been read. */
const READ = 5000;

const MESSAGES = '[id^="late-alert-"]:not(:empty, [hidden])';

function makeLine(): HTMLDetailsElement {
  const line = document.createElement("details");
  line.className = "qv-late-alert qv-staff-earlier";
  const summary = line.appendChild(document.createElement("summary"));
  // Each can be closed by itself.
  const count = () => {
    const { length } = line.querySelectorAll(MESSAGES);
    const text = t("Kiv Earlier Messages", [length]);
    line.hidden = length === 0;
    if (summary.textContent !== text) summary.textContent = text;
  };
  new MutationObserver(count).observe(line, { childList: true, subtree: true });
  return line;
}

let line: HTMLDetailsElement | undefined;

/**
 * To be called when staff go on to the next patient, who must stay in sight: several messages about those before take a
 * single line, which opens. A success that has been read goes.
 */
export function gatherMessages(KIV: Kiv): void {
  if (!KIV.isAdminLoggedIn()) return;
  for (const message of document.querySelectorAll<HTMLElement>(MESSAGES)) {
    const isRead = Date.now() - Number(message.dataset.at) > READ;
    if (!isRead || !message.querySelector(".qv-alert--success")) continue;
    // It would fade away on the next patient's page, and move that page up.
    message.hidden = true;
    message.querySelector<HTMLElement>(".js-alert-close")?.click();
  }
  const messages = [...document.querySelectorAll(MESSAGES)];
  if (messages.length === 0) return;
  if (messages.length > 1) {
    line ??= makeLine();
    line.open = false;
    line.append(...messages);
  }
  KIV.alertRegion.el.before(...(messages.length > 1 && line ? [line] : messages));
}
