/*
 * Shows the form in which a signed-in patient asks for slots instead of booking them.
 * `showUntrustedRequestForm` finds the chosen slots, leaves early if the form makes no sense, and
 * otherwise connects the view's two events to sending and going back. The view only prepares
 * template data and reads the notes. Slots and notes are matched by position, so both lists must
 * keep the same order.
 */
import { formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { formatPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { showErrorPage } from "../../../core/navigation/error-page.ts";
import { View } from "../../../framework/index.ts";
import { sanitizeClinicHtml } from "../../../kit/sanitize-html.ts";
import { type Availability, isHiddenArea, isHiddenResource } from "../../../scheduling/slot.ts";
import { clearFoundSlots, hasSearchFailed, loadAvailabilitiesSearch } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { findOrFetchChosenSlots, hasSlotPassed } from "../find-slots.ts";
import { isPriceVisible, returnToAvailabilities } from "../rules.ts";
import type { BookingSummaryOptions } from "../show-booking-summary.tsx";
import { createSlotRequest, submitSlotRequests } from "./slot-requests.ts";
import "./availabilities-untrusted.hbs";
import "../summary/summary.css";

/**
 * Shows the chosen slots with a note for each. Triggers "send:request" with the notes in the order of the slots, and
 * "back".
 */
class UntrustedRequestView extends View {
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
    // On a phone, notes are off by default, because they take a lot of space.
    const areNotesDisabled = KIV.config.isSettingOn("disableReservationsNotes", true);
    const defaultImageUrl = `${KIV.config.getKivImageBaseUrl()}/doctor-avatar-default.svg`;
    // A hidden doctor's photo must not appear, so the default picture replaces it, as it does when
    // the slot has no photo.
    const getImageUrl = (slot: Availability) =>
      (!isHiddenResource(KIV, slot) && slot.resource_face_img_link) || defaultImageUrl;
    // On a phone, a slot gets either the hidden-price mark or the price information, never both:
    // the first needs a filled `insurance_isHiddenPrice`, the second an empty one. The mark also
    // needs the price setting.
    const arePricesShown = KIV.config.isSettingOn("price");
    // The derived values come after the slot's own fields and replace those with the same name,
    // such as `description`, which becomes sanitized HTML. Notes are shown on a larger screen
    // whatever the setting says, and on a phone only if the setting is off.
    return {
      hasNotes: !isMobile || !areNotesDisabled,
      slots: this.slots.map((slot) => ({
        ...slot,
        day: formatWeekdayDayMonth(KIV, slot.start_date),
        resource: isHiddenResource(KIV, slot) ? "" : slot.resourceName,
        area: showsAreas && !isHiddenArea(KIV, slot) ? slot.webTitle || slot.areaTitle : "",
        price: isPriceVisible(KIV, slot) ? formatPrice(KIV, slot.activityPrice) : "",
        picture: isMobile ? getImageUrl(slot) : "",
        isPriceHidden: isMobile && arePricesShown && !empty(slot.insurance_isHiddenPrice),
        priceInfo: isMobile && empty(slot.insurance_isHiddenPrice) ? slot.activityPriceInfo : "",
        description: sanitizeClinicHtml(slot.description ?? "").__html,
      })),
    };
  }

  override events() {
    return {
      "submit form": (event: Event) => {
        event.preventDefault();
        // Textareas are found in document order. If the form has none, the list is empty, and
        // `createSlotRequest` then uses its default note "" for each slot.
        const notes = this.findAll<HTMLTextAreaElement>("textarea").map(({ value }) => value.trim());
        this.trigger("send:request", notes);
      },
      "toggle details": ({ target }: Event) => {
        // The event also comes when the details are closed, and the focus should move to the note
        // only on opening.
        if (target instanceof HTMLDetailsElement && target.open) target.querySelector("textarea")?.focus();
      },
      "click .back_to_availabilities": () => this.trigger("back"),
    };
  }
}

/** Shows the form for patients who may not book, and can only request the chosen slots. */
export async function showUntrustedRequestForm(KIV: Kiv, options: BookingSummaryOptions): Promise<void> {
  const { id, isMultiple, querystring_obj: query } = options;
  const app = KIV.AvailabilitiesApp;
  // The current route goes along to the login page, so that the way back to this request is not
  // lost.
  if (!KIV.isLoggedIn()) {
    KIV.changePage("login", null, { anchor: { page: "availabilities", route: KIV.getCurrentRoute() } });
    return;
  }
  // The store can be missing if the search page was not opened before. It is read from `app` again
  // below, because the copy from before the loading would still be empty.
  if (!app.store) loadAvailabilitiesSearch(KIV, query, isMultiple);
  const { store } = app;
  if (!store) return;
  // Finding the slots can take a while. If the user has opened another page in the meantime,
  // showing the form would replace that page.
  const route = KIV.getCurrentRoute();
  const slots = await findOrFetchChosenSlots(KIV, store, id);
  if (KIV.getCurrentRoute() !== route) return;
  const goBack = () => returnToAvailabilities(KIV, isMultiple, store.getState().querystring);
  // This comes before the check for an empty list, so a passed slot is explained with an alert,
  // even if the search no longer finds it.
  if (hasSlotPassed(KIV, id)) {
    KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Slot Passed") });
    store.dispatch(clearFoundSlots(KIV));
    goBack();
    return;
  }
  // An empty list after a failed search means that nothing is known about the slots, so an error
  // page is shown. After a successful search the slots are not there, and the user returns to the
  // list.
  if (slots.length === 0) {
    if (hasSearchFailed(store.getState())) showErrorPage(KIV, app.page, route ?? "");
    else goBack();
    return;
  }
  const view = new UntrustedRequestView(KIV, slots);
  let isSending = false;
  view.on("back", goBack);
  view.on("send:request", async (notes: string[]) => {
    // Ignores a second submit while the first is still on its way, which would send the requests
    // twice.
    if (isSending) return;
    isSending = true;
    KIV.TM.blockLoading();
    const slotRequests = slots.map((slot, index) => createSlotRequest(slot, notes[index]));
    // After a success the flag stays true, so this form cannot send the same requests again. After
    // a failure it becomes false, and the user can retry with the notes still in place.
    isSending = await submitSlotRequests(KIV, slots, slotRequests);
    KIV.TM.unblockLoading();
  });
  KIV.mainRegion.show(view, "never ages");
  KIV.trigger("showBack", true, goBack);
}
