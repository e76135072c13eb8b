/** Milliseconds without a change after which a page has drawn itself. */
const QUIET = 150;
/** What is still on its way; when it goes, the page changes once more. */
const WAITS = ".ui-spinner, .qv-spinner, .qv-loader-ellipsis";
const OVERLAYS = "dialog[open], [role=dialog], [role=alertdialog]";
/** Marks where the focus only waits for the person to go on. */
const RESTING = "data-focus-rests";

/** True while nobody uses anything, so that a part of the page may take the focus. */
export function isFocusFree(): boolean {
  const { activeElement: focused } = document;
  return !focused || focused === document.body || focused.hasAttribute(RESTING);
}

/** Puts the focus where the person goes on reading. */
export function restFocus(element: HTMLElement): void {
  // A frame must not take the focus from the page around it.
  if (!document.hasFocus()) return;
  element.setAttribute(RESTING, "");
  if (!element.hasAttribute("tabindex")) element.tabIndex = -1;
  element.focus({ preventScroll: true });
}

/**
 * Browsers forget where somebody was as soon as that part of the page is drawn anew: the next Tab would begin at the
 * top, and a screen reader fall silent. The focus then goes on beside it, or on a new page at its heading.
 */
export function keepFocus(): void {
  const page = document.getElementById("main-wrapper-content-region");
  const main = document.getElementById("main-region");
  if (!page || !main) return;
  /** What was used last, and what it stands in. */
  let place: HTMLElement[] = [];
  let isLost = false;
  let timer: ReturnType<typeof setTimeout>;

  const note = ({ target }: Event) => {
    if (!(target instanceof Element) || !page.contains(target)) return;
    place = [];
    isLost = false;
    for (let part: Element | null = target; part && part !== page; part = part.parentElement) {
      place.push(part as HTMLElement);
    }
  };
  // Safari gives no focus to a button that is clicked.
  for (const event of ["focusin", "pointerdown"]) document.addEventListener(event, note, true);

  const goOn = () => {
    if (document.activeElement !== document.body || document.querySelector(OVERLAYS)) return;
    if (isHidden(main) || main.querySelector(WAITS)) return;
    const [last] = place;
    if (last?.isConnected && document.hasFocus()) last.focus({ preventScroll: true });
    if (document.activeElement !== document.body) return;
    const around = place.find((part) => part.isConnected && main.contains(part)) ?? main;
    restFocus(around.querySelector<HTMLElement>("h1, h2, h3") ?? around);
    if (document.activeElement === document.body) restFocus(main);
  };

  new MutationObserver(() => {
    const [last] = place;
    if (!last || document.activeElement !== document.body) return;
    isLost ||= !last.isConnected || isHidden(main);
    clearTimeout(timer);
    if (isLost) timer = setTimeout(goOn, QUIET);
  }).observe(document.body, { childList: true, subtree: true });
}

const isHidden = (main: HTMLElement) => main.classList.contains("qv-hide");
