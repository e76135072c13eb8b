import type { Kiv } from "../kiv.ts";
import { lastInteraction, moveFocusTo } from "./focus.ts";

/** The page has finished drawing after this time without a change. */
const RENDER_SETTLED_MS = 150;
/** Matches the spinners of parts that are still loading. The page changes once more when the spinners disappear. */
const SPINNER_SELECTOR = ".ui-spinner, .qv-spinner, .qv-loader-ellipsis";
/** The strip above the page that shows staff for which patient they are booking. */
const PATIENT_STRIP_SELECTOR = "#visit-patient-region";
const DIALOG_SELECTOR = "dialog[open], [role=dialog], [role=alertdialog]";
/** Elements that the app has focused, not the user (`moveFocusTo`). */
const APP_FOCUS_SELECTOR = "[data-focus-rests]";
const ALERT_SELECTOR = ":is(#alert-region, .qv-late-alert) > :not([data-is-going]) .qv-message";

/** The time in milliseconds at which a screen reader has begun to read each message. */
const readingStartTimes = new WeakMap<Element, number>();
/**
 * A hidden element with the text of the messages that a change of the focus has interrupted. It keeps the text after
 * the messages have disappeared.
 */
const interruptedMessagesCopyElement = document.createElement("span");
interruptedMessagesCopyElement.id = "words-cut-off";
interruptedMessagesCopyElement.hidden = true;

function findAndTimestampAlertMessages(): Element[] {
  const elements = [...document.querySelectorAll(ALERT_SELECTOR)];
  for (const message of elements) if (!readingStartTimes.has(message)) readingStartTimes.set(message, Date.now());
  return elements;
}

/**
 * Estimates whether a screen reader is still reading the message: two seconds to begin, and some time for each
 * character.
 */
const isBeingRead = (message: Element) =>
  Date.now() - (readingStartTimes.get(message) ?? 0) < 2000 + 60 * (message.textContent ?? "").length;

/**
 * Adds a spoken description to an element that the app focuses: the patient of the booking, for staff, and the messages
 * that the new focus has interrupted.
 */
function addSpokenDescription(element: Element): void {
  const interruptedMessages = findAndTimestampAlertMessages().filter(isBeingRead);
  const descriptionIds =
    element.matches("h1") && document.querySelector(`${PATIENT_STRIP_SELECTOR}:not(:empty)`)
      ? [PATIENT_STRIP_SELECTOR.slice(1)]
      : [];
  if (interruptedMessages.length > 0) {
    for (const message of interruptedMessages) readingStartTimes.set(message, Date.now());
    interruptedMessagesCopyElement.setAttribute(
      "aria-label",
      interruptedMessages.map(({ textContent }) => textContent).join(" "),
    );
    document.body.append(interruptedMessagesCopyElement);
    descriptionIds.push(interruptedMessagesCopyElement.id);
  }
  if (descriptionIds.length === 0) return;
  // Screen readers read a list item's content before its description. A label puts the message first.
  const isListItem = element.matches("li[id]");
  const attribute = isListItem ? "aria-labelledby" : "aria-describedby";
  const previousValue = element.getAttribute(attribute);
  const ids = isListItem ? [...descriptionIds, element.id] : [previousValue ?? "", ...descriptionIds];
  element.setAttribute(attribute, ids.join(" ").trim());
  const restoreAttribute = () => {
    if (previousValue) element.setAttribute(attribute, previousValue);
    else element.removeAttribute(attribute);
  };
  element.addEventListener("blur", restoreAttribute, { once: true });
}

/**
 * Restores the focus when the focused part of the page was drawn again. Otherwise the next Tab would begin at the top,
 * and a screen reader would fall silent. If the focused element has gone, the focus moves to the next list item, or on
 * a new page to its heading.
 */
export function startFocusRestorer(KIV: Pick<Kiv, "on">): void {
  const page = document.getElementById("main-wrapper-content-region");
  const main = document.getElementById("main-region");
  if (!page || !main) return;
  /** The element that was used last, and its ancestors. */
  let lastFocusedPath: HTMLElement[] = [];
  /** In a list: the item next to the one that was used last. It gets the focus if the used item disappears. */
  let siblingItem: HTMLElement | null = null;
  /** The id of the item that the user had opened before returning to the list. */
  let openedItemId: string | undefined;
  let isFocusLost = false;
  let timer: ReturnType<typeof setTimeout>;

  const saveFocusPosition = ({ target, type }: Event) => {
    if (!(target instanceof Element)) return;
    if (type === "focusin" && target.matches(APP_FOCUS_SELECTOR)) addSpokenDescription(target);
    lastInteraction.element = target;
    if (!page.contains(target)) return;
    lastFocusedPath = [];
    openedItemId = undefined;
    isFocusLost = false;
    for (let part: Element | null = target; part && part !== page; part = part.parentElement) {
      lastFocusedPath.push(part as HTMLElement);
    }
    const listItem = target.closest("li");
    const siblings = [listItem?.nextElementSibling, listItem?.previousElementSibling] as (
      | HTMLElement
      | null
      | undefined
    )[];
    siblingItem = siblings.find((sibling) => sibling?.matches("li:not([aria-hidden])")) ?? null;
  };
  for (const event of ["focusin", "pointerdown"]) document.addEventListener(event, saveFocusPosition, true);
  // Marks the messages as read when the user clicks, so that they are not read aloud again after the next change of the
  // focus.
  const markMessagesAsRead = ({ isTrusted }: Event) => {
    if (isTrusted) for (const message of findAndTimestampAlertMessages()) readingStartTimes.set(message, 0);
  };
  document.addEventListener("click", markMessagesAsRead, true);

  // Moves the focus to the new page after a choice from the menu. If the menu has already closed, the last used element
  // shows which entry was chosen.
  KIV.on("route:action", () => {
    openedItemId = window.history.state?.listPosition?.openedItemId;
    const { activeElement } = document;
    const menuLink = activeElement === document.body ? lastInteraction.element?.closest("a, button") : activeElement;
    if (!menuLink?.matches("a, button") || main.contains(menuLink) || menuLink.closest(DIALOG_SELECTOR)) return;
    (menuLink as HTMLElement).blur();
    lastFocusedPath = [main];
    isFocusLost = true;
  });

  const isFocusOnBodyOrMain = () => [document.body, main].some((part) => part === document.activeElement);
  const restoreFocus = () => {
    if (isHidden(main)) return;
    // While a dialog is open, the focus stays in the dialog. When the dialog closes, the focus moves to the page,
    // because the button that has opened the dialog may have gone.
    isFocusLost = Boolean(document.querySelector(DIALOG_SELECTOR));
    if (isFocusLost || !isFocusOnBodyOrMain()) return;
    if (main.querySelector(SPINNER_SELECTOR) || document.querySelector(`${PATIENT_STRIP_SELECTOR} > [aria-busy]`)) {
      isFocusLost = true;
      return;
    }
    const openedItem =
      openedItemId &&
      document.getElementById(openedItemId)?.querySelector<HTMLElement>("button, [role=button], :scope > a");
    const lastFocused = openedItem || lastFocusedPath[0];
    if (lastFocused !== main && lastFocused?.isConnected && document.hasFocus()) {
      if (!lastFocused.matches(APP_FOCUS_SELECTOR)) addSpokenDescription(lastFocused);
      lastFocused.focus({ preventScroll: true });
    }
    if (!isFocusOnBodyOrMain()) return;
    const closestRemaining = lastFocusedPath.find((part) => part.isConnected && main.contains(part)) ?? main;
    // Finds only visible headings, because those of earlier steps stay hidden in the page. If there is no heading, as
    // in an opened document, uses the labelled section.
    const findVisible = (selector: string) =>
      [...closestRemaining.querySelectorAll<HTMLElement>(selector)].find((part) => !part.closest(".qv-hide"));
    const heading = findVisible("h1, h2, h3") ?? findVisible("section[aria-label]") ?? closestRemaining;
    // Uses the first visible item if the heading is above the window. Otherwise the next Tab would scroll to the top of
    // the list.
    const isAbove = heading.getBoundingClientRect().bottom < 0;
    const firstVisible = isAbove && [...closestRemaining.querySelectorAll<HTMLElement>("h2, h3, li")].find(isInView);
    const focusTarget = siblingItem && closestRemaining.contains(siblingItem) ? siblingItem : firstVisible || heading;
    moveFocusTo(focusTarget);
    if (document.activeElement === document.body) moveFocusTo(main);
    // Tries again after the next change if the page has no heading yet.
    isFocusLost = document.activeElement === main;
  };

  new MutationObserver(() => {
    findAndTimestampAlertMessages();
    const [last] = lastFocusedPath;
    if (!last) return;
    // Also restores the focus after another panel has hidden the page, because browsers remove the focus from hidden
    // elements only when they draw.
    isFocusLost ||= !last.isConnected || isHidden(main);
    clearTimeout(timer);
    if (isFocusLost) timer = setTimeout(restoreFocus, RENDER_SETTLED_MS);
  }).observe(document.body, { childList: true, subtree: true });
}

const isHidden = (main: HTMLElement) => main.classList.contains("qv-hide");

function isInView(element: HTMLElement): boolean {
  const { top, height } = element.getBoundingClientRect();
  return height > 0 && top >= 0 && top < window.innerHeight;
}
