/*
 * Shows one appointment and keeps its page current while it is open. The reservation record is the
 * shared state: refreshing, printing and check-in write to it, and its change event then renders
 * the page again if the HTML would differ. Rendering fills the template, after which the map, the
 * code's picture and the check-in button are completed on the elements in place. This second step
 * must wait until the view is shown, because the map takes its width from the page. Several
 * methods wait for a response and then check that the view is still shown before they act on it.
 */
import { faArrowLeft, faChevronDown, faChevronRight, faChevronUp, faQrcode } from "@fortawesome/free-solid-svg-icons";
import { getStaticMapUrl } from "../../../core/config/maps-script.ts";
import type { CheckinPageOptions } from "../../../core/device/checkin.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { notifyIfFailed } from "../../../core/page/change-tracker.ts";
import type { Id } from "../../../core/platform-data.ts";
import { getPageGlobals } from "../../../core/start/globals.ts";
import { View, type ViewEvents } from "../../../framework/index.ts";
import { getAppointmentNameWithTime } from "../../../records/appointment-name.ts";
import { addToCalendar, addToWallet } from "../../../records/calendar-and-wallet.ts";
import { fetchCheckinCodeImage } from "../../../records/checkin-code.ts";
import type { CustomButtonName } from "../../../records/custom-buttons.ts";
import type { Reservation } from "../../../records/reservation.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientId } from "../../../records/reservation-patient.ts";
import { fetchUncachedReservation } from "../../../records/reservation-requests.ts";
import { addPatientToRoute } from "../../../scheduling/booking-draft.ts";
import { openRightMap } from "../../../services/navigation-apps.ts";
import { registerIcons } from "../../../shell/icon-classes.ts";
import { hasSameStartAndStatus, refetchAppointment } from "../../../shell/refetch-appointment.ts";
import { getOngoingAppointmentLink } from "../../../staff/ongoing-appointment.ts";
import { canOnlyColleaguesChange } from "../../../staff/staff-permissions.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { PatientsApp } from "../patients-app.ts";
import { canCheckInToday, isNearLocation } from "./check-in.ts";
import { getPatientAppointmentValues } from "./patient-appointment-values.ts";
import "./reservations-print-code.hbs";
import "./reservations-print-place.hbs";
import template from "./reservations-print.hbs";
import "../../../shell/appointment-status.css";
import "./print.css";

registerIcons({
  "arrow-left": faArrowLeft,
  "chevron-down": faChevronDown,
  "chevron-right": faChevronRight,
  "chevron-up": faChevronUp,
  qrcode: faQrcode,
});

/**
 * The event carries an id because it is sent to the whole app. Each page compares it with its own
 * appointment.
 */
declare module "../../../core/kiv.ts" {
  interface KivEventMap {
    "reservations:checkin:done": [resid: Id];
  }
}

/**
 * Only the height is fixed. The width is measured on the page each time the map is drawn.
 */
const MAP_HEIGHT_PX = 250;
/**
 * Ids of the header's buttons that lead back to the search. They are hidden from visitors, because visitors may only
 * see the appointment that they have just booked.
 */
const CONTROL_IDS_HIDDEN_FROM_VISITORS = ["changeSearch", "changeSearchNested"];

/** Page of one appointment, where the front desk can read it, print it and check the patient in. */
export class PatientAppointmentView extends View {
  override template = template;
  override behaviorNames = ["NestedPageBehavior"];
  /**
   * HTML of the last rendering, against which `renderIfChanged` compares. It holds the template's
   * output, not the live page, so a loaded picture or an opened map does not count as a
   * difference.
   */
  private renderedHtml = "";
  private isRemovalNotified = false;

  constructor(
    private readonly KIV: Kiv,
    private readonly app: PatientsApp,
    private readonly reservation: Reservation,
    private readonly goBack: () => void,
  ) {
    super({ className: "qv-print" });
    // The `reservation_legacyid` field is used only if `legacyid` is empty.
    const { legacyid, reservation_legacyid } = reservation.attributes;
    // Sets a global variable for scripts that clinics add to the page.
    Object.assign(getPageGlobals(), { reservation_legacyid: empty(legacyid) ? reservation_legacyid : legacyid });
    // Methods that set fields on the reservation need not render themselves, since this listener
    // does it for them.
    this.listenTo(reservation, "change", () => this.renderIfChanged());
  }

  /**
   * Affects two things: the link back to an ongoing visit, and whether a failed refresh may be
   * reported as a removed appointment.
   */
  private get isJustBooked(): boolean {
    return this.app.lastReservationAdded?.get("resid") === this.reservation.get("resid");
  }

  /**
   * Looked up anew on each use, so the label in the template and the click both follow the current
   * state. Either may find no link.
   */
  private get ongoingAppointmentLink() {
    return getOngoingAppointmentLink(this.KIV, this.isJustBooked);
  }

  override data() {
    const { KIV, reservation } = this;
    const isChangedByOthers = KIV.isAdminLoggedIn() && canOnlyColleaguesChange(KIV, reservation.attributes);
    return {
      ...getPatientAppointmentValues(KIV, reservation),
      toVisit: this.ongoingAppointmentLink?.label,
      isChangedByOthers,
    };
  }

  /**
   * Renders the page only if its HTML would change, because rendering loses the focus. Most refreshes bring no changes.
   */
  private renderIfChanged(): void {
    // The values are built afresh, so a difference that comes from settings or a pending payment
    // also leads to rendering, once a change event arrives.
    if (template(this.data()) !== this.renderedHtml) this.render();
  }

  override events(): ViewEvents {
    const { KIV, reservation } = this;
    // The browser's own action is stopped before the handler runs, so a link is not followed even
    // if the handler throws.
    const preventDefaultAnd = (action: () => unknown) => (event: Event) => {
      event.preventDefault();
      action();
    };
    const fields = reservation.attributes;
    const openCustomButtonLink: ViewEvents[string] = (_, target) => {
      // The appointment's id comes from the nearest enclosing element that carries one, and the
      // button's own id serves as its name. Hence the ids in the template must equal the names of
      // the custom buttons. Without such an element the click does nothing.
      const reservationElement = target.closest<HTMLElement>("[data-model-id]");
      if (reservationElement)
        this.app.openReservationCustomButton(reservationElement.dataset.modelId ?? "", target.id as CustomButtonName);
    };
    return {
      "click #reservations_BackBtn": preventDefaultAnd(this.goBack),
      "click #back-to-visit": () => this.ongoingAppointmentLink?.open(),
      "click #print": () => this.print(),
      "click #linkCloseMap": preventDefaultAnd(() => this.showMap(false)),
      "click #linkOpenMap": preventDefaultAnd(() => this.showMap(true)),
      "click #checkinButton": () => this.checkIn(),
      "click #to-prescriptions": preventDefaultAnd(() =>
        KIV.changePage("prescriptions", addPatientToRoute("prescriptions", { userid: getPatientId(KIV, fields) })),
      ),
      "click #reservationCustomButton": openCustomButtonLink,
      "click #reservationCustomButton2": openCustomButtonLink,
      "click #goToProfilePayment": preventDefaultAnd(() => KIV.changePage("profile", "profile/payment_method")),
      "click #goToLogin": preventDefaultAnd(() => KIV.changePage("login")),
      "click #download_apple_wallet": () => addToWallet(KIV, fields),
      "click #download_ics": preventDefaultAnd(() => this.addToCalendar()),
      "click #open-map-app": preventDefaultAnd(() =>
        openRightMap(KIV, fields.latitude ?? "", fields.longitude ?? "", this.formatAddress()),
      ),
      "click #goToArea": (event, { dataset }) => {
        event.preventDefault();
        KIV.goToLocationDetails(dataset.areaid ?? "", "patients");
      },
      "click .js-download-app-ios": () => this.openStore("appleAppLink"),
      "click .js-download-app-android": () => this.openStore("androidAppLink"),
    };
  }

  override onRender(): void {
    // Stored on every rendering, whatever caused it, because an old value would make the next
    // comparison wrong.
    this.renderedHtml = template(this.data());
    // The first rendering comes before the view is shown, so these parts are left to `onShow`.
    // Later renderings replace the elements and must load the parts again here.
    if (this.isShown) this.loadMapAndCheckinParts();
  }

  override onShow(): void {
    const { KIV } = this;
    KIV.trigger("showBack", true, this.goBack, this);
    if (!KIV.isLoggedIn()) this.setHeaderControls("hidden");
    this.listenTo(KIV, "reservations:checkin:done", this.markCheckedIn);
    this.loadMapAndCheckinParts();
  }

  override onDestroy(): void {
    // Undoes what `onShow` did. The header lies outside this view, so its buttons would otherwise
    // stay hidden on the next page.
    if (!this.KIV.isLoggedIn()) this.setHeaderControls("");
  }

  /**
   * An empty string removes the inline style, so the stylesheet decides about visibility again.
   */
  private setHeaderControls(visibility: "hidden" | ""): void {
    for (const id of CONTROL_IDS_HIDDEN_FROM_VISITORS)
      document.getElementById(id)?.style.setProperty("visibility", visibility);
  }

  /** Completes the page with parts that need its width or a response: map, check-in code and check-in button. */
  private loadMapAndCheckinParts(): void {
    // None of the three calls is awaited, so a slow picture or position request does not hold up
    // the others.
    this.drawMap();
    this.loadCheckinPicture();
    this.showCheckinButtonIfNear();
  }

  /**
   * Fetches the appointment before printing, because the page may be old. If the start or status has changed, shows a
   * warning instead of printing, so that staff read the page again.
   */
  private async print(): Promise<void> {
    const { KIV, reservation } = this;
    // The copy keeps what the user has been reading. `replaceFields` changes the reservation
    // itself, so without the copy the comparison below would set the new fields against
    // themselves.
    const printedFields = { ...reservation.attributes };
    // Visitors print without fetching. Both sides of the comparison then hold the same fields.
    if (KIV.isLoggedIn()) {
      const latestFields = await refetchAppointment(KIV, printedFields.resid ?? "");
      // Without an answer, or if the user has left the page meanwhile, nothing is printed.
      if (!latestFields || !this.isShown) return;
      // Must come before the comparison. It also updates the page, so the warning appears over the
      // new details and a second click can print them.
      this.replaceFields(latestFields);
    }
    if (hasSameStartAndStatus(printedFields, reservation.attributes)) window.print();
    else KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Print Changed") });
  }

  /** Fetches the appointment again. Returns whether the page is up to date. */
  async refresh(isLatest = () => true): Promise<boolean> {
    const { KIV, reservation } = this;
    // Visitors send no request, and their page counts as up to date.
    if (!KIV.isLoggedIn()) return true;
    const response = await fetchUncachedReservation(KIV, reservation.get("resid") ?? "");
    // If the page was left or a newer refresh has taken over, the answer is not written to the
    // record. The result still tells whether the request succeeded.
    if (!this.isShown || !isLatest()) return response?.result === "OK";
    if (response?.result === "OK" && response.return) {
      this.replaceFields(response.return);
      return true;
    }
    // An error without a code means that the appointment was removed. An error with a code has other reasons, such as
    // an expired session. Some staff may also book appointments that they may not read.
    const isRemoved = response?.result === "ERROR" && !response.exception && !this.isJustBooked;
    // Warns only once, although the page refreshes every half minute.
    if (isRemoved && !this.isRemovalNotified) {
      this.isRemovalNotified = true;
      KIV.execute("KIV:alert", { type: "warning", msg: t("Reservation Not Available") });
    }
    // Reached after any failed answer, including those that gave no warning. The fields on the
    // page stay as they were.
    return false;
  }

  /** Replaces all fields. Fields that the platform leaves out are emptied. */
  private replaceFields(fields: ReservationFields): void {
    // The id is kept aside and set last, so it survives even an answer without one.
    const { resid, ...previousFields } = this.reservation.attributes;
    // Setting only the new fields would leave old ones behind. If the record has a `notice` and
    // the answer has none, `notice` becomes `undefined` here. Fields that the answer does contain
    // then overwrite their emptied entries. Both happen in a single `set`.
    const emptyFields = Object.fromEntries(Object.keys(previousFields).map((name) => [name, undefined]));
    this.reservation.set({ ...emptyFields, ...fields, resid });
  }

  /**
   * Without a street address the result is empty, even if the city is known. With "Main Street 1",
   * no city, "8010" and "AT" it is "Main Street 1, 8010, AT".
   */
  private formatAddress(): string {
    const { address, city, cp, country } = this.reservation.attributes;
    return empty(address) ? "" : [address, city, cp, country].filter((part) => !empty(part)).join(", ");
  }

  private showMap(isVisible: boolean): void {
    const { TM } = this.KIV;
    const [openLink, closeLink, container] = ["linkOpenMap", "linkCloseMap", "google-static-map-container"].map((id) =>
      this.find(`#${id}`),
    );
    TM.updateVisibility(
      isVisible
        ? { show: [container, closeLink], hide: [openLink] }
        : { show: [openLink], hide: [container, closeLink] },
    );
    // Drawn only after the visibility has been updated, because the width is taken from the
    // closing link, and an element that is not displayed has a width of 0.
    if (isVisible) this.drawMap();
  }

  private drawMap(): void {
    const map = this.find("#google-static-map");
    const width = this.find("#linkCloseMap")?.offsetWidth ?? 0;
    const { latitude, longitude } = this.reservation.attributes;
    const key = this.KIV.config.getGoogleStaticMapAPIKey();
    // If the page has no map element, this is falsy as well, and the container is hidden in the
    // same way as without a map address.
    const mapUrl = map && getStaticMapUrl({ key, latitude, longitude, width, height: MAP_HEIGHT_PX });
    const container = this.find("#google-static-map-container");
    if (container) container.hidden = !mapUrl;
    // Hides the links that open and close the map if there is no map.
    this.find(".qv-print__place")?.classList.toggle("qv-print__place--bare", !mapUrl);
    if (map && mapUrl) Object.assign(map.style, { width: `${width}px`, backgroundImage: `url("${mapUrl}")` });
  }

  private async loadCheckinPicture(): Promise<void> {
    // The elements are looked up before the wait, so the answer goes to those of the rendering
    // that asked for it. A later rendering starts its own request for its own elements.
    const [picture, loader] = [
      this.find<HTMLImageElement>("#checkincode_image"),
      this.find("#checkincode_image_loader"),
    ];
    const pictureUrl = await fetchCheckinCodeImage(picture?.dataset.address);
    // Without a picture the loader stays visible and the image stays hidden.
    if (!picture || !loader || !pictureUrl) return;
    picture.src = pictureUrl;
    picture.hidden = false;
    loader.hidden = true;
  }

  private async showCheckinButtonIfNear(): Promise<void> {
    const button = this.find("#checkinButtonArea");
    const fields = this.reservation.attributes;
    // The order saves work: the device's position is requested last, and only if the button exists
    // and the appointment can be checked in today.
    if (!button || !canCheckInToday(this.KIV, fields) || !(await isNearLocation(this.KIV, fields))) return;
    button.classList.remove("qv-hide");
    // Once the button appears, the nested check-in part is hidden, so that the page does not offer
    // both.
    this.find("#checkinNested")?.classList.add("qv-hide");
  }

  /**
   * An arrow function, because it is handed to `listenTo` without its object and still needs this
   * view. Ids are compared as text, since the sender may use a number.
   */
  private readonly markCheckedIn = (resid: Id): void => {
    if (String(resid) === String(this.reservation.get("resid"))) this.reservation.setAsCheckedIn();
  };

  private async checkIn(): Promise<void> {
    const { KIV } = this;
    const { resid, checkin_code, resourceName, checkin_info } = this.reservation.attributes;
    const button = this.find<HTMLButtonElement>("#checkinButton");
    // Prevents a second check-in while the first is running. The button is enabled again only if
    // the call rejects.
    if (button) button.disabled = true;
    // The code is passed under two names, `checkin_code` and `checkinCode`, with the same value.
    const data = { resid: resid ?? "", checkin_code, checkinCode: checkin_code, resourceName, checkin_info };
    const page: CheckinPageOptions = {
      subjectName: getAppointmentNameWithTime(KIV, this.reservation.attributes),
      show: notifyIfFailed,
      onCheckedIn: (info) => {
        // Set silently so that this step alone does not trigger the change listener. It comes
        // before `setAsCheckedIn`, so a rendering caused by that call already finds the new
        // information. Without `info` the earlier value stays.
        if (info) this.reservation.set({ checkin_info: info as typeof checkin_info }, { silent: true });
        this.reservation.setAsCheckedIn();
      },
    };
    await KIV.callCheckin(data, page).catch(() => {
      if (button) button.disabled = false;
    });
  }

  private async addToCalendar(): Promise<void> {
    const { KIV } = this;
    KIV.TM.blockLoading();
    // The name without `this` is the imported function, not this method. A rejection without a
    // value is logged but brings no alert. Because the rejection is caught here, the loading block
    // below is lifted after a failure too.
    await addToCalendar(KIV, this.reservation.attributes, this.formatAddress()).catch((failure) => {
      KIV.log(failure);
      if (failure) KIV.execute("KIV:alert:danger", { msg: t("Something Went Wrong") });
    });
    KIV.TM.unblockLoading();
  }

  private openStore(setting: "appleAppLink" | "androidAppLink"): void {
    const storeUrl = this.KIV.config.getInstanceConfig(setting);
    // Nothing opens if the clinic has no link for this store. With `noopener` the opened page gets
    // no reference to this window.
    if (storeUrl) window.open(storeUrl, "_blank", "noopener");
  }
}
