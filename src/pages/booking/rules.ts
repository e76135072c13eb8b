import { ANALYTICS_EVENTS, AnalyticsSender } from "../../core/device/analytics.ts";
import { canShowPrice, type PriceOrDescription, sumInCents, toCents } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import { goBackToList } from "../../core/navigation/return-route.ts";
import { getNestedItems } from "../../core/platform-data.ts";
import { hasMatchingIdNumber } from "../../records/prescription-search.ts";
import { isOnlinePaymentBarred } from "../../records/reservation-payment.ts";
import { isPaymentCompulsory as isReservationPaymentCompulsory } from "../../records/reservation-status.ts";
import { getAreaConfiguration } from "../../scheduling/area-configuration.ts";
import { getPrescriptionFields } from "../../scheduling/deferred/build-request.ts";
import type { Availability } from "../../scheduling/slot.ts";
import type { AvailabilitiesState, BookingMode, SearchCriteria } from "../../scheduling/store/index.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { formatNestedQuery } from "../../utilities/nested-query.ts";
import { toInteger } from "../../utilities/numbers.ts";
import type { ReservationRequest } from "./requests.ts";
import "./settings.ts";

export const isPaymentCompulsory = ({ payment_required }: Pick<Availability, "payment_required">): boolean =>
  isReservationPaymentCompulsory({ payment_required });

export const isPriceVisible = (
  KIV: Kiv,
  slot: Pick<Availability, "activityPrice" | "insurance_isHiddenPrice">,
): boolean => toCents(slot.activityPrice) > 0 && canShowPrice(KIV, slot);

export const isPaymentEnabled = (KIV: Kiv, { payment_required }: Availability): boolean =>
  toInteger(payment_required) !== KIV.constants.PAYMENT_OFF;

export const acceptsCoupons = ({ coupon }: Availability): boolean => toInteger(coupon) !== 0;

/**
 * Whether the summary shows a payment section for this slot. A plain prepayment leaves nothing to explain or choose.
 */
export function hasPaymentOptions(KIV: Kiv, slot: Availability): boolean {
  const isPayable = !KIV.isAdminLoggedIn() && isPriceVisible(KIV, slot) && isPaymentEnabled(KIV, slot);
  const isPlainPrepayment =
    isPaymentCompulsory(slot) && empty(slot.discount) && empty(slot.surcharges) && !acceptsCoupons(slot);
  return isPayable && !isPlainPrepayment && !isOnlinePaymentBarred(KIV);
}

export const canUseCoupon = (KIV: Kiv, isMultiple: boolean, [slot]: readonly Availability[]): boolean =>
  !isMultiple && slot !== undefined && acceptsCoupons(slot) && hasPaymentOptions(KIV, slot);

/** Whether the slot has an online price with a discount or surcharges. */
export const hasOnlinePriceDetails = (slot: Availability): boolean =>
  (!empty(slot.surcharges) || !empty(slot.discounted_amount)) &&
  !realEmpty(slot.online_activityPrice) &&
  Number(slot.online_activityPrice) >= 0;

export const canSpecifyContacts = (KIV: Kiv): boolean =>
  !KIV.isAdminLoggedIn() ||
  !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_specify_comunication_contancts_on_booking"));

/**
 * Whether the email address of a booking is also saved in the profile. This only happens if patients book for
 * themselves and have no address yet.
 */
export const isEmailSavedInProfile = (KIV: Kiv, userid: unknown): boolean =>
  !KIV.linkSession && String(userid) === String(KIV.getLoggedUserId()) && empty(KIV.getLoggedUserDataField("email"));

/** Whether the patient has to save a payment card before booking without payment. */
export const isPaymentMethodRequired = (KIV: Kiv, slot: Availability): boolean =>
  !KIV.isAdminLoggedIn() &&
  !empty(slot.payment_method_required) &&
  empty(KIV.getLoggedUserDataField("user_payment")) &&
  !isPaymentCompulsory(slot);

/** Whether this booking must wait until the patient has saved a payment card. */
export const isPaymentCardMissing = (
  KIV: Kiv,
  {
    isMultiple,
    bookingMode,
    selectedAvailabilities: [slot],
  }: Pick<AvailabilitiesState, "isMultiple" | "bookingMode" | "selectedAvailabilities">,
): boolean => !isMultiple && bookingMode === "BOOK" && slot !== undefined && isPaymentMethodRequired(KIV, slot);

export function getInitialBookingMode(KIV: Kiv, isMultiple: boolean, [slot]: readonly Availability[]): BookingMode {
  if (isMultiple || !slot || isOnlinePaymentBarred(KIV)) return "BOOK";
  // Returns "PAY" for a required prepayment, even if the clinic hides its prices.
  return isPaymentCompulsory(slot) || (isPriceVisible(KIV, slot) && isPaymentEnabled(KIV, slot)) ? "PAY" : "BOOK";
}

/** Whether the patient has to pay for this slot in advance. Nothing is due if a coupon has reduced the price to 0. */
export const isPrepaymentDue = (slot: Availability): boolean =>
  isPaymentCompulsory(slot) && getPriceForPaymentMode(slot, "PAY") > 0;

/** Returns the sum of all required prepayments, in cents. Staff never prepay. */
export const getTotalPrepayment = (KIV: Kiv, slots: readonly Availability[]): number =>
  KIV.isAdminLoggedIn()
    ? 0
    : slots.filter(isPrepaymentDue).reduce((sum, slot) => sum + getPriceForPaymentMode(slot, "PAY"), 0);

/** Whether a prepayment is required, but this patient may not pay online. */
export const isRequiredPaymentBlocked = (KIV: Kiv, slots: readonly Availability[]): boolean =>
  !KIV.isAdminLoggedIn() && isOnlinePaymentBarred(KIV) && slots.some(isPrepaymentDue);

const hasPrescriptionField = (KIV: Kiv, { areaid, member_name }: Availability): boolean => {
  const { FIELD_VISIBLE, FIELD_COMPULSORY } = KIV.constants;
  const policy = toInteger(getAreaConfiguration(KIV, "prescriptionPolicy", areaid, member_name)?.kivCode);
  return !KIV.isAdminLoggedIn() && (policy === FIELD_VISIBLE || policy === FIELD_COMPULSORY);
};

/** Whether the slot's insurance accepts prescription codes. */
export const acceptsPrescriptionCodes = ({ insurance_prescription_code_enabled }: Availability): boolean =>
  !empty(insurance_prescription_code_enabled);

/**
 * Whether a prescription can be used for this slot, because the insurance accepts prescription codes or the form has a
 * field for the code.
 */
export const canUsePrescription = (KIV: Kiv, slot: Availability): boolean =>
  acceptsPrescriptionCodes(slot) || hasPrescriptionField(KIV, slot);

function getPrescriptionOfSlot(KIV: Kiv, slot: Availability | undefined): ReservationRequest {
  if (!slot) return {};
  const { activityid } = slot;
  const prescription = getPrescriptionFields(KIV, { ...KIV.AvailabilitiesApp.searchObject?.attributes, activityid });
  const filledNames = (["prescription_code", "user_idnumber"] as const).filter((name) => !empty(prescription[name]));
  return Object.fromEntries(filledNames.map((name) => [name, prescription[name]]));
}

/**
 * Returns the prescription of the search, if it can be used for one of the slots. Otherwise returns an empty object.
 */
export const getSearchedPrescription = (KIV: Kiv, slots: readonly Availability[]): ReservationRequest =>
  getPrescriptionOfSlot(
    KIV,
    slots.find((slot) => canUsePrescription(KIV, slot)),
  );

/** Whether the search had a prescription that cannot be used for any of these slots. */
export const isSearchedPrescriptionUnused = (KIV: Kiv, slots: readonly Availability[]): boolean =>
  !slots.some((slot) => canUsePrescription(KIV, slot)) &&
  slots.some((slot) => !empty(getPrescriptionOfSlot(KIV, slot).prescription_code));

type PatientState = Pick<AvailabilitiesState, "bookingData" | "selectedAvailabilities" | "searchPatient">;

/**
 * Whether the prescription belongs to the patient whom staff have chosen. Returns undefined if the identity numbers of
 * patient and prescription cannot be compared.
 */
export function isPatientsPrescription(KIV: Kiv, state: PatientState): boolean | undefined {
  const { user_idnumber } = getSearchedPrescription(KIV, state.selectedAvailabilities);
  const { selectedUser } = state.searchPatient;
  const isPatientSelected = selectedUser && String(selectedUser.memberid) === String(state.bookingData.userid);
  return isPatientSelected && user_idnumber ? hasMatchingIdNumber(selectedUser.raw, user_idnumber) : undefined;
}

/** Whether the prescription belongs to another patient, so that it must not be sent. */
export function isOtherPatientsPrescription(KIV: Kiv, state: PatientState): boolean {
  const { userid, prescribedPatientId, excludedPatientIds = [] } = state.bookingData;
  const { prescription_code } = getSearchedPrescription(KIV, state.selectedAvailabilities);
  if (!prescription_code || empty(userid)) return false;
  const isOwnPrescription = isPatientsPrescription(KIV, state);
  if (isOwnPrescription !== undefined) return !isOwnPrescription;
  return empty(prescribedPatientId)
    ? excludedPatientIds.some((id) => String(id) === String(userid))
    : String(prescribedPatientId) !== String(userid);
}

/** Whether the insurance of these slots comes from the patient's own prescription. */
export const isInsuranceFromPrescription = (KIV: Kiv, state: PatientState): boolean =>
  state.selectedAvailabilities.some(acceptsPrescriptionCodes) &&
  !empty(getSearchedPrescription(KIV, state.selectedAvailabilities).prescription_code) &&
  !isOtherPatientsPrescription(KIV, state);

/**
 * Whether the prescription is left out because several appointments are booked together. The patient then has to bring
 * it to the clinic.
 */
export const isPrescriptionIgnoredForMultiple = (KIV: Kiv, state: AvailabilitiesState): boolean =>
  state.isMultiple &&
  !empty(getSearchedPrescription(KIV, state.selectedAvailabilities).prescription_code) &&
  !isOtherPatientsPrescription(KIV, state);

/** Returns the price at the clinic with surcharges, in cents. */
export const getPriceAtClinic = ({ activityPrice, surcharges }: Availability): number =>
  sumInCents([activityPrice, ...getNestedItems(surcharges).map(({ total }): PriceOrDescription => total)]);

/** Returns the price for the chosen way to pay, in cents. */
export const getPriceForPaymentMode = (slot: Availability, mode: BookingMode | null): number =>
  (mode === "PAY" || isPaymentCompulsory(slot)) && hasOnlinePriceDetails(slot)
    ? toCents(slot.online_activityPrice)
    : getPriceAtClinic(slot);

/** Returns the total price of several appointments, in cents. Prepaid ones count with their online price. */
export const getTotalPrice = (slots: readonly Availability[]): number =>
  slots.reduce((sum, slot) => sum + getPriceForPaymentMode(slot, "BOOK"), 0);

/** Returns to the slots of the same search, at the previous scroll position. */
export function returnToAvailabilities(KIV: Kiv, isMultiple: boolean, query: SearchCriteria): void {
  AnalyticsSender.send(ANALYTICS_EVENTS.BOOKING_SUMMARY_LEFT);
  if (goBackToList(KIV)) return;
  const text = formatNestedQuery(query);
  KIV.trigger(isMultiple ? "availabilities:multiple:show" : "availabilities:show", text);
}

/** Whether the user still sees the summary of this state. */
export const isSummaryShown = (KIV: Kiv, state: AvailabilitiesState): boolean =>
  KIV.AvailabilitiesApp.store?.getState() === state && Boolean(KIV.getCurrentRoute()?.endsWith(`/summary/${state.id}`));
