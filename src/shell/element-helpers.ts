/*
 * Builds page helpers that find, show, hide and edit DOM elements. Visibility rests on the class
 * `qv-hide`: `show` removes it, `hide` adds it, and the other visibility helpers go through these
 * two, which finish by resizing the frame. Targets pass through `getElements`, so an empty target
 * or a selector without a match changes no element. The helpers that take one element compare or
 * edit its class attribute as plain text.
 */
import type { Kiv } from "../core/kiv.ts";

/** A selector, an element or several elements. */
export type ElementOrSelector = string | Element | Iterable<Element> | null | undefined;

export interface ElementHelpers {
  show(target: ElementOrSelector): void;
  hide(target: ElementOrSelector): void;
  invertVisibility(target: ElementOrSelector): void;
  toggleDivs(...targets: ElementOrSelector[]): void;
  updateVisibility(change: { show?: Iterable<ElementOrSelector>; hide?: Iterable<ElementOrSelector> }): void;
  isHidden(target: ElementOrSelector): boolean;
  /** Shows the selected region and hides the main region. If the selected region is already shown, does the reverse. */
  toggleMainRegion(selector: string): void;
  blockTypeheadLoading(): void;
  unblockTypeheadLoading(): void;
  clearElementValue(target: ElementOrSelector): void;
  is(element: Element, tagName: string): boolean;
  hasClass(element: Element | null | undefined, classText?: string): boolean;
  addClass<Item extends Element>(element: Item, classText: string): Item;
  removeClass<Item extends Element>(element: Item, classText: string): Item;
  next(element: Element | null | undefined, tagName: string, classText?: string): Element | null;
  prev(element: Element | null | undefined, tagName: string, classText?: string): Element | null;
  addHiddenInput(container: ElementOrSelector, id: string, name: string, value: string): void;
  hideResourceRating(ratingId: string | number): void;
  getCurrentHeaderAction(): "showBack" | "showMenu";
}

const isElement = (value: unknown): value is Element => value instanceof Element;

/**
 * Returns a fresh array, so callers can loop safely over a live collection. An element is tested
 * before the spread, because a single element is not generally iterable. The cast is unchecked:
 * SVG elements can be in the result too.
 */
export function getElements(target: ElementOrSelector): HTMLElement[] {
  if (!target) return [];
  if (typeof target === "string") return [...document.querySelectorAll<HTMLElement>(target)];
  return (isElement(target) ? [target] : [...target]) as HTMLElement[];
}

function isVisible(element: HTMLElement): boolean {
  // Checks the class in older phone browsers, which have no `checkVisibility`. This is enough, because the elements
  // that callers check are hidden with this class.
  return element.checkVisibility ? element.checkVisibility() : !element.closest(".qv-hide");
}

/**
 * Looks for text and not for whole class names: "btn" is found in "btn-large". The default "" is
 * found in every class attribute, so `next` and `prev` can search by tag alone. A missing element
 * gives false.
 */
const hasClass: ElementHelpers["hasClass"] = (element, classText = "") =>
  !!element && (element.getAttribute("class") ?? "").includes(classText);

function createSiblingFinder(direction: "nextElementSibling" | "previousElementSibling"): ElementHelpers["next"] {
  // Starts beside the given element, never with the element itself, and walks on until tag and
  // class text both fit. Without a fit, or without an element, the answer is null.
  return (element, tagName, classText) => {
    let candidate = element?.[direction] ?? null;
    while (candidate && !(is(candidate, tagName) && hasClass(candidate, classText))) candidate = candidate[direction];
    return candidate;
  };
}

/**
 * HTML elements report their tag name in upper case, so "li" has to become "LI" before the
 * comparison.
 */
const is = (element: Element, tagName: string) => element.tagName === tagName.toUpperCase();

export function createElementHelpers(KIV: Kiv): ElementHelpers {
  const show = (target: ElementOrSelector) => {
    for (const element of getElements(target)) element.classList.remove("qv-hide");
    KIV.TM.resizeThisFrame();
  };

  const hide = (target: ElementOrSelector) => {
    for (const element of getElements(target)) {
      // `show` does not put this class back, so hiding and showing again leaves the element
      // without it.
      element.classList.remove("show");
      element.classList.add("qv-hide");
    }
    KIV.TM.resizeThisFrame();
  };

  // One visible element is enough for false. A target without elements counts as hidden.
  const isHidden = (target: ElementOrSelector) => !getElements(target).some(isVisible);

  const invertVisibility = (target: ElementOrSelector) => {
    // The first element decides for all of them: with one hidden and one visible element, in that
    // order, both end up visible.
    if (getElements(target)[0]?.classList.contains("qv-hide")) show(target);
    else hide(target);
  };

  return {
    show,
    hide,
    isHidden,
    invertVisibility,
    // Each target is inverted by its own state, so a hidden and a visible target swap.
    toggleDivs: (...targets) => targets.forEach(invertVisibility),
    updateVisibility(change) {
      // Showing comes first, so a target named in both lists ends up hidden.
      for (const target of change.show ?? []) show(target);
      for (const target of change.hide ?? []) hide(target);
    },
    toggleMainRegion(selector) {
      if (isHidden(selector)) {
        show(selector);
        hide("#main-region");
      } else {
        hide(selector);
        show("#main-region");
        // Returning to the main region also hides the page header; the opposite direction leaves
        // the header alone.
        hide(".header-page");
      }
    },
    blockTypeheadLoading: () => show(".typehead-loading"),
    unblockTypeheadLoading: () => hide(".typehead-loading"),
    clearElementValue(target) {
      // Clears the first match and no others. An element without a `value` property is skipped.
      const [field] = getElements(target);
      if (field && "value" in field) field.value = "";
    },
    is,
    hasClass,
    addClass(element, classText) {
      element.setAttribute("class", `${element.getAttribute("class") ?? ""} ${classText}`);
      return element;
    },
    removeClass(element, classText) {
      const classes = element.getAttribute("class") ?? "";
      // Removes the first occurrence of the exact text. For "a b c", the text "b c" is found, but
      // "c b" is not, and the attribute stays as it was.
      if (classes.includes(classText))
        element.setAttribute(
          "class",
          classes.replace(classText, () => ""),
        );
      return element;
    },
    next: createSiblingFinder("nextElementSibling"),
    prev: createSiblingFinder("previousElementSibling"),
    addHiddenInput(container, id, name, value) {
      for (const element of getElements(container)) {
        const input = document.createElement("input");
        Object.assign(input, { type: "hidden", id, name, value });
        element.append(input);
      }
    },
    hideResourceRating: (ratingId) => hide(document.getElementsByClassName(`qv-js-rating-container-${ratingId}`)),
    getCurrentHeaderAction: () => (document.body.classList.contains("showback") ? "showBack" : "showMenu"),
  };
}
