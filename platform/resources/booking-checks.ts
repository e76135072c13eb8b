/*
 * Decides whether a booking may go ahead, and throws a refusal at the first group of rules that
 * fails. checkBookingRules tests the age and booking limits, then gathers the form errors into one
 * refusal by field, and then looks at the coupon, the insurance and the stored card. The form
 * rules come from the clinic's settings, which a location can override. Several rules are relaxed
 * for staff. A caller can continue once the check has returned, because success gives no value.
 */
import type { Activity } from "../demo/activities.ts";
import type { Insurance } from "../demo/insurances.ts";
import { translateToItalian } from "../demo/italian.ts";
import { mayUseBackOffice, type Person } from "../demo/people.ts";
import { getDbNameOfLocation } from "../demo/portal-clinics.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, isFlagOn, isRecord, toInteger, toText } from "../kernel/fields.ts";
import { refusal } from "../kernel/responses.ts";
import type { WallSeconds } from "../kernel/time.ts";
import { hasActiveStatus } from "./appointment-record.ts";
import { appointments } from "./appointments-store.ts";
import { canUseCoupon, findCouponById } from "./coupons-store.ts";
import { isInsurancePolicyUsable } from "./insurance-policies-store.ts";

/**
 * The user and the patient can be different people. Staff exemptions and the stored payment card
 * depend on `user`, while the age, the number of appointments, the coupon and the insurance card
 * are checked for `patient`.
 */
export interface BookingRequest {
  user: Person;
  patient: Person;
  activity: Activity;
  insurance: Insurance;
  areaid: string;
  start: WallSeconds;
  /** True if several appointments are booked in the same request. */
  isBookedWithOthers: boolean;
  data: Fields;
}

/**
 * Setting value that makes an answer required. For a question's policy, 0 skips the question, and
 * other values check the answer but let it stay empty.
 */
const compulsory = 2;
const MAX_NOTE_LENGTH = 1000;
/** Number of future appointments for the same service that a patient can book online. */
const MAX_APPOINTMENTS_PER_SERVICE = 3;

/**
 * Turns a missing or malformed setting into an empty record, so that nested lookups give undefined
 * instead of throwing.
 */
const toRecord = (value: unknown): Fields => (isRecord(value) ? value : {});

/** Returns a setting of the booking form. A location can have its own value. */
const getBookingFormSetting = (clinic: Clinic, areaid: string, name: string): Fields => {
  const { settings } = clinic;
  const locationSetting = toRecord(
    toRecord(toRecord(settings.areasConfigurations)[getDbNameOfLocation(clinic, areaid)])[areaid],
  )[name];
  // A location's value replaces the clinic's whole setting, and the two are not merged. If a
  // location sets only `communicationEmail`, the clinic's `communicationPhone` rule does not apply
  // there.
  return toRecord(locationSetting ?? settings[name]);
};

/**
 * Returns an empty string for an acceptable answer, which addError ignores. The check for blank
 * answers has to come before the format checks, or an optional question left blank would fail
 * them.
 */
const getAnswerError = (question: Fields, answer: string, isRequired: boolean): string => {
  const properties = toRecord(question.properties);
  const questionType = toInteger(properties.type);
  // Files are not checked, because the app uploads them after the booking.
  if (questionType === 4) return "";
  // An unticked box, type 6 with "0", counts as blank, so it is an error only if the question is
  // required.
  if (!answer.trim() || (questionType === 6 && answer === "0")) return isRequired ? "Please answer this question." : "";
  if (questionType === 6) return answer === "1" ? "" : "Please tick the box.";
  if (questionType === 2) {
    // Accepts the options in English and Italian, because the patient may have seen either.
    const options = [properties.options, translateToItalian(properties.options)].flatMap((list) =>
      toText(list).split(","),
    );
    // The options are one text with commas. "Yes, No" splits into "Yes" and " No", so the options
    // are trimmed before they are compared.
    return options.some((option) => option.trim() === answer) ? "" : "Please choose one of the answers.";
  }
  if (questionType === 0 && toInteger(properties.chars_type) === 1 && /\D/.test(answer))
    return "Please use digits only.";
  // A limit of 0 leaves the length free. With a limit of 50, 50 characters pass and 51 do not.
  const limit = toInteger(properties.chars_limit);
  return limit && answer.length > limit ? `Please write at most ${limit} characters.` : "";
};

/**
 * Links a submitted field to its setting and to the pattern for its value. The phone pattern
 * accepts an optional plus sign, then at least six digits, spaces, dots, brackets or hyphens.
 */
const contactPatterns: [field: string, setting: string, form: RegExp][] = [
  ["communication_email", "communicationEmail", /^[^@\s]+@[^@\s]+\.[^@\s]+$/],
  ["communication_phone", "communicationPhone", /^\+?[\d\s().-]{6,}$/],
];

const prescriptionFields: [field: string, setting: string][] = [
  ["prescription_code", "kivCode"],
  ["prescription_priority", "kivPriority"],
  ["prescription_summary", "kivSummary"],
  ["prescription_doctor", "kivDoctor"],
];

/** Returns the error messages for the booking form, by field. */
const getFormErrors = (
  clinic: Clinic,
  { user, patient, activity, insurance, areaid, isBookedWithOthers, data }: BookingRequest,
) => {
  const isStaff = mayUseBackOffice(user);
  // Staff may leave required answers and the card number empty, unless their account is flagged to
  // follow the same rules as patients.
  const areAnswersRequired = !isStaff || isFlagOn(user.is_operator_use_same_compulsory_rules);
  const errors: Record<string, string> = {};
  const addError = (field: string, problem: string) => {
    if (problem) errors[field] = problem;
  };

  const questions = getBookingFormSetting(clinic, areaid, "customsReservationConfigurations");
  // Follows the service's own list, so a question that the clinic has configured but the service
  // does not list is ignored.
  for (const key of activity.questions) {
    const question = toRecord(questions[key]);
    if (toInteger(question.enabled) !== 1 || !toInteger(question.policy)) continue;
    addError(
      key,
      getAnswerError(question, toText(data[key]), areAnswersRequired && toInteger(question.policy) === compulsory),
    );
  }
  const contacts = getBookingFormSetting(clinic, areaid, "addReservationAdditionalFields");
  const hasContactFields = !isStaff || isFlagOn(user.is_operator_allowed_to_specify_comunication_contancts_on_booking);
  for (const [field, setting, pattern] of contactPatterns) {
    const contact = toText(data[field]).trim();
    // A contact that was filled in must match its pattern, whoever books. An empty one is an error
    // only if it is compulsory and `hasContactFields` is true.
    if (contact ? !pattern.test(contact) : hasContactFields && toInteger(contacts[setting]) === compulsory) {
      addError(field, "Please check this contact.");
    }
  }
  const prescription = getBookingFormSetting(clinic, areaid, "prescriptionPolicy");
  for (const [field, setting] of isStaff || isBookedWithOthers ? [] : prescriptionFields) {
    // A clinic with its own priorities lets the priority stay empty even if the policy makes it
    // compulsory.
    const hasClinicPriorities = field === "prescription_priority" && isFlagOn(clinic.settings.kivPriorityOptions);
    if (toInteger(prescription[setting]) === compulsory && !hasClinicPriorities && !toText(data[field]).trim()) {
      addError(field, "Please copy this from your prescription.");
    }
  }
  if (toText(data.summary).length > MAX_NOTE_LENGTH)
    addError("summary", `Please write at most ${MAX_NOTE_LENGTH} characters.`);
  if (insurance.card) {
    const number = toText(data.insurance_card_number);
    const { digits } = insurance.card;
    // With 10 digits, "12345" is refused here. With 0 digits, a number of whatever length goes on
    // to the policy check below.
    if (number ? digits > 0 && number.length !== digits : areAnswersRequired) {
      addError("insurance_card_number", digits ? `The number has ${digits} digits.` : "Please enter your card number.");
    } else if (number && !isInsurancePolicyUsable(clinic, patient.id, insurance, number)) {
      addError("insurance_card_number", "This card has expired or lacks its photos.");
    }
  }
  return errors;
};

/**
 * Calculates the age on the day of the appointment, not on the day of booking. An incomplete
 * birthday gives undefined, and the age limit is then skipped.
 */
const getAge = ({ birthday }: Person, moment: WallSeconds): number | undefined => {
  const [year, month, day] = birthday.split("-").map(Number);
  if (!year || !month || !day) return undefined;
  // Wall-clock seconds are read with the UTC getters, so the time zone of the server cannot shift
  // the date.
  const date = new Date(moment * 1000);
  const isBeforeBirthday =
    date.getUTCMonth() + 1 < month || (date.getUTCMonth() + 1 === month && date.getUTCDate() < day);
  // A patient who turns 14 on the day after the appointment counts as 13: the years differ by 14,
  // less 1.
  return date.getUTCFullYear() - year - (isBeforeBirthday ? 1 : 0);
};

const enforceAgeAndBookingLimits = (clinic: Clinic, { user, patient, activity, start }: BookingRequest) => {
  const age = getAge(patient, start);
  // Both ends are included: with limits of 14 and 65, a patient of 65 passes and one of 66 is
  // refused. Staff are held to these limits too.
  const [youngest, oldest] = activity.ageLimits ?? [0, Number.POSITIVE_INFINITY];
  if (age !== undefined && (age < youngest || age > oldest)) {
    throw refusal(`This service is for patients from ${youngest} to ${oldest} years.`, "VELQUIN_AGE_LIMIT_VIOLATION");
  }
  const futureAppointments = [...appointments(clinic).values()].filter(
    (appointment) =>
      appointment.userid === patient.id &&
      appointment.activityid === activity.activityid &&
      appointment.start > clinic.wallSeconds() &&
      hasActiveStatus(appointment),
  );
  // The new appointment is not stored yet, so two existing ones allow a third, and three refuse a
  // fourth.
  if (!mayUseBackOffice(user) && futureAppointments.length >= MAX_APPOINTMENTS_PER_SERVICE) {
    throw refusal(
      `You can book ${MAX_APPOINTMENTS_PER_SERVICE} coming appointments for the same service online. Please call us for more.`,
      "VELQUIN_MAX_RES_BOOKED_ONLINE",
    );
  }
};

/** Throws a refusal if the patient may not book this appointment, or if the form contains errors. */
export const checkBookingRules = (clinic: Clinic, request: BookingRequest): void => {
  const { user, patient, activity, insurance, start, data } = request;
  enforceAgeAndBookingLimits(clinic, request);
  const errors = getFormErrors(clinic, request);
  if (Object.keys(errors).length) {
    throw refusal("Please check the marked fields.", "VELQUIN_VALIDATION_ERROR", errors);
  }
  const couponid = toText(data.couponid);
  const coupon = findCouponById(couponid);
  if (couponid && !(coupon && canUseCoupon(clinic, coupon, { activity, start, userid: patient.id }))) {
    throw refusal("Your coupon can no longer be used. Please remove it.", "VELQUIN_VALIDATION_ERROR", {});
  }
  // `without` lists typologies, so one entry excludes all services of that typology.
  if (insurance.byRequest || insurance.without.includes(activity.typologyid)) {
    throw refusal(`${insurance.insurance_title} does not cover this service without a request.`);
  }
  // With "0" the user pays now and needs no stored card. storeBooking reads the same value to set
  // the payment to pending.
  const paysNow = toText(data.payment_status) === "0";
  if (activity.requiresStoredCard && !mayUseBackOffice(user) && !user.user_payment && !paysNow) {
    throw refusal("Please store a payment card in your profile first.");
  }
};
