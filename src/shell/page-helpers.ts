/*
 * Puts together the object of page chores that the rest of the code calls as KIV.TM. Most of it is
 * spread in from neighbouring modules, some of which get KIV to work with; if two parts share a
 * name, the later one wins. Printing, the nested back button and the rule for discounted prices
 * are written here, and the star rating is loaded only when it is asked for.
 */
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/index.ts";
import { type ElementHelpers, elementHelpers, elementsOf } from "./elements.ts";
import { type EventHelpers, eventHelpers } from "./events.ts";
import { type FormErrorHelpers, formErrorHelpers } from "./form-errors.ts";
import { ucFirst, ucFirstAll, ucOnlyFirst } from "./letter-case.ts";
import { type LoadingMasks, loadingMasks } from "./loading-masks.ts";
import { type MenuPages, menuPages } from "./menu-pages.ts";
import { type ScrollHelpers, scrollHelpers } from "./scrolling.ts";
import type { StarRating } from "./star-rating.ts";

interface PageHelpers {
  init(): void;
  ucOnlyFirst(value: unknown): string;
  ucFirst(text: string | null | undefined): string;
  ucFirstAll<Text extends string | null | undefined>(text: Text): Text | string;
  openNewTabLink(address: string): void;
  printPage(address: string): void;
  showResourceRating: StarRating;
  showNestedPageBack(callback?: (context: unknown, event: Event) => void, context?: unknown): void;
  showDiscountedPrice(
    price: unknown,
    discount: unknown,
    isPaymentRequired: unknown,
    couponId: unknown,
    discountedAmount: unknown,
  ): boolean;
}

/** The chores that every page shares. */
export type TemplateModule = PageHelpers &
  ElementHelpers &
  EventHelpers &
  FormErrorHelpers &
  LoadingMasks &
  MenuPages &
  ScrollHelpers;

function printPage(address: string): void {
  const frame = document.createElement("iframe");
  frame.style.cssText = "visibility: hidden; position: fixed; right: 0; bottom: 0;";
  // Printing before the document has arrived gives a blank sheet.
  frame.addEventListener("load", () => frame.contentWindow?.print());
  // Set after the listener is in place, so the load cannot be missed.
  frame.src = address;
  document.body.append(frame);
}

const showNestedPageBack: TemplateModule["showNestedPageBack"] = (callback, context) => {
  // Waits until the calling code has finished, so that classes and buttons it changes in the same
  // go are already in place.
  setTimeout(() => {
    // Takes the first mark that is found: if something has showmenu, elements with only showback
    // are left alone. If neither is there, the body gets the new class.
    const marked = [".showmenu", ".showback"].map(elementsOf).find((elements) => elements.length > 0);
    for (const element of marked ?? [document.body]) {
      element.classList.remove("showmenu", "showback");
      element.classList.add("shownestedback");
    }
    const button = document.getElementById("changeSearchNested");
    if (!callback || !button) return;
    // A copy carries none of the listeners that earlier pages left on the button.
    const fresh = button.cloneNode(true);
    fresh.addEventListener("click", (event) => {
      // Keeps the click from listeners further up the page.
      event.stopPropagation();
      callback(context, event);
    });
    // The copy has the same id, so the next call finds it and replaces it in turn.
    button.replaceWith(fresh);
  });
};

export function templateModule(KIV: Kiv): TemplateModule {
  // Has a name of its own because one of its functions also serves as init.
  const scrolling = scrollHelpers(KIV);
  return {
    ...elementHelpers(KIV),
    ...eventHelpers(),
    ...formErrorHelpers(),
    ...loadingMasks(KIV),
    ...menuPages(KIV),
    ...scrolling,
    init: scrolling.addScreenCss,
    ucOnlyFirst,
    ucFirst,
    ucFirstAll,
    openNewTabLink: (address) => KIV.DM.openURLNewTab(address, KIV.config.isMobileApp()),
    printPage,
    // Only templates that were made for one clinic show them.
    showResourceRating: (...rating) =>
      void KIV.retryLoad(() => import("./star-rating.ts")).then((code) => code.showResourceRating(...rating), KIV.log),
    showNestedPageBack,
    // Needs a price, a discount or coupon, and a required payment or discounted amount. A price of
    // 50 with a discount of 10 but neither of the last two gives false.
    showDiscountedPrice: (price, discount, isPaymentRequired, couponId, discountedAmount) =>
      !empty(price) && !(empty(discount) && empty(couponId)) && !(empty(isPaymentRequired) && empty(discountedAmount)),
  };
}
