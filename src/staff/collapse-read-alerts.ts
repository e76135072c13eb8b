import type { Kiv } from "../core/kiv.ts";
import { t } from "../translations/translator.ts";

const READ_AFTER_MS = 5000;

const ALERT_SELECTOR = '[id^="late-alert-"]:not(:empty, [hidden])';

function createCollapsedAlertsElement(): HTMLDetailsElement {
  const detailsElement = document.createElement("details");
  detailsElement.className = "qv-late-alert qv-staff-earlier";
  const summaryElement = detailsElement.appendChild(document.createElement("summary"));
  // Updates the number of alerts after each change, because every alert can be closed separately.
  const updateCount = () => {
    const { length } = detailsElement.querySelectorAll(ALERT_SELECTOR);
    const text = t("Kiv Earlier Messages", [length]);
    detailsElement.hidden = length === 0;
    if (summaryElement.textContent !== text) summaryElement.textContent = text;
  };
  new MutationObserver(updateCount).observe(detailsElement, { childList: true, subtree: true });
  return detailsElement;
}

let collapsedAlertsElement: HTMLDetailsElement | undefined;

const isProbablyRead = (shownAt: string | undefined) => Date.now() - Number(shownAt) > READ_AFTER_MS;

/**
 * Call this when staff open the next patient. Collapses alerts that have been read into one line, so that the patient
 * stays visible, and closes success alerts that have been read. Newer alerts stay: an error may arrive after staff
 * have told the caller that the appointment is cancelled.
 */
export function collapseReadAlerts(KIV: Kiv): void {
  if (!KIV.isAdminLoggedIn()) return;
  for (const alertElement of document.querySelectorAll<HTMLElement>(ALERT_SELECTOR)) {
    if (!isProbablyRead(alertElement.dataset.at) || !alertElement.querySelector(".qv-alert--success")) continue;
    // Hides the alert at once. Otherwise it would fade out on the next patient's page, and the page would move up.
    alertElement.hidden = true;
    alertElement.querySelector<HTMLElement>(".js-alert-close")?.click();
  }
  const alertElements = [...document.querySelectorAll<HTMLElement>(ALERT_SELECTOR)];
  for (const { dataset } of alertElements) dataset.above ??= String(Date.now());
  const readAlerts = alertElements.filter(({ dataset }) => isProbablyRead(dataset.above));
  KIV.alertRegion.el.before(...alertElements);
  if (readAlerts.length < 2) return;
  collapsedAlertsElement ??= createCollapsedAlertsElement();
  collapsedAlertsElement.open = false;
  alertElements[0]?.before(collapsedAlertsElement);
  collapsedAlertsElement.append(...readAlerts);
}
