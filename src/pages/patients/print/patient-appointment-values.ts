/*
 * Turns one reservation record into the flat set of values that the appointment template reads.
 * Small helpers each prepare one subject, such as notices, prices, place or prescription, and
 * `getPatientAppointmentValues` merges their results over the reservation's own fields. Clinic
 * markup passes through `sanitizeNotice` on the way. Prices and status are computed with a pending
 * payment applied, so that both tell the same story. Besides the reservation, the results depend
 * on the login, the clinic's settings and the device's storage, so the same record can give
 * different values for staff, patients and visitors.
 */
import { getCountryName } from "../../../core/formats/countries.ts";
import { formatClockTime } from "../../../core/formats/human-dates.ts";
import { canShowPrice, isZeroOrMissingPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Flag } from "../../../core/platform-data.ts";
import { createNoteHtml } from "../../../kit/clinic/create-note-html.ts";
import { sanitizeClinicHtml } from "../../../kit/sanitize-html.ts";
import { applyPendingPaymentToAppointment } from "../../../records/apply-pending-payment.ts";
import { CUSTOM_BUTTON_NAMES, getCustomButtonLabel } from "../../../records/custom-buttons.ts";
import { getPaymentDeadlineSentence } from "../../../records/payment-deadline.ts";
import {
  findEnteredPrescription,
  hasMatchingIdNumber,
  isPrescribedServiceBooked,
} from "../../../records/prescription-search.ts";
import type { Reservation } from "../../../records/reservation.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  getPatientServiceDescription,
  getPreparationNotice,
  getServiceDescription,
  isAddressVisible,
  isPaymentMethodNoticeVisible,
  resourceNotice,
} from "../../../records/reservation-notices.ts";
import { getPatientId } from "../../../records/reservation-patient.ts";
import { getOnlinePriceRows } from "../../../records/reservation-payment.ts";
import { getPaymentDetails, getPriceRows } from "../../../records/reservation-price.ts";
import {
  isOnSiteReservation,
  isPaymentReceivedOrRefunded,
  isRemoteMeetingReservation,
} from "../../../records/reservation-status.ts";
import { createReservationStatusInfo } from "../../../records/reservation-status-info.ts";
import { getTranslationLanguage, t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { normalizeCode } from "../../../utilities/text.ts";
import { getPaymentNotice, isOnlinePaymentPending } from "../appointment-item.ts";
import { getCheckinValues } from "./check-in.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivShowReservationPrintButton: Flag;
  }
}

/**
 * Missing or empty markup gives an empty string, never null. `getPatientAppointmentValues` relies
 * on this when it tests whether any notice has text.
 */
const sanitizeNotice = (markup?: string | null): string =>
  markup && !empty(markup) ? sanitizeClinicHtml(markup).__html : "";

/** Returns the clinic's notices as sanitized HTML. The screen and the printed page have different texts. */
function getNoticeValues(KIV: Kiv, reservation: ReservationFields) {
  // Each value added here also counts as a notice when the caller decides whether to show the
  // block of additions, so only texts belong in this object.
  return {
    toShowReservationNotice: sanitizeNotice(getServiceDescription(KIV, reservation)),
    toPrintReservationNotice: sanitizeNotice(getPatientServiceDescription(KIV, reservation)),
    toShowResourceNotice: sanitizeNotice(resourceNotice(KIV, reservation)),
    toPrintResourceNotice: sanitizeNotice(reservation.notice),
    preparation: sanitizeNotice(getPreparationNotice(KIV, reservation)),
    insurance_instructions_for_appointment: sanitizeNotice(reservation.insurance_instructions_for_appointment),
  };
}

function getAdditionalInformation(KIV: Kiv, reservation: ReservationFields): string {
  // Visitors who are not logged in get no additional information.
  if (!KIV.isLoggedIn()) return "";
  const clinicText = KIV.config.getInstanceConfig("printReservationAdditionalInfo");
  // The clinic's own text comes first. The text in the reservation is a fallback that is used on
  // portal instances only.
  if (clinicText && !empty(clinicText)) return sanitizeNotice(clinicText);
  return KIV.config.isPortalInstance() ? sanitizeNotice(reservation.printReservationAdditionalInfo) : "";
}

function getPriceValues(KIV: Kiv, reservation: ReservationFields) {
  const labels = { listPrice: t("Kiv Total Price"), total: t("Total: price") };
  // The pending payment matters for the rows only. Whether there is a price at all, and whether it
  // may be shown, is decided from the reservation as it came.
  const reservationWithPayment = applyPendingPaymentToAppointment(KIV, reservation);
  // A zero or missing price drops the online price rows too, and with no rows `showPrice` is
  // false, even where prices may be shown.
  const displayedRows = isZeroOrMissingPrice(reservation.activityPrice)
    ? []
    : [...getPriceRows(KIV, reservationWithPayment, labels), ...getOnlinePriceRows(KIV, reservationWithPayment)];
  return { showPrice: canShowPrice(KIV, reservation) && displayedRows.length > 0, prices: displayedRows };
}

function getLocationValues(KIV: Kiv, reservation: ReservationFields) {
  // Empty parts are left out before joining, so no stray commas appear. With the address "Main
  // Street 1", the city "Graz", no region and no country, the line is "Main Street 1, Graz".
  const { address, city, region, country } = reservation;
  const addressParts = [address, city, region, country && getCountryName(t(country))].filter(
    (part) => part && !empty(part),
  );
  const remoteText = isRemoteMeetingReservation(reservation) ? t("Kiv Print By Video") : t("Kiv Print At Distance");
  // Tells patients that the appointment is remote. Otherwise they might go to the clinic, because they take the printed
  // page along.
  const isRemote = !isOnSiteReservation(reservation) && !KIV.config.isSettingOn("alwaysShowAreaDetails");
  // The map needs a visible address, so hiding the address hides the map as well, whatever the map
  // setting says.
  const hasAddress = isAddressVisible(KIV, reservation);
  return {
    howItIsHeld: isRemote ? remoteText : "",
    isAddressVisible: hasAddress,
    showMap: hasAddress && !KIV.config.isSettingOn("kivPrintPageHideMap"),
    isAreaEntityVisible: KIV.isSearchEntitiesVisible("areas"),
    addressLine: addressParts.join(", "),
  };
}

/**
 * Checks whether some services of the patient's prescription are booked and others are not. For staff, the prescription
 * must also belong to this patient, because they look at other people's appointments too.
 */
function hasPartlyBookedPrescription(KIV: Kiv, reservation: ReservationFields): boolean {
  const prescription = findEnteredPrescription(KIV);
  const { activities = [] } = prescription ?? {};
  // With three services of which one is booked, the check goes on. With none or all three booked
  // it ends here, and so does a prescription without services, because `some` is false for an
  // empty list.
  if (!prescription || !activities.some(isPrescribedServiceBooked) || activities.every(isPrescribedServiceBooked))
    return false;
  // Patients and visitors need no check of ownership. The steps below are for staff.
  if (!KIV.isAdminLoggedIn()) return true;
  const { idnumber } = reservation;
  // Has three outcomes: true or false when both id numbers are known, and `undefined` when one is
  // missing. Only `undefined` lets the `??` below fall back to the stored first use, so a mismatch
  // of id numbers is final.
  const isOwner =
    prescription.user_idnumber && idnumber ? hasMatchingIdNumber({ idnumber }, prescription.user_idnumber) : undefined;
  // The fallback compares both the code and the patient stored with it. The same code stored for
  // another patient does not count.
  const firstUse = KIV.localStorage.get("prescriptionPatient");
  const isFirstUseOfCode = normalizeCode(firstUse?.code) === normalizeCode(prescription.prescription_code);
  return isOwner ?? (isFirstUseOfCode && String(firstUse?.userid) === String(getPatientId(KIV, reservation)));
}

/** Returns the values for the template: the appointment's fields, some of them replaced, and further values. */
export function getPatientAppointmentValues(KIV: Kiv, record: Reservation) {
  const reservation = record.toJSON();
  const { isHiddenResource, is_machine, insuranceTitle, resource_face_img_link, area_face_img_link } = reservation;
  // Resources are shown only if their search field is enabled and this one is neither hidden nor a
  // machine. The same decision picks the picture, so a hidden resource's photo is not used.
  const showResources =
    KIV.config.isSearchWidgetEnabled("resources") && !toInteger(isHiddenResource) && empty(is_machine);
  // The default names contain no slash, so the image base address is put before them further down.
  // A link that contains a slash is used unchanged.
  const picture = showResources
    ? resource_face_img_link || "doctor-avatar-default.svg"
    : area_face_img_link || "hospital-avatar-default.svg";
  const texts = getNoticeValues(KIV, reservation);
  const status = createReservationStatusInfo(KIV, applyPendingPaymentToAppointment(KIV, reservation));
  // Staff never get this banner, nor does a user who already has a payment method. In those cases
  // `addPaymentMethodBanner` is false instead of a text.
  const needsPaymentMethod =
    isPaymentMethodNoticeVisible(KIV, reservation) &&
    empty(KIV.getLoggedUserDataField("user_payment")) &&
    !KIV.isAdminLoggedIn();
  // The order of the entries matters, because later ones replace earlier ones of the same name.
  // The reservation's fields come first, so that the formatted `startTime`, the `summary` as HTML
  // and the sanitized notices take the place of the raw ones. Moving the first spread down would
  // bring the raw values back. Custom buttons without a label are left out of the list.
  return {
    ...reservation,
    startTime: formatClockTime(KIV, reservation.startTime),
    ...texts,
    ...getPriceValues(KIV, reservation),
    ...getLocationValues(KIV, reservation),
    ...status,
    openPayment: getPaymentNotice(KIV, reservation),
    isPaymentAwaited: isOnlinePaymentPending(reservation),
    isPaidInAdvance: getPaymentDeadlineSentence(KIV, reservation) !== "",
    ...getCheckinValues(KIV, reservation),
    picture: picture.includes("/") ? picture : `${KIV.config.getKivImageBaseUrl()}/${picture}`,
    showResources,
    showInsurance: KIV.config.isSearchWidgetEnabled("insurances") && !empty(insuranceTitle),
    summary: reservation.summary ? createNoteHtml(reservation.summary) : "",
    show_appointment_addoons_div:
      !empty(reservation.summary) || !empty(status.reservation_status) || Object.values(texts).some(Boolean),
    printReservationAdditionalInfo: getAdditionalInformation(KIV, reservation),
    ot_printReservationAdditionalInfo: sanitizeNotice(reservation.ot_printReservationAdditionalInfo),
    addPaymentMethodBanner: needsPaymentMethod && t("Add Payment Method Banner"),
    searchByPrescription: hasPartlyBookedPrescription(KIV, reservation),
    customButtons: CUSTOM_BUTTON_NAMES.map((name) => ({
      name,
      label: getCustomButtonLabel(KIV, name, reservation),
    })).filter(({ label }) => label),
    payment_info: getPaymentDetails(reservation)?.info,
    isPaymentSettled: isPaymentReceivedOrRefunded(reservation),
    lang: getTranslationLanguage(KIV.config.get("lang")),
  };
}
