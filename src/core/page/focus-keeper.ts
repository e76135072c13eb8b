import type { Kiv } from "../kiv.ts";
import { lastUsed, restFocus } from "./focus.ts";

/** Milliseconds without a change after which a page has drawn itself. */
const QUIET = 150;
/** What is still on its way; when it goes, the page changes once more. */
const WAITS = ".ui-spinner, .qv-spinner, .qv-loader-ellipsis";
/** Names the patient for whom staff put a visit together, above the page. */
const PATIENT = "#visit-patient-region";
const OVERLAYS = "dialog[open], [role=dialog], [role=alertdialog]";
/** What has the focus by no doing of the person (`restFocus`). */
const RESTING = "[data-focus-rests]";
const MESSAGES = ":is(#alert-region, .qv-late-alert) > :not([data-is-going]) .qv-message";

/** When a screen reader has begun to read each message. */
const messages = new WeakMap<Element, number>();
/** Holds their words for it, also once they have gone. */
const words = document.createElement("span");
words.id = "words-cut-off";
words.hidden = true;

function findMessages(): Element[] {
  const found = [...document.querySelectorAll(MESSAGES)];
  for (const message of found) if (!messages.has(message)) messages.set(message, Date.now());
  return found;
}

/** What it may still be reading: it takes some time to begin, and some for each character. */
const isBeingRead = (message: Element) =>
  Date.now() - (messages.get(message) ?? 0) < 2000 + 60 * (message.textContent ?? "").length;

/**
 * What is told with a part to which the page has taken the focus: for staff, whose visit it is about; and what the new focus
 * has cut off, such as what has become of a change, however often that happens.
 */
function describe(element: Element): void {
  const cutOff = findMessages().filter(isBeingRead);
  const about = element.matches("h1") && document.querySelector(`${PATIENT}:not(:empty)`) ? [PATIENT.slice(1)] : [];
  if (cutOff.length > 0) {
    for (const message of cutOff) messages.set(message, Date.now());
    words.setAttribute("aria-label", cutOff.map(({ textContent }) => textContent).join(" "));
    document.body.append(words);
    about.push(words.id);
  }
  if (about.length === 0) return;
  // An entry of a list is read with all that it holds, its buttons too, before its description.
  const isEntry = element.matches("li[id]");
  const attribute = isEntry ? "aria-labelledby" : "aria-describedby";
  const before = element.getAttribute(attribute);
  const ids = isEntry ? [...about, element.id] : [before ?? "", ...about];
  element.setAttribute(attribute, ids.join(" ").trim());
  const forget = () => {
    if (before) element.setAttribute(attribute, before);
    else element.removeAttribute(attribute);
  };
  element.addEventListener("blur", forget, { once: true });
}

/**
 * Browsers forget where somebody was as soon as that part of the page is drawn anew: the next Tab would begin at the
 * top, and a screen reader fall silent. The focus then goes on beside it, or on a new page at its heading.
 */
export function keepFocus(KIV: Pick<Kiv, "on">): void {
  const page = document.getElementById("main-wrapper-content-region");
  const main = document.getElementById("main-region");
  if (!page || !main) return;
  /** What was used last, and what it stands in. */
  let place: HTMLElement[] = [];
  /** In a list: the entry that takes the place of the used one, should that go. */
  let neighbour: HTMLElement | null = null;
  /** Of the list that somebody has come back to: what they had opened there. */
  let entry: string | undefined;
  let isLost = false;
  let timer: ReturnType<typeof setTimeout>;

  const note = ({ target, type }: Event) => {
    if (!(target instanceof Element)) return;
    if (type === "focusin" && target.matches(RESTING)) describe(target);
    lastUsed.part = target;
    if (!page.contains(target)) return;
    place = [];
    entry = undefined;
    isLost = false;
    for (let part: Element | null = target; part && part !== page; part = part.parentElement) {
      place.push(part as HTMLElement);
    }
    const used = target.closest("li");
    const beside = [used?.nextElementSibling, used?.previousElementSibling] as (HTMLElement | null | undefined)[];
    neighbour = beside.find((one) => one?.matches("li:not([aria-hidden])")) ?? null;
  };
  for (const event of ["focusin", "pointerdown"]) document.addEventListener(event, note, true);
  // Whoever does the next thing has heard enough.
  const goFurther = ({ isTrusted }: Event) => {
    if (isTrusted) for (const message of findMessages()) messages.set(message, 0);
  };
  document.addEventListener("click", goFurther, true);

  // Whoever has chosen a page from the menu goes on in that page. A menu that has closed by now took the focus with it.
  KIV.on("route:action", () => {
    entry = window.history.state?.listPlace?.entry;
    const { activeElement } = document;
    const chosen = activeElement === document.body ? lastUsed.part?.closest("a, button") : activeElement;
    if (!chosen?.matches("a, button") || main.contains(chosen) || chosen.closest(OVERLAYS)) return;
    (chosen as HTMLElement).blur();
    place = [main];
    isLost = true;
  });

  const isFree = () => [document.body, main].some((part) => part === document.activeElement);
  const goOn = () => {
    if (isHidden(main)) return;
    // A dialog that was opened from a covered page has nowhere to give the focus back to.
    isLost = Boolean(document.querySelector(OVERLAYS));
    if (isLost || !isFree()) return;
    if (main.querySelector(WAITS) || document.querySelector(`${PATIENT} > [aria-busy]`)) {
      isLost = true;
      return;
    }
    const opened =
      entry && document.getElementById(entry)?.querySelector<HTMLElement>("button, [role=button], :scope > a");
    const last = opened || place[0];
    if (last !== main && last?.isConnected && document.hasFocus()) {
      if (!last.matches(RESTING)) describe(last);
      last.focus({ preventScroll: true });
    }
    if (!isFree()) return;
    const around = place.find((part) => part.isConnected && main.contains(part)) ?? main;
    // An earlier step of the page may still be there, hidden. An opened document has only a name.
    const shown = (kind: string) =>
      [...around.querySelectorAll<HTMLElement>(kind)].find((part) => !part.closest(".qv-hide"));
    const heading = shown("h1, h2, h3") ?? shown("section[aria-label]") ?? around;
    // A list that stands where it was left would jump to its top with the next Tab.
    const isAbove = heading.getBoundingClientRect().bottom < 0;
    const seen = isAbove && [...around.querySelectorAll<HTMLElement>("h2, h3, li")].find(isInView);
    const next = neighbour && around.contains(neighbour) ? neighbour : seen || heading;
    restFocus(next);
    if (document.activeElement === document.body) restFocus(main);
    // There it waits for a page that says what it is.
    isLost = document.activeElement === main;
  };

  new MutationObserver(() => {
    findMessages();
    const [last] = place;
    if (!last) return;
    // A browser takes the focus from what is covered only as it draws the page.
    isLost ||= !last.isConnected || isHidden(main);
    clearTimeout(timer);
    if (isLost) timer = setTimeout(goOn, QUIET);
  }).observe(document.body, { childList: true, subtree: true });
}

const isHidden = (main: HTMLElement) => main.classList.contains("qv-hide");

function isInView(element: HTMLElement): boolean {
  const { top, height } = element.getBoundingClientRect();
  return height > 0 && top >= 0 && top < window.innerHeight;
}
