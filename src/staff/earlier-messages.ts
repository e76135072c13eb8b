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

const isRead = (since: string | undefined) => Date.now() - Number(since) > READ;

/**
 * To be called when staff go on to the next patient, who must stay in sight: several messages that were read take a single
 * line, which opens, and a success goes. A refusal may come when the caller, who was told "cancelled", has hung up: it has
 * to stand above the next patient for a while, too.
 */
export function gatherMessages(KIV: Kiv): void {
  if (!KIV.isAdminLoggedIn()) return;
  for (const message of document.querySelectorAll<HTMLElement>(MESSAGES)) {
    if (!isRead(message.dataset.at) || !message.querySelector(".qv-alert--success")) continue;
    // It would fade away on the next patient's page, and move that page up.
    message.hidden = true;
    message.querySelector<HTMLElement>(".js-alert-close")?.click();
  }
  const messages = [...document.querySelectorAll<HTMLElement>(MESSAGES)];
  for (const { dataset } of messages) dataset.above ??= String(Date.now());
  const read = messages.filter(({ dataset }) => isRead(dataset.above));
  KIV.alertRegion.el.before(...messages);
  if (read.length < 2) return;
  line ??= makeLine();
  line.open = false;
  messages[0]?.before(line);
  line.append(...read);
}
