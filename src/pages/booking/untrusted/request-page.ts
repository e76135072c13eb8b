/*
 * Shows the chosen slots with a form for notes and sends them to the clinic as wishes.
 * `showUntrustedRequest` does the checks first: login, a store, slots that are found and a time
 * that has not passed. Only then does it create the view, which knows nothing about sending and
 * merely raises events. The function handles these, pairing each note with its slot by position,
 * so slots and text fields must stay in the same order.
 */
import { formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { showPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { showFailedPage } from "../../../core/navigation/page-problem.ts";
import { safeMarkup } from "../../../kit/markup.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type Availability, isHiddenArea, isHiddenResource } from "../../../visit/slot.ts";
import { forgetResults, hasSearchFailed, loadAvailabilitiesSearch } from "../../../visit/store/index.ts";
import type { SummaryOptions } from "../controller.tsx";
import { findSlots, hasPassed } from "../find-slots.ts";
import { isPriceVisible, returnToAvailabilities } from "../rules.ts";
import { sendWishes, slotWish } from "./wishes.ts";
import "./availabilities-untrusted.hbs";
import "../summary/summary.css";

/** The chosen slots, with a note for each. Raises "send:request" with the notes in the slots' order, and "back". */
class UntrustedRequest extends View {
  override template = "availabilities-untrusted";

  constructor(
    private readonly KIV: Kiv,
    private readonly slots: readonly Availability[],
  ) {
    super();
  }

  override data() {
    const { KIV } = this;
    const showsAreas = KIV.isSearchEntitiesVisible("areas");
    const isMobile = KIV.config.isMobile();
    // On a phone, where notes take a good part of the page, the clinic has to want them.
    const areNotesOff = KIV.config.isSettingOn("disableReservationsNotes", true);
    const standIn = `${KIV.config.getKivImageBaseUrl()}/doctor-avatar-default.svg`;
    const pictureOf = (slot: Availability) => (!isHiddenResource(KIV, slot) && slot.resource_face_img_link) || standIn;
    const arePricesShown = KIV.config.isSettingOn("price");
    // On a desktop `hasNotes` is true whatever the setting says, while `picture`, `isPriceHidden`
    // and `priceInfo` stay empty or false.
    return {
      hasNotes: !isMobile || !areNotesOff,
      slots: this.slots.map((slot) => ({
        ...slot,
        day: formatWeekdayDayMonth(KIV, slot.start_date),
        resource: isHiddenResource(KIV, slot) ? "" : slot.resourceName,
        area: showsAreas && !isHiddenArea(KIV, slot) ? slot.webTitle || slot.areaTitle : "",
        price: isPriceVisible(KIV, slot) ? showPrice(KIV, slot.activityPrice) : "",
        picture: isMobile ? pictureOf(slot) : "",
        isPriceHidden: isMobile && arePricesShown && !empty(slot.insurance_isHiddenPrice),
        priceInfo: isMobile && empty(slot.insurance_isHiddenPrice) ? slot.activityPriceInfo : "",
        description: safeMarkup(slot.description ?? "").__html,
      })),
    };
  }

  override events() {
    return {
      "submit form": (event: Event) => {
        // Without this the browser would submit the form itself and leave the page.
        event.preventDefault();
        // Blank notes stay in the list as empty strings. Leaving them out would move later notes
        // to the wrong slots.
        const notes = this.findAll<HTMLTextAreaElement>("textarea").map(({ value }) => value.trim());
        this.trigger("send:request", notes);
      },
      "toggle details": ({ target }: Event) => {
        // The event fires on closing as well, when the focus must not move into the hidden field.
        if (target instanceof HTMLDetailsElement && target.open) target.querySelector("textarea")?.focus();
      },
      "click .back_to_availabilities": () => this.trigger("back"),
    };
  }
}

/** For a patient who may not book: asks the clinic for the chosen slots. */
export async function showUntrustedRequest(KIV: Kiv, options: SummaryOptions): Promise<void> {
  const { id, isMultiple, querystring_obj: query } = options;
  const app = KIV.AvailabilitiesApp;
  if (!KIV.isLoggedIn()) {
    // Hands over the current route as the anchor for the login page.
    KIV.changePage("login", null, { anchor: { page: "availabilities", route: KIV.getCurrentRoute() } });
    return;
  }
  // An existing store is reused, which keeps its search and selection. A direct visit has none, so
  // the search is started from the query.
  if (!app.store) loadAvailabilitiesSearch(KIV, query, isMultiple);
  const { store } = app;
  if (!store) return;
  const route = KIV.getCurrentRoute();
  const slots = await findSlots(KIV, store, id);
  // The patient may have moved on while the slots were loading. Continuing would replace the newer
  // page or send them back from it.
  if (KIV.getCurrentRoute() !== route) return;
  const goBack = () => returnToAvailabilities(KIV, isMultiple, store.getState().querystring);
  if (hasPassed(KIV, id)) {
    KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Slot Passed") });
    // Drops the results before going back, since they still contain the passed slot.
    store.dispatch(forgetResults(KIV));
    goBack();
    return;
  }
  if (slots.length === 0) {
    // No slots can mean that the search failed or that it no longer offers them. Only a failure
    // gets the error page.
    if (hasSearchFailed(store.getState())) showFailedPage(KIV, app.page, route ?? "");
    else goBack();
    return;
  }
  const view = new UntrustedRequest(KIV, slots);
  // Shared by all submissions of this view. A second submit during sending is ignored, and a true
  // result from `sendWishes` keeps the form locked, so the same wishes are not sent twice. False
  // unlocks it for another attempt.
  let isSending = false;
  view.on("back", goBack);
  view.on("send:request", async (notes: string[]) => {
    if (isSending) return;
    isSending = true;
    KIV.TM.blockLoading();
    // The second note goes with `slots[1]`. Without text fields `notes` is empty, and each slot
    // gets undefined.
    const wishes = slots.map((slot, position) => slotWish(slot, notes[position]));
    isSending = await sendWishes(KIV, slots, wishes);
    KIV.TM.unblockLoading();
  });
  KIV.mainRegion.show(view, "never ages");
  KIV.trigger("showBack", true, goBack);
}
