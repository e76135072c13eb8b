/*
 * Draws one appointment from a template and keeps the page in step with the reservation model: a
 * change of the model leads to a redraw, which renders only if the markup would differ. Rendering
 * and showing both lead to complete(), which adds the map, the check-in picture and the check-in
 * button. Printing and refreshing read the appointment from the platform and pass the answer
 * through takeOver(), so the same change event updates the page. A check-in, whether started here
 * or announced through the app's events, ends in the model as well.
 */
import { faArrowLeft, faChevronDown, faChevronRight, faChevronUp, faQrcode } from "@fortawesome/free-solid-svg-icons";
import { staticMapAddress } from "../../../core/config/maps-script.ts";
import type { CheckinPage } from "../../../core/device/checkin.ts";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { tellFailure } from "../../../core/page/ledger.ts";
import { pageGlobals } from "../../../core/start/globals.ts";
import { t } from "../../../phrases/translator.ts";
import { aboutVisit } from "../../../records/about-visit.ts";
import { addToCalendar, addToWallet } from "../../../records/appointment-files.ts";
import { fetchCodePicture } from "../../../records/checkin-code.ts";
import type { CustomButton } from "../../../records/custom-buttons.ts";
import type { Reservation } from "../../../records/reservation.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { patientOf } from "../../../records/reservation-patient.ts";
import { readReservation } from "../../../records/reservation-requests.ts";
import { View, type ViewEvents } from "../../../screen/index.ts";
import { openRightMap } from "../../../services/navigation-apps.ts";
import { currentAppointment, standsAsRead } from "../../../shell/current-appointment.ts";
import { registerIcons } from "../../../shell/icons.ts";
import { isForOthersToChange } from "../../../staff/rights.ts";
import { wayToVisit } from "../../../staff/visit-under-way.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { routeForSamePerson } from "../../../visit/visit.ts";
import type { PatientsApp } from "../module.ts";
import { isAtPlace, isCheckinDay } from "./check-in.ts";
import { printValues } from "./values.ts";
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
 * Merges into the app's event map, so that the listener in onShow is typed. The tuple lists the
 * arguments that come with the event.
 */
declare module "../../../core/kiv.ts" {
  interface AppEvents {
    "reservations:checkin:done": [resid: Id];
  }
}

const MAP_HEIGHT = 250;
/** Not for visitors, who have come from a booking and can only sign in. */
const HEADER_CONTROLS = ["changeSearch", "changeSearchNested"];

/** One appointment for the front desk: to read, to print, and to check in. */
export class PrintView extends View {
  override template = template;
  override behaviors = ["NestedPageBehavior"];
  /**
   * Markup of the last render, kept as a string so that redraw can compare it with what the
   * template would give now.
   */
  private drawn = "";
  /**
   * Set once refresh has reported the appointment as gone. Nothing in this class sets it back, so
   * the warning appears once for each view.
   */
  private isGone = false;

  constructor(
    private readonly KIV: Kiv,
    private readonly app: PatientsApp,
    private readonly reservation: Reservation,
    private readonly goBack: () => void,
  ) {
    super({ className: "qv-print" });
    // legacyid wins where it is filled, and reservation_legacyid steps in only where it is empty.
    // The result is written when the view is built, so a view built later overwrites it.
    const { legacyid, reservation_legacyid } = reservation.attributes;
    // For the clinics' own scripts around the page.
    Object.assign(pageGlobals(), { reservation_legacyid: empty(legacyid) ? reservation_legacyid : legacyid });
    // Callers only set attributes on the model and need not render. A silent set is the exception,
    // as in checkIn.
    this.listenTo(reservation, "change", () => this.redraw());
  }

  /**
   * With nothing booked, the left side is undefined, which does not match a reservation that has a
   * resid.
   */
  private get isJustBooked(): boolean {
    return this.app.lastReservationAdded?.get("resid") === this.reservation.get("resid");
  }

  /**
   * Worked out anew at each access: data() takes the label when drawing, while the click handler
   * opens what applies at the moment of the click.
   */
  private get toVisit() {
    return wayToVisit(this.KIV, this.isJustBooked);
  }

  /**
   * Also run by redraw and onRender just to get the markup for comparison, so it runs more often
   * than the page is drawn and must stay free of side effects.
   */
  override data() {
    const { KIV, reservation } = this;
    const isChangedByOthers = KIV.isAdminLoggedIn() && isForOthersToChange(KIV, reservation.attributes);
    return { ...printValues(KIV, reservation), toVisit: this.toVisit?.label, isChangedByOthers };
  }

  /** The platform mostly tells nothing new of what was just booked, and a page that is drawn anew loses the focus. */
  private redraw(): void {
    // Compares the template's output, not the attributes: a changed field that the page does not
    // show leaves the elements alone, along with what complete() has done to them.
    if (template(this.data()) !== this.drawn) this.render();
  }

  override events(): ViewEvents {
    const { KIV, reservation } = this;
    // Stops the browser's own reaction before the action runs, so that it stays stopped even if
    // the action throws.
    const link = (action: () => unknown) => (event: Event) => {
      event.preventDefault();
      action();
    };
    const fields = reservation.attributes;
    // The clicked element's id says which custom button it is, and the closest ancestor with a
    // model id says which appointment it belongs to. Without such an ancestor nothing happens.
    const openCustom: ViewEvents[string] = (_, target) => {
      const owner = target.closest<HTMLElement>("[data-model-id]");
      if (owner) this.app.openReservationCustomButton(owner.dataset.modelId ?? "", target.id as CustomButton);
    };
    return {
      "click #reservations_BackBtn": link(this.goBack),
      "click #back-to-visit": () => this.toVisit?.open(),
      "click #print": () => this.print(),
      "click #linkCloseMap": link(() => this.showMap(false)),
      "click #linkOpenMap": link(() => this.showMap(true)),
      "click #checkinButton": () => this.checkIn(),
      "click #to-prescriptions": link(() =>
        KIV.changePage("prescriptions", routeForSamePerson("prescriptions", { userid: patientOf(KIV, fields) })),
      ),
      "click #reservationCustomButton": openCustom,
      "click #reservationCustomButton2": openCustom,
      "click #goToProfilePayment": link(() => KIV.changePage("profile", "profile/payment_method")),
      "click #goToLogin": link(() => KIV.changePage("login")),
      "click #download_apple_wallet": () => addToWallet(KIV, fields),
      "click #download_ics": link(() => this.addToCalendar()),
      "click #open-map-app": link(() =>
        openRightMap(KIV, fields.latitude ?? "", fields.longitude ?? "", this.address()),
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
    this.drawn = template(this.data());
    // A render after the page is shown replaces the elements that complete() has filled, so it has
    // to run again. Before that, the step is left to onShow, because the map needs a width that
    // exists only in the page.
    if (this.isShown) this.complete();
  }

  override onShow(): void {
    const { KIV } = this;
    KIV.trigger("showBack", true, this.goBack, this);
    if (!KIV.isLoggedIn()) this.setHeaderControls("hidden");
    // The event can concern another appointment, so markCheckedIn compares the resid first.
    this.listenTo(KIV, "reservations:checkin:done", this.markCheckedIn);
    this.complete();
  }

  override onDestroy(): void {
    if (!this.KIV.isLoggedIn()) this.setHeaderControls("");
  }

  /**
   * Looks in the whole document instead of within the view, and skips controls that are not there.
   * What onShow hides here, onDestroy has to give back.
   */
  private setHeaderControls(visibility: "hidden" | ""): void {
    for (const id of HEADER_CONTROLS) document.getElementById(id)?.style.setProperty("visibility", visibility);
  }

  /** What takes the page's width or an answer from elsewhere. */
  private complete(): void {
    // The last two are asynchronous and not awaited, so they may finish in either order. Each step
    // looks up its own elements, which lets all three run again after a new render.
    this.drawMap();
    this.drawCheckinPicture();
    this.offerCheckin();
  }

  /** Reads it afresh: the list that it comes from may be old, and the patient goes home with the paper. */
  private async print(): Promise<void> {
    const { KIV, reservation } = this;
    // A copy, taken before the wait, because takeOver changes the model's attributes. Without it,
    // the comparison below would set the new values against themselves.
    const shown = { ...reservation.attributes };
    if (KIV.isLoggedIn()) {
      const now = await currentAppointment(KIV, shown.resid ?? "");
      // Without an answer, or if the page was left during the wait, nothing is printed and the
      // model stays as it was.
      if (!now || !this.isShown) return;
      this.takeOver(now);
    }
    // Prints only if what the user saw still stands. Otherwise the page already shows the new
    // values, and the user is warned and can press print again. Without a login nothing was read,
    // so both sides hold the same values.
    if (standsAsRead(shown, reservation.attributes)) window.print();
    else KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Print Changed") });
  }

  /** Answers whether it shows the appointment as it is now. */
  async refresh(isLatest = () => true): Promise<boolean> {
    // The caller's isLatest is asked after the wait, so that an answer overtaken by a newer
    // request can be dropped. By default each answer counts as the latest.
    const { KIV, reservation } = this;
    if (!KIV.isLoggedIn()) return true;
    const answer = await readReservation(KIV, reservation.get("resid") ?? "");
    // A late answer is not written to the model, but the result still tells whether the reading
    // succeeded.
    if (!this.isShown || !isLatest()) return answer?.result === "OK";
    if (answer?.result === "OK" && answer.return) {
      this.takeOver(answer.return);
      return true;
    }
    // A code names another reason, such as a session that is over, and some staff may book what they may not read.
    const isGone = answer?.result === "ERROR" && !answer.exception && !this.isJustBooked;
    // Said once, though the page is read every half minute.
    if (isGone && !this.isGone) {
      this.isGone = true;
      KIV.execute("KIV:alert", { type: "warning", msg: t("Reservation Not Available") });
    }
    return false;
  }

  /** A field that the platform leaves out is off now. */
  private takeOver(now: ReservationFields): void {
    // Sets each known field to undefined unless the answer has it, in a single set call. With
    // resid 7, city A and cp 1 before, and an answer of city B alone, the model ends with resid 7,
    // city B and cp undefined. The resid comes last, so the answer cannot replace it.
    const { resid, ...before } = this.reservation.attributes;
    const off = Object.fromEntries(Object.keys(before).map((name) => [name, undefined]));
    this.reservation.set({ ...off, ...now, resid });
  }

  private address(): string {
    // Without a street address the result is empty, even if the city is known. Other empty parts
    // are skipped: with only cp missing, three parts are joined and no double comma appears.
    const { address, city, cp, country } = this.reservation.attributes;
    return empty(address) ? "" : [address, city, cp, country].filter((part) => !empty(part)).join(", ");
  }

  private showMap(isOpen: boolean): void {
    const { TM } = this.KIV;
    const [opener, closer, box] = ["linkOpenMap", "linkCloseMap", "google-static-map-container"].map((id) =>
      this.find(`#${id}`),
    );
    TM.updateVisibility(isOpen ? { show: [box, closer], hide: [opener] } : { show: [opener], hide: [box, closer] });
    // Has to follow the change of visibility: the map takes its width from the closing link, and
    // an element without layout has an offsetWidth of 0.
    if (isOpen) this.drawMap();
  }

  private drawMap(): void {
    const map = this.find("#google-static-map");
    const width = this.find("#linkCloseMap")?.offsetWidth ?? 0;
    const { latitude, longitude } = this.reservation.attributes;
    const key = this.KIV.config.getGoogleStaticMapAPIKey();
    // Without a map element there is no address either, so the container is hidden and the place
    // gets its bare style.
    const address = map && staticMapAddress({ key, latitude, longitude, width, height: MAP_HEIGHT });
    const box = this.find("#google-static-map-container");
    if (box) box.hidden = !address;
    // Without a map there is nothing to open or close.
    this.find(".qv-print__place")?.classList.toggle("qv-print__place--bare", !address);
    if (map && address) Object.assign(map.style, { width: `${width}px`, backgroundImage: `url("${address}")` });
  }

  private async drawCheckinPicture(): Promise<void> {
    // Looked up before the wait, so the answer goes to the elements it was requested for, even if
    // a render has replaced them since.
    const [picture, loader] = [
      this.find<HTMLImageElement>("#checkincode_image"),
      this.find("#checkincode_image_loader"),
    ];
    const found = await fetchCodePicture(picture?.dataset.address);
    if (!picture || !loader || !found) return;
    picture.src = found;
    picture.hidden = false;
    loader.hidden = true;
  }

  private async offerCheckin(): Promise<void> {
    const button = this.find("#checkinButtonArea");
    const fields = this.reservation.attributes;
    // The quick tests come first: the place is asked for only if the button exists and the day
    // fits.
    if (!button || !isCheckinDay(this.KIV, fields) || !(await isAtPlace(this.KIV, fields))) return;
    button.classList.remove("qv-hide");
    this.find("#checkinNested")?.classList.add("qv-hide");
  }

  /**
   * An arrow property keeps its `this` when handed to listenTo. Both ids are compared as strings,
   * so 12 and "12" match.
   */
  private readonly markCheckedIn = (resid: Id): void => {
    if (String(resid) === String(this.reservation.get("resid"))) this.reservation.setAsCheckedIn();
  };

  private async checkIn(): Promise<void> {
    const { KIV } = this;
    const { resid, checkin_code, resourceName, checkin_info } = this.reservation.attributes;
    const button = this.find<HTMLButtonElement>("#checkinButton");
    // Disabled before the call, so that a second click cannot start another check-in. Only a
    // rejected call enables it again.
    if (button) button.disabled = true;
    // The code is passed under both names, checkin_code and checkinCode.
    const data = { resid: resid ?? "", checkin_code, checkinCode: checkin_code, resourceName, checkin_info };
    const page: CheckinPage = {
      about: aboutVisit(KIV, this.reservation.attributes),
      show: tellFailure,
      onCheckedIn: (info) => {
        // Set silently and before the state, so that no redraw happens for the info alone and one
        // that follows the check-in already finds it.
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
    // Calls the imported function, not this method. The catch lets the code go on to
    // unblockLoading after a failure too. A rejection without a value is logged, but shows no
    // alert.
    await addToCalendar(KIV, this.reservation.attributes, this.address()).catch((failure) => {
      KIV.log(failure);
      if (failure) KIV.execute("KIV:alert:danger", { msg: t("Something Went Wrong") });
    });
    KIV.TM.unblockLoading();
  }

  private openStore(setting: "appleAppLink" | "androidAppLink"): void {
    const address = this.KIV.config.getInstanceConfig(setting);
    // Without a configured address the click does nothing. With noopener the new window gets no
    // reference to this one.
    if (address) window.open(address, "_blank", "noopener");
  }
}
