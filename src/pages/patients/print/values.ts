/*
 * Turns a reservation record into the one flat object that the print template draws. printValues
 * reads the record's fields once, hands them to small functions for texts, prices, place and
 * prescription, and spreads their results over the fields. Those functions take settings, stored
 * values and the login state from KIV. The order of the spreads matters, because a later key
 * replaces an earlier one of the same name.
 */
import type { Flag } from "../../../core/envelope.ts";
import { countryName } from "../../../core/formats/countries.ts";
import { formatClockTime } from "../../../core/formats/human-dates.ts";
import { isFree, mayShowPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { noteMarkup } from "../../../kit/clinic/note-markup.ts";
import { safeMarkup } from "../../../kit/markup.ts";
import { t } from "../../../phrases/translator.ts";
import { customButtonLabel, customButtons } from "../../../records/custom-buttons.ts";
import { visitWithOwnPayment } from "../../../records/own-payment.ts";
import { deadlineText } from "../../../records/payment-deadline.ts";
import { hasNumber, isBooked, keptPrescription } from "../../../records/prescription-search.ts";
import type { Reservation } from "../../../records/reservation.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  activityNotice,
  isAddressVisible,
  isPaymentPolicyVisible,
  preparationNotice,
  resourceNotice,
  serviceDescription,
} from "../../../records/reservation-notices.ts";
import { patientOf } from "../../../records/reservation-patient.ts";
import { onlinePriceRows } from "../../../records/reservation-payment.ts";
import { paymentDetails, priceRows } from "../../../records/reservation-price.ts";
import {
  isOnSiteReservation,
  isPaymentSettled,
  isRemoteMeetingReservation,
} from "../../../records/reservation-status.ts";
import { reservationStatusInfo } from "../../../records/reservation-status-info.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { plainCode } from "../../../utilities/text.ts";
import { isPaymentAwaited, openPaymentText } from "../appointments.ts";
import { checkinValues } from "./check-in.ts";

/**
 * Merges one more key into InstanceSettings for type checking only; it sets no value at run time.
 */
declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivShowReservationPrintButton: Flag;
  }
}

/**
 * Missing or empty markup becomes "", never null, so callers can test the result for truth.
 * printValues relies on this when it checks whether any text is present.
 */
const clean = (markup?: string | null): string => (markup && !empty(markup) ? safeMarkup(markup).__html : "");

/** Texts of the clinic, some for the screen and others for paper. */
function notices(KIV: Kiv, reservation: ReservationFields) {
  return {
    toShowReservationNotice: clean(serviceDescription(KIV, reservation)),
    toPrintReservationNotice: clean(activityNotice(KIV, reservation)),
    toShowResourceNotice: clean(resourceNotice(KIV, reservation)),
    toPrintResourceNotice: clean(reservation.notice),
    preparation: clean(preparationNotice(KIV, reservation)),
    insurance_instructions_for_appointment: clean(reservation.insurance_instructions_for_appointment),
  };
}

/**
 * The instance-wide text wins over the appointment's own, which is used only at a portal. Without
 * a login the result is empty, whatever is configured.
 */
function additionalInformation(KIV: Kiv, reservation: ReservationFields): string {
  if (!KIV.isLoggedIn()) return "";
  const general = KIV.config.getInstanceConfig("printReservationAdditionalInfo");
  if (general && !empty(general)) return clean(general);
  return KIV.config.isPortalInstance() ? clean(reservation.printReservationAdditionalInfo) : "";
}

/**
 * A free service gets no rows at all, so showPrice is false for it even if prices may be shown.
 * The rows are returned even when showPrice is false, so whoever draws them must check that flag
 * first.
 */
function prices(KIV: Kiv, reservation: ReservationFields) {
  const labels = { start: t("Kiv Total Price"), total: t("Total: price") };
  const known = visitWithOwnPayment(KIV, reservation);
  const rows = isFree(reservation.activityPrice)
    ? []
    : [...priceRows(KIV, known, labels), ...onlinePriceRows(KIV, known)];
  return { showPrice: mayShowPrice(KIV, reservation) && rows.length > 0, prices: rows };
}

function place(KIV: Kiv, reservation: ReservationFields) {
  const { address, city, region, country } = reservation;
  // Empty parts are dropped before joining, so a missing city leaves no double comma. The country
  // is tested before it is translated, as it may be undefined.
  const parts = [address, city, region, country && countryName(t(country))].filter((part) => part && !empty(part));
  const howItIsHeld = isRemoteMeetingReservation(reservation) ? t("Kiv Print By Video") : t("Kiv Print At Distance");
  // The patient takes the page home: an address on it is one to go to.
  const isRemote = !isOnSiteReservation(reservation) && !KIV.config.isSettingOn("alwaysShowAreaDetails");
  const hasAddress = isAddressVisible(KIV, reservation);
  // addressLine is filled even if the address must stay hidden; isAddressVisible is what tells the
  // template to leave it out. The map needs a visible address and can also be turned off by its
  // own setting.
  return {
    howItIsHeld: isRemote ? howItIsHeld : "",
    isAddressVisible: hasAddress,
    showMap: hasAddress && !KIV.config.isSettingOn("kivPrintPageHideMap"),
    isAreaEntityVisible: KIV.isSearchEntitiesVisible("areas"),
    addressLine: parts.join(", "),
  };
}

/**
 * Whether more can be booked with this patient's prescription, once something is. Staff look at other people's appointments,
 * too.
 */
function hasMorePrescribed(KIV: Kiv, reservation: ReservationFields): boolean {
  const search = keptPrescription(KIV);
  const { activities = [] } = search ?? {};
  // Requires at least one booked and one open service: flags 1 and 0 go on, while 0 and 0 or 1 and
  // 1 end here. An empty list ends here too, because some() is false for it.
  if (!search || !activities.some(isBooked) || activities.every(isBooked)) return false;
  // Only staff need the patient check below; for anyone else the kept prescription is enough.
  if (!KIV.isAdminLoggedIn()) return true;
  const { idnumber } = reservation;
  // Three outcomes: true or false if both id numbers are known, undefined if one is missing. Only
  // undefined lets the ?? below fall back to the patient who used the prescription first, so a
  // mismatch is final.
  const isOwner = search.user_idnumber && idnumber ? hasNumber({ idnumber }, search.user_idnumber) : undefined;
  const first = KIV.localStorage.get("prescriptionUsedFor");
  // The stored entry may belong to an earlier prescription, so its code must match the current one
  // before its userid counts. Ids are compared as strings, since one may be a number.
  const isFirst = plainCode(first?.code) === plainCode(search.prescription_code);
  return isOwner ?? (isFirst && String(first?.userid) === String(patientOf(KIV, reservation)));
}

/** What the template draws: the record's fields with these values over them. */
export function printValues(KIV: Kiv, record: Reservation) {
  const reservation = record.toJSON();
  const { isHiddenResource, is_machine, insuranceTitle, resource_face_img_link, area_face_img_link } = reservation;
  // Also decides the picture below: the resource's face if resources are shown, otherwise the
  // area's, each with its own default.
  const showResources =
    KIV.config.isSearchWidgetEnabled("resources") && !wholeNumber(isHiddenResource) && empty(is_machine);
  const picture = showResources
    ? resource_face_img_link || "doctor-avatar-default.svg"
    : area_face_img_link || "hospital-avatar-default.svg";
  const texts = notices(KIV, reservation);
  // Kept in a variable because it is spread into the result and also helps decide whether the
  // block of additional texts appears.
  const status = reservationStatusInfo(KIV, visitWithOwnPayment(KIV, reservation));
  // Addressed to patients without a stored payment method, so staff never get it. The banner value
  // is then false rather than an empty text.
  const asksForPaymentMethod =
    isPaymentPolicyVisible(KIV, reservation) &&
    empty(KIV.getLoggedUserDataField("user_payment")) &&
    !KIV.isAdminLoggedIn();
  // The raw fields must come first: placed later, they would bring back the unformatted startTime
  // and the unfiltered summary. A picture name without a slash is a bundled file and gets the
  // image base URL, so with "/img" the default becomes "/img/doctor-avatar-default.svg"; anything
  // with a slash is used unchanged. Custom buttons without a label are left out.
  return {
    ...reservation,
    startTime: formatClockTime(KIV, reservation.startTime),
    ...texts,
    ...prices(KIV, reservation),
    ...place(KIV, reservation),
    ...status,
    openPayment: openPaymentText(KIV, reservation),
    isPaymentAwaited: isPaymentAwaited(reservation),
    isPaidInAdvance: deadlineText(KIV, reservation) !== "",
    ...checkinValues(KIV, reservation),
    picture: picture.includes("/") ? picture : `${KIV.config.getKivImageBaseUrl()}/${picture}`,
    showResources,
    showInsurance: KIV.config.isSearchWidgetEnabled("insurances") && !empty(insuranceTitle),
    summary: reservation.summary ? noteMarkup(reservation.summary) : "",
    show_appointment_addoons_div:
      !empty(reservation.summary) || !empty(status.reservation_status) || Object.values(texts).some(Boolean),
    printReservationAdditionalInfo: additionalInformation(KIV, reservation),
    ot_printReservationAdditionalInfo: clean(reservation.ot_printReservationAdditionalInfo),
    addPaymentMethodBanner: asksForPaymentMethod && t("Add Payment Method Banner"),
    searchByPrescription: hasMorePrescribed(KIV, reservation),
    customButtons: customButtons
      .map((name) => ({ name, label: customButtonLabel(KIV, name, reservation) }))
      .filter(({ label }) => label),
    payment_info: paymentDetails(reservation)?.info,
    isPaymentSettled: isPaymentSettled(reservation),
    lang: KIV.config.get("lang"),
  };
}
