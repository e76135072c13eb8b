import type { Kiv } from "../core/kiv.ts";
import type { BehaviorFactory, View } from "../framework/index.ts";

const findNestedPages = () => document.querySelectorAll<HTMLElement>("[data-nested-page]");

function showNestedPage(name: string | undefined): void {
  for (const page of findNestedPages()) {
    const isShown = page.dataset.nestedPage === name;
    page.style.display = isShown ? "" : "none";
    // Also removes the class `hide`, because it initially hides some nested pages.
    if (isShown) page.classList.remove("hide");
  }
}

/** Returns the value that a control selects: its own attribute, the value of another field, or the control's value. */
function getSelectedValue(control: HTMLElement): string {
  const fieldValue = (element: Element | null | undefined) =>
    element && "value" in element ? String(element.value) : "";
  const ownValue = control.getAttribute("nestedDataToWriteBack");
  if (ownValue) return ownValue;
  const id = control.getAttribute("getNestedData-fromId");
  if (id) return fieldValue(document.getElementById(id));
  const className = control.getAttribute("getNestedData-fromClass");
  if (className) return fieldValue(document.getElementsByClassName(className)[0]);
  return fieldValue(control);
}

/** Shows the selected value in the elements that the control's attributes name, for example on the previous page. */
export function showSelectedValue(control: HTMLElement): void {
  const id = control.getAttribute("writeNested-ToId");
  const destinations = id
    ? [document.getElementById(id)]
    : document.getElementsByClassName(control.getAttribute("writeNested-ToClass") ?? "");
  const selectedValue = getSelectedValue(control) || control.dataset.whenEmpty || "";
  const value = selectedValue && control.getAttribute("addBackColon") ? `: ${selectedValue}` : selectedValue;
  for (const destination of destinations) {
    if (control.getAttribute("writeToPlaceholder")) destination?.setAttribute("placeholder", value);
    else if (destination) destination.textContent = value;
  }
}

/** Creates the behaviour of a view that contains several pages and shows one at a time, with a back button. */
export function createNestedPageBehavior(KIV: Kiv): BehaviorFactory {
  return (view: View & { pagesHistory?: string[] }) => {
    const pagesHistory: string[] = [];
    view.pagesHistory = pagesHistory;
    let scrollPosition = 0;

    const showPreviousPage = () => {
      const previous = pagesHistory.pop();
      if (previous === undefined) return false;
      showNestedPage(previous);
      KIV.TM.resizeFrameForSearch();
      KIV.TM.setScrollPosition(scrollPosition);
      return true;
    };

    return {
      events: {
        "click .nestedPageLink": (event, link) => {
          event.preventDefault();
          KIV.trigger("showBack", true, showPreviousPage);
          scrollPosition = KIV.TM.getScrollPosition();
          pagesHistory.push(link.dataset.nestedPage ?? link.parentElement?.dataset.nestedPage ?? "");
          showNestedPage(link.dataset.nextNestedPage);
          KIV.TM.resizeFrameForSearch();
          KIV.TM.scrollTop();
        },
        "click .nestedPageLinkBack": (event, control) => {
          // Does not cancel clicks on radio buttons, because they would lose the new selection.
          if (!(control instanceof HTMLInputElement)) event.preventDefault();
          // Removes the header's back button, because this click has already gone back.
          if (showPreviousPage()) KIV.trigger("popCallback");
        },
        "click .writeNestedPageSelection": (_event, control) => {
          showSelectedValue(control);
          const stepsBackItself = control.classList.contains("nestedPageLinkBack");
          if (!stepsBackItself && !control.getAttribute("dontCloseNested")) KIV.trigger("popCallback");
        },
      },
    };
  };
}
