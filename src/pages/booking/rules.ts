import { AnalyticsSender, analyticsEvents } from "../../core/device/analytics.ts";
import { entriesOf } from "../../core/envelope.ts";
import { mayShowPrice, type Price, sumInCents, toCents } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import { goBackToList } from "../../core/navigation/way-back.ts";
import { hasNumber } from "../../records/prescription-search.ts";
import { isOnlinePaymentBarred } from "../../records/reservation-payment.ts";
import { isPaymentCompulsory as isReservationPrepaid } from "../../records/reservation-status.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { formatNestedQuery } from "../../utilities/nested-query.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { getAreaConfiguration } from "../../visit/area-configuration.ts";
import { prescriptionOf } from "../../visit/deferred/request.ts";
import type { Availability } from "../../visit/slot.ts";
import type { AvailabilitiesState, BookingMode, SearchCriteria } from "../../visit/store/index.ts";
import type { ReservationRequest } from "./requests.ts";
import "./settings.ts";

export const isPaymentCompulsory = ({ payment_required }: Pick<Availability, "payment_required">): boolean =>
  isReservationPrepaid({ payment_required });

export const isPriceVisible = (
  KIV: Kiv,
  priced: Pick<Availability, "activityPrice" | "insurance_isHiddenPrice">,
): boolean => toCents(priced.activityPrice) > 0 && mayShowPrice(KIV, priced);

export const isPaymentEnabled = (KIV: Kiv, { payment_required }: Availability): boolean =>
  wholeNumber(payment_required) !== KIV.constants.PAYMENT_OFF;

export const takesCoupons = ({ coupon }: Availability): boolean => wholeNumber(coupon) !== 0;

/** Whether there is anything to tell or to choose about paying this slot. */
export function hasPaymentOptions(KIV: Kiv, slot: Availability): boolean {
  const isPayable = !KIV.isAdminLoggedIn() && isPriceVisible(KIV, slot) && isPaymentEnabled(KIV, slot);
  const isPlainPrepayment =
    isPaymentCompulsory(slot) && empty(slot.discount) && empty(slot.surcharges) && !takesCoupons(slot);
  return isPayable && !isPlainPrepayment && !isOnlinePaymentBarred(KIV);
}

/** Whether a coupon can be entered here, and seen. */
export const offersCoupon = (KIV: Kiv, isMultiple: boolean, [slot]: readonly Availability[]): boolean =>
  !isMultiple && slot !== undefined && takesCoupons(slot) && hasPaymentOptions(KIV, slot);

/** Whether paying online costs something else than paying at the centre. */
export const hasOnlinePriceDetails = (slot: Availability): boolean =>
  (!empty(slot.surcharges) || !empty(slot.discounted_amount)) &&
  !realEmpty(slot.online_activityPrice) &&
  Number(slot.online_activityPrice) >= 0;

export const canSpecifyContacts = (KIV: Kiv): boolean =>
  !KIV.isAdminLoggedIn() ||
  !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_specify_comunication_contancts_on_booking"));

/** A patient without an address in the profile gets the one that is given for an appointment of their own. */
export const isEmailForProfile = (KIV: Kiv, userid: unknown): boolean =>
  !KIV.linkSession && String(userid) === String(KIV.getLoggedUserId()) && empty(KIV.getLoggedUserDataField("email"));

/** Whether booking without paying takes a stored card that the patient does not have yet. */
export const isPaymentMethodRequired = (KIV: Kiv, slot: Availability): boolean =>
  !KIV.isAdminLoggedIn() &&
  !empty(slot.payment_method_required) &&
  empty(KIV.getLoggedUserDataField("user_payment")) &&
  !isPaymentCompulsory(slot);

/** Whether the booking, as it is about to be sent, has to wait until the patient has stored a card. */
export const isCardMissing = (
  KIV: Kiv,
  {
    isMultiple,
    bookingMode,
    selectedAvailabilities: [slot],
  }: Pick<AvailabilitiesState, "isMultiple" | "bookingMode" | "selectedAvailabilities">,
): boolean => !isMultiple && bookingMode === "BOOK" && slot !== undefined && isPaymentMethodRequired(KIV, slot);

export function getInitialBookingMode(KIV: Kiv, isMultiple: boolean, [slot]: readonly Availability[]): BookingMode {
  if (isMultiple || !slot || isOnlinePaymentBarred(KIV)) return "BOOK";
  // What must be paid in advance leads to the payment also where the clinic hides its prices.
  return isPaymentCompulsory(slot) || (isPriceVisible(KIV, slot) && isPaymentEnabled(KIV, slot)) ? "PAY" : "BOOK";
}

/** Whether there is something to pay in advance: a coupon may have left nothing. */
export const isPrepaymentDue = (slot: Availability): boolean =>
  isPaymentCompulsory(slot) && priceInMode(slot, "PAY") > 0;

/** What is to be paid in advance for all of these together, in cents. Staff are asked for nothing. */
export const prepaymentOf = (KIV: Kiv, slots: readonly Availability[]): number =>
  KIV.isAdminLoggedIn() ? 0 : slots.filter(isPrepaymentDue).reduce((sum, slot) => sum + priceInMode(slot, "PAY"), 0);

/** Whether this patient would book what has to be paid online, and be refused the payment. */
export const isUnpayable = (KIV: Kiv, slots: readonly Availability[]): boolean =>
  !KIV.isAdminLoggedIn() && isOnlinePaymentBarred(KIV) && slots.some(isPrepaymentDue);

const asksForPrescription = (KIV: Kiv, { areaid, member_name }: Availability): boolean => {
  const { FIELD_VISIBLE, FIELD_COMPULSORY } = KIV.constants;
  const policy = wholeNumber(getAreaConfiguration(KIV, "prescriptionPolicy", areaid, member_name)?.kivCode);
  return !KIV.isAdminLoggedIn() && (policy === FIELD_VISIBLE || policy === FIELD_COMPULSORY);
};

/** Whoever pays for this time wants the prescription. */
export const goesWithPrescription = ({ insurance_prescription_code_enabled }: Availability): boolean =>
  !empty(insurance_prescription_code_enabled);

/** Whether a booking of this time uses up the prescription that it was searched with. */
export const isPrescriptionUsed = (KIV: Kiv, slot: Availability): boolean =>
  goesWithPrescription(slot) || asksForPrescription(KIV, slot);

function prescriptionFor(KIV: Kiv, slot: Availability | undefined): ReservationRequest {
  if (!slot) return {};
  const { activityid } = slot;
  const searched = prescriptionOf(KIV, { ...KIV.AvailabilitiesApp.searchObject?.attributes, activityid });
  const names = (["prescription_code", "user_idnumber"] as const).filter((name) => !empty(searched[name]));
  return Object.fromEntries(names.map((name) => [name, searched[name]]));
}

/** The prescription that these times were searched with, as far as the clinic wants to know it. */
export const searchedPrescription = (KIV: Kiv, slots: readonly Availability[]): ReservationRequest =>
  prescriptionFor(
    KIV,
    slots.find((slot) => isPrescriptionUsed(KIV, slot)),
  );

/** Times that were searched with a prescription, and are booked in a way that leaves it as it is. */
export const isPrescriptionUnused = (KIV: Kiv, slots: readonly Availability[]): boolean =>
  !slots.some((slot) => isPrescriptionUsed(KIV, slot)) &&
  slots.some((slot) => !empty(prescriptionFor(KIV, slot).prescription_code));

type Prescribed = Pick<AvailabilitiesState, "bookingData" | "selectedAvailabilities" | "searchPatient">;

/** Whether the prescription is for the patient whom staff have chosen, as the clinic's record tells; it need not. */
export function isPrescribedByRecord(KIV: Kiv, state: Prescribed): boolean | undefined {
  const { user_idnumber } = searchedPrescription(KIV, state.selectedAvailabilities);
  const { selectedUser } = state.searchPatient;
  const isChosen = selectedUser && String(selectedUser.memberid) === String(state.bookingData.userid);
  return isChosen && user_idnumber ? hasNumber(selectedUser.raw, user_idnumber) : undefined;
}

/** Another patient's prescription does not go along. */
export function isPrescriptionOfOther(KIV: Kiv, state: Prescribed): boolean {
  const { userid, prescribedid, notPrescribed = [] } = state.bookingData;
  const { prescription_code } = searchedPrescription(KIV, state.selectedAvailabilities);
  if (!prescription_code || empty(userid)) return false;
  const isOwner = isPrescribedByRecord(KIV, state);
  if (isOwner !== undefined) return !isOwner;
  return empty(prescribedid)
    ? notPrescribed.some((id) => String(id) === String(userid))
    : String(prescribedid) !== String(userid);
}

/** The payer comes from the patient's own prescription, whatever somebody has paid with before. */
export const isPaidByPrescription = (KIV: Kiv, state: Prescribed): boolean =>
  state.selectedAvailabilities.some(goesWithPrescription) &&
  !empty(searchedPrescription(KIV, state.selectedAvailabilities).prescription_code) &&
  !isPrescriptionOfOther(KIV, state);

/** Only a single appointment takes its prescription along: whoever books several needs it at the clinic. */
export const isPrescriptionLeftOut = (KIV: Kiv, state: AvailabilitiesState): boolean =>
  state.isMultiple &&
  !empty(searchedPrescription(KIV, state.selectedAvailabilities).prescription_code) &&
  !isPrescriptionOfOther(KIV, state);

/** What a slot costs at the centre with its surcharges, in cents. */
export const cashPrice = ({ activityPrice, surcharges }: Availability): number =>
  sumInCents([activityPrice, ...entriesOf(surcharges).map(({ total }): Price => total)]);

/** What the patient will pay in the chosen way, in cents. */
export const priceInMode = (slot: Availability, mode: BookingMode | null): number =>
  (mode === "PAY" || isPaymentCompulsory(slot)) && hasOnlinePriceDetails(slot)
    ? toCents(slot.online_activityPrice)
    : cashPrice(slot);

/** What several appointments cost together, in cents. Those to be paid in advance have the price for paying online. */
export const totalPrice = (slots: readonly Availability[]): number =>
  slots.reduce((sum, slot) => sum + priceInMode(slot, "BOOK"), 0);

/** Back to the slots of the same search, where they were left. */
export function returnToAvailabilities(KIV: Kiv, isMultiple: boolean, query: SearchCriteria): void {
  AnalyticsSender.send(analyticsEvents.SUMMARY_LEFT);
  if (goBackToList(KIV)) return;
  const text = formatNestedQuery(query);
  KIV.trigger(isMultiple ? "availabilities:multiple:show" : "availabilities:show", text);
}

/** Whether the patient still sees the summary that this state belongs to. */
export const isSummaryOpen = (KIV: Kiv, state: AvailabilitiesState): boolean =>
  KIV.AvailabilitiesApp.store?.getState() === state && Boolean(KIV.getCurrentRoute()?.endsWith(`/summary/${state.id}`));
