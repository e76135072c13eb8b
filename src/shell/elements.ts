/*
 * Offers one set of DOM operations for selectors, elements and collections. `elementsOf` turns
 * each such target into an array, and the operations loop over it or take its first entry. Showing
 * and hiding mean removing or adding `qv-hide`, followed by a frame resize, so code that changes
 * the class directly misses the resize. No state is kept here: the current visibility is read from
 * the page at each call.
 */
import type { Kiv } from "../core/kiv.ts";

/** A selector, an element or several elements. */
export type Target = string | Element | Iterable<Element> | null | undefined;

export interface ElementHelpers {
  show(target: Target): void;
  hide(target: Target): void;
  invertVisibility(target: Target): void;
  toggleDivs(...targets: Target[]): void;
  updateVisibility(change: { show?: Iterable<Target>; hide?: Iterable<Target> }): void;
  isHidden(target: Target): boolean;
  /** Swaps the selected region with the main region. */
  toggleMainRegion(selector: string): void;
  blockTypeheadLoading(): void;
  unblockTypeheadLoading(): void;
  clearElementValue(target: Target): void;
  is(element: Element, tagName: string): boolean;
  hasClass(element: Element | null | undefined, classText?: string): boolean;
  addClass<Item extends Element>(element: Item, classText: string): Item;
  removeClass<Item extends Element>(element: Item, classText: string): Item;
  next(element: Element | null | undefined, tagName: string, classText?: string): Element | null;
  prev(element: Element | null | undefined, tagName: string, classText?: string): Element | null;
  addHiddenInput(container: Target, id: string, name: string, value: string): void;
  hideResourceRating(ratingId: string | number): void;
  getCurrentHeaderAction(): "showBack" | "showMenu";
}

const isElement = (value: unknown): value is Element => value instanceof Element;

/**
 * Null, undefined and "" give an empty array, so callers need no check of their own. A selector is
 * searched in the whole document, and one with invalid syntax makes `querySelectorAll` throw.
 */
export function elementsOf(target: Target): HTMLElement[] {
  if (!target) return [];
  if (typeof target === "string") return [...document.querySelectorAll<HTMLElement>(target)];
  return (isElement(target) ? [target] : [...target]) as HTMLElement[];
}

function isVisible(element: HTMLElement): boolean {
  // Phones with an older web view have no check of their own; there the class is the only way of hiding that counts.
  return element.checkVisibility ? element.checkVisibility() : !element.closest(".qv-hide");
}

/**
 * A partial match is enough, so "row" fits "row-wide" as well. Leaving out the text accepts any
 * existing element, whatever its classes.
 */
const hasClass: ElementHelpers["hasClass"] = (element, classText = "") =>
  !!element && (element.getAttribute("class") ?? "").includes(classText);

/**
 * One walker serves both directions, as the two steps differ in nothing but the property that is
 * read.
 */
function sibling(step: "nextElementSibling" | "previousElementSibling"): ElementHelpers["next"] {
  return (element, tagName, classText) => {
    let candidate = element?.[step] ?? null;
    // For the siblings DIV, LI, LI.active, a search for "li" with "active" passes over the first
    // two and stops at the third.
    while (candidate && !(is(candidate, tagName) && hasClass(candidate, classText))) candidate = candidate[step];
    return candidate;
  };
}

const is = (element: Element, tagName: string) => element.tagName === tagName.toUpperCase();

export function elementHelpers(KIV: Kiv): ElementHelpers {
  const show = (target: Target) => {
    for (const element of elementsOf(target)) element.classList.remove("qv-hide");
    KIV.TM.resizeThisFrame();
  };

  const hide = (target: Target) => {
    for (const element of elementsOf(target)) {
      // Must go together with `qv-hide`, but the reverse is not true: `show` below no other
      // condition restores "show".
      element.classList.remove("show");
      element.classList.add("qv-hide");
    }
    KIV.TM.resizeThisFrame();
  };

  // Asks for visibility as the page has it, so an element inside a hidden parent counts as hidden
  // even without the class.
  const isHidden = (target: Target) => !elementsOf(target).some(isVisible);

  const invertVisibility = (target: Target) => {
    // Reads the element's own class, unlike `isHidden`: inside a hidden parent, an element without
    // `qv-hide` is treated as shown and gets hidden. An empty target takes the `hide` branch.
    if (elementsOf(target)[0]?.classList.contains("qv-hide")) show(target);
    else hide(target);
  };

  return {
    show,
    hide,
    isHidden,
    invertVisibility,
    toggleDivs: (...targets) => targets.forEach(invertVisibility),
    updateVisibility(change) {
      for (const target of change.show ?? []) show(target);
      // Runs after the shows, so hiding wins for an element that both lists reach.
      for (const target of change.hide ?? []) hide(target);
    },
    toggleMainRegion(selector) {
      // The state of the selected region alone picks the direction; the main region follows it.
      if (isHidden(selector)) {
        show(selector);
        hide("#main-region");
      } else {
        hide(selector);
        show("#main-region");
        hide(".header-page");
      }
    },
    blockTypeheadLoading: () => show(".typehead-loading"),
    unblockTypeheadLoading: () => hide(".typehead-loading"),
    clearElementValue(target) {
      const [field] = elementsOf(target);
      // Sets the property without firing an input or change event, so listeners for those are not
      // told.
      if (field && "value" in field) field.value = "";
    },
    is,
    hasClass,
    addClass(element, classText) {
      // Appends without looking for the text first, so adding "a" twice gives "a a", and
      // `removeClass` then takes away one of them.
      element.setAttribute("class", `${element.getAttribute("class") ?? ""} ${classText}`);
      return element;
    },
    removeClass(element, classText) {
      const classes = element.getAttribute("class") ?? "";
      if (classes.includes(classText))
        element.setAttribute(
          "class",
          classes.replace(classText, () => ""),
        );
      return element;
    },
    next: sibling("nextElementSibling"),
    prev: sibling("previousElementSibling"),
    addHiddenInput(container, id, name, value) {
      // Makes a new input for each container, as one element cannot have two parents. Repeated
      // calls add further inputs and replace none.
      for (const element of elementsOf(container)) {
        const input = document.createElement("input");
        Object.assign(input, { type: "hidden", id, name, value });
        element.append(input);
      }
    },
    // The collection follows the document live; `elementsOf` copies it before any class changes.
    hideResourceRating: (ratingId) => hide(document.getElementsByClassName(`qv-js-rating-container-${ratingId}`)),
    getCurrentHeaderAction: () => (document.body.classList.contains("showback") ? "showBack" : "showMenu"),
  };
}
