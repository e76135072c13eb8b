import type { Kiv } from "../core/kiv.ts";
import type { BehaviorFactory, View } from "../screen/index.ts";

const nestedPages = () => document.querySelectorAll<HTMLElement>("[data-nested-page]");

function showOnly(name: string | undefined): void {
  for (const page of nestedPages()) {
    const isShown = page.dataset.nestedPage === name;
    page.style.display = isShown ? "" : "none";
    // Some pages start hidden by a class as well.
    if (isShown) page.classList.remove("hide");
  }
}

/** The value that a choice hands back: its own text, that of another field, or the control's value. */
function chosenValue(control: HTMLElement): string {
  const fieldValue = (element: Element | null | undefined) =>
    element && "value" in element ? String(element.value) : "";
  const own = control.getAttribute("nestedDataToWriteBack");
  if (own) return own;
  const id = control.getAttribute("getNestedData-fromId");
  if (id) return fieldValue(document.getElementById(id));
  const className = control.getAttribute("getNestedData-fromClass");
  if (className) return fieldValue(document.getElementsByClassName(className)[0]);
  return fieldValue(control);
}

/** Repeats the choice where the first page shows it. */
export function writeBack(control: HTMLElement): void {
  const id = control.getAttribute("writeNested-ToId");
  const destinations = id
    ? [document.getElementById(id)]
    : document.getElementsByClassName(control.getAttribute("writeNested-ToClass") ?? "");
  const chosen = chosenValue(control) || control.dataset.whenEmpty || "";
  const value = chosen && control.getAttribute("addBackColon") ? `: ${chosen}` : chosen;
  for (const destination of destinations) {
    if (control.getAttribute("writeToPlaceholder")) destination?.setAttribute("placeholder", value);
    else if (destination) destination.textContent = value;
  }
}

/** A view that shows one of several pages at a time, with a way back through those that the user has left. */
export function nestedPageBehavior(KIV: Kiv): BehaviorFactory {
  return (view: View & { pagesHistory?: string[] }) => {
    const pagesHistory: string[] = [];
    view.pagesHistory = pagesHistory;
    let scrollPosition = 0;

    const stepBack = () => {
      const previous = pagesHistory.pop();
      if (previous === undefined) return false;
      showOnly(previous);
      KIV.TM.resizeFrameForSearch();
      KIV.TM.setScrollPosition(scrollPosition);
      return true;
    };

    return {
      events: {
        "click .nestedPageLink": (event, link) => {
          event.preventDefault();
          KIV.trigger("showBack", true, stepBack);
          scrollPosition = KIV.TM.getScrollPosition();
          pagesHistory.push(link.dataset.nestedPage ?? link.parentElement?.dataset.nestedPage ?? "");
          showOnly(link.dataset.nextNestedPage);
          KIV.TM.resizeFrameForSearch();
          KIV.TM.scrollTop();
        },
        "click .nestedPageLinkBack": (event, control) => {
          // A radio button would lose the choice that this click has just made.
          if (!(control instanceof HTMLInputElement)) event.preventDefault();
          // The header still holds the way back that this click has just gone.
          if (stepBack()) KIV.trigger("popCallback");
        },
        "click .writeNestedPageSelection": (_event, control) => {
          writeBack(control);
          const stepsBackItself = control.classList.contains("nestedPageLinkBack");
          if (!stepsBackItself && !control.getAttribute("dontCloseNested")) KIV.trigger("popCallback");
        },
      },
    };
  };
}
