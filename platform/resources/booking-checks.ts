import type { Activity } from "../demo/activities.ts";
import type { Insurance } from "../demo/insurances.ts";
import { inItalian } from "../demo/italian.ts";
import { clinicAt } from "../demo/members.ts";
import { mayUseBackOffice, type Person } from "../demo/people.ts";
import { refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, flag, isRecord, text, whole } from "../kernel/fields.ts";
import type { WallSeconds } from "../kernel/time.ts";
import { isActive } from "./appointment-record.ts";
import { appointments } from "./appointments-store.ts";
import { couponApplies, couponOf } from "./coupons-store.ts";
import { policyFits } from "./policies-store.ts";

export interface Wish {
  caller: Person;
  patient: Person;
  activity: Activity;
  insurance: Insurance;
  areaid: string;
  start: WallSeconds;
  /** One of several appointments that are booked together. */
  together: boolean;
  data: Fields;
}

const compulsory = 2;
const noteLength = 1000;
/** Coming appointments for the same service that a patient can book online. */
const onlineLimit = 3;

const record = (value: unknown): Fields => (isRecord(value) ? value : {});

/** A setting of booking forms, which a place may have of its own. */
const formSetting = (clinic: Clinic, areaid: string, name: string): Fields => {
  const { settings } = clinic;
  const ofPlace = record(record(record(settings.areasConfigurations)[clinicAt(clinic, areaid)])[areaid])[name];
  return record(ofPlace ?? settings[name]);
};

const wrongAnswer = (question: Fields, answer: string, required: boolean): string => {
  const properties = record(question.properties);
  const kind = whole(properties.type);
  // Files are sent once the appointment exists.
  if (kind === 4) return "";
  if (!answer.trim() || (kind === 6 && answer === "0")) return required ? "Please answer this question." : "";
  if (kind === 6) return answer === "1" ? "" : "Please tick the box.";
  if (kind === 2) {
    // An Italian chooses from what the list says in Italian.
    const options = [properties.options, inItalian(properties.options)].flatMap((list) => text(list).split(","));
    return options.some((one) => one.trim() === answer) ? "" : "Please choose one of the answers.";
  }
  if (kind === 0 && whole(properties.chars_type) === 1 && /\D/.test(answer)) return "Please use digits only.";
  const limit = whole(properties.chars_limit);
  return limit && answer.length > limit ? `Please write at most ${limit} characters.` : "";
};

const contactForms: [field: string, setting: string, form: RegExp][] = [
  ["communication_email", "communicationEmail", /^[^@\s]+@[^@\s]+\.[^@\s]+$/],
  ["communication_phone", "communicationPhone", /^\+?[\d\s().-]{6,}$/],
];

const prescriptionFields: [field: string, setting: string][] = [
  ["prescription_code", "kivCode"],
  ["prescription_priority", "kivPriority"],
  ["prescription_summary", "kivSummary"],
  ["prescription_doctor", "kivDoctor"],
];

/** What is wrong with the form, by field. */
const formErrors = (clinic: Clinic, { caller, patient, activity, insurance, areaid, together, data }: Wish) => {
  const staff = mayUseBackOffice(caller);
  const strict = !staff || flag(caller.is_operator_use_same_compulsory_rules);
  const errors: Record<string, string> = {};
  const note = (field: string, problem: string) => {
    if (problem) errors[field] = problem;
  };

  const questions = formSetting(clinic, areaid, "customsReservationConfigurations");
  for (const key of activity.questions) {
    const question = record(questions[key]);
    if (whole(question.enabled) !== 1 || !whole(question.policy)) continue;
    note(key, wrongAnswer(question, text(data[key]), strict && whole(question.policy) === compulsory));
  }
  const contacts = formSetting(clinic, areaid, "addReservationAdditionalFields");
  const asksContacts = !staff || flag(caller.is_operator_allowed_to_specify_comunication_contancts_on_booking);
  for (const [field, setting, form] of contactForms) {
    const given = text(data[field]).trim();
    if (given ? !form.test(given) : asksContacts && whole(contacts[setting]) === compulsory) {
      note(field, "Please check this contact.");
    }
  }
  const prescription = formSetting(clinic, areaid, "prescriptionPolicy");
  for (const [field, setting] of staff || together ? [] : prescriptionFields) {
    const ownPriorities = field === "prescription_priority" && flag(clinic.settings.kivPriorityOptions);
    if (whole(prescription[setting]) === compulsory && !ownPriorities && !text(data[field]).trim()) {
      note(field, "Please copy this from your prescription.");
    }
  }
  if (text(data.summary).length > noteLength) note("summary", `Please write at most ${noteLength} characters.`);
  if (insurance.card) {
    const number = text(data.insurance_card_number);
    const { digits } = insurance.card;
    if (number ? digits > 0 && number.length !== digits : strict) {
      note("insurance_card_number", digits ? `The number has ${digits} digits.` : "Please enter your card number.");
    } else if (number && !policyFits(clinic, patient.id, insurance, number)) {
      note("insurance_card_number", "This card has expired or lacks its photos.");
    }
  }
  return errors;
};

const ageAt = ({ birthday }: Person, moment: WallSeconds): number | undefined => {
  const [year, month, day] = birthday.split("-").map(Number);
  if (!year || !month || !day) return undefined;
  const date = new Date(moment * 1000);
  const before = date.getUTCMonth() + 1 < month || (date.getUTCMonth() + 1 === month && date.getUTCDate() < day);
  return date.getUTCFullYear() - year - (before ? 1 : 0);
};

const refuseByLimits = (clinic: Clinic, { caller, patient, activity, start }: Wish) => {
  const age = ageAt(patient, start);
  const [youngest, oldest] = activity.ages ?? [0, Number.POSITIVE_INFINITY];
  if (age !== undefined && (age < youngest || age > oldest)) {
    throw refusal(`This service is for patients from ${youngest} to ${oldest} years.`, "VELQUIN_AGE_LIMIT_VIOLATION");
  }
  const booked = [...appointments(clinic).values()].filter(
    (one) =>
      one.userid === patient.id && one.activityid === activity.activityid && one.start > clinic.wall() && isActive(one),
  );
  if (!mayUseBackOffice(caller) && booked.length >= onlineLimit) {
    throw refusal(
      `You can book ${onlineLimit} coming appointments for the same service online. Please call us for more.`,
      "VELQUIN_MAX_RES_BOOKED_ONLINE",
    );
  }
};

/** Ends the booking unless this person may have this appointment with what the form says. */
export const checkWish = (clinic: Clinic, wish: Wish): void => {
  const { caller, patient, activity, insurance, start, data } = wish;
  refuseByLimits(clinic, wish);
  const errors = formErrors(clinic, wish);
  if (Object.keys(errors).length) {
    throw refusal("Please check the marked fields.", "VELQUIN_VALIDATION_ERROR", errors);
  }
  const couponid = text(data.couponid);
  const coupon = couponOf(couponid);
  if (couponid && !(coupon && couponApplies(clinic, coupon, { activity, start, userid: patient.id }))) {
    throw refusal("Your coupon can no longer be used. Please remove it.", "VELQUIN_VALIDATION_ERROR", {});
  }
  if (insurance.byRequest || insurance.without.includes(activity.typologyid)) {
    throw refusal(`${insurance.insurance_title} does not cover this service without a request.`);
  }
  const paysNow = text(data.payment_status) === "0";
  if (activity.needsCard && !mayUseBackOffice(caller) && !caller.user_payment && !paysNow) {
    throw refusal("Please store a payment card in your profile first.");
  }
};
