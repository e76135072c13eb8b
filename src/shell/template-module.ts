/*
 * Assembles the helper object that pages and templates use as `KIV.TM`. Most helpers come from
 * factories whose results are merged into one flat object, so they share a single namespace and a
 * later entry replaces an earlier one of the same name. Helpers that need the application get it
 * through the closure of `templateModule`, and the star rating code is imported only when it is
 * first needed.
 */
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/index.ts";
import { ucFirst, ucFirstAll, ucOnlyFirst } from "./capitalize.ts";
import { createElementHelpers, type ElementHelpers, getElements } from "./element-helpers.ts";
import { createEventHelpers, type EventHelpers } from "./event-helpers.ts";
import { createFormErrorHelpers, type FormErrorHelpers } from "./form-errors.ts";
import { createLoadingMasks, type LoadingMasks } from "./loading-masks.ts";
import { createMenuSettingGetters, type MenuPageHelpers } from "./menu-page-helpers.ts";
import { createScrollHelpers, type ScrollHelpers } from "./scroll-helpers.ts";
import type { ShowStarRating } from "./star-rating.ts";

interface OtherPageHelpers {
  init(): void;
  ucOnlyFirst(value: unknown): string;
  ucFirst(text: string | null | undefined): string;
  ucFirstAll<Text extends string | null | undefined>(text: Text): Text | string;
  openNewTabLink(url: string): void;
  printPage(url: string): void;
  showResourceRating: ShowStarRating;
  showNestedPageBack(callback?: (context: unknown, event: Event) => void, context?: unknown): void;
  showDiscountedPrice(
    price: unknown,
    discount: unknown,
    isPaymentRequired: unknown,
    couponId: unknown,
    discountedAmount: unknown,
  ): boolean;
}

/** Helper functions of all pages and templates (`KIV.TM`). */
export type AllPageHelpers = OtherPageHelpers &
  ElementHelpers &
  EventHelpers &
  FormErrorHelpers &
  LoadingMasks &
  MenuPageHelpers &
  ScrollHelpers;

/**
 * Prints a document through a hidden frame, which stays in the page afterwards. Each call adds
 * another frame.
 */
function printPage(url: string): void {
  const iframe = document.createElement("iframe");
  iframe.style.cssText = "visibility: hidden; position: fixed; right: 0; bottom: 0;";
  // Prints after the document has been loaded, because the page would be blank before.
  iframe.addEventListener("load", () => iframe.contentWindow?.print());
  iframe.src = url;
  document.body.append(iframe);
}

const showNestedPageBack: AllPageHelpers["showNestedPageBack"] = (callback, context) => {
  // Waits until the current task has ended, so that elements which the caller adds after this call
  // are found too.
  setTimeout(() => {
    // Takes the elements of the first class that occurs, so .showback counts only if nothing has
    // .showmenu. Without either, the body gets the class.
    const elementsWithClass = [".showmenu", ".showback"].map(getElements).find((elements) => elements.length > 0);
    for (const element of elementsWithClass ?? [document.body]) {
      element.classList.remove("showmenu", "showback");
      element.classList.add("shownestedback");
    }
    const button = document.getElementById("changeSearchNested");
    // Without a callback the button keeps its present listeners.
    if (!callback || !button) return;
    // Replaces the button with a copy, to remove the event listeners of earlier pages.
    const newButton = button.cloneNode(true);
    newButton.addEventListener("click", (event) => {
      event.stopPropagation();
      callback(context, event);
    });
    button.replaceWith(newButton);
  });
};

export function templateModule(KIV: Kiv): AllPageHelpers {
  // Kept in a variable because its addScreenCss function is also offered as `init`.
  const scrolling = createScrollHelpers(KIV);
  return {
    ...createElementHelpers(KIV),
    ...createEventHelpers(),
    ...createFormErrorHelpers(),
    ...createLoadingMasks(KIV),
    ...createMenuSettingGetters(KIV),
    ...scrolling,
    init: scrolling.addScreenCss,
    ucOnlyFirst,
    ucFirst,
    ucFirstAll,
    openNewTabLink: (url) => KIV.DM.openURLNewTab(url, KIV.config.isMobileApp()),
    printPage,
    // Loaded on demand, because only templates of certain clinics show ratings.
    showResourceRating: (...rating) =>
      void KIV.retryLoad(() => import("./star-rating.ts")).then((code) => code.showResourceRating(...rating), KIV.log),
    showNestedPageBack,
    // True if there is a price, a discount or coupon, and a required payment or discounted amount.
    // A price of 50 with a coupon but neither of the last two gives false.
    showDiscountedPrice: (price, discount, isPaymentRequired, couponId, discountedAmount) =>
      !empty(price) && !(empty(discount) && empty(couponId)) && !(empty(isPaymentRequired) && empty(discountedAmount)),
  };
}
