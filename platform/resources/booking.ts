import { catalogue, doctorsFor } from "../demo/catalogue.ts";
import { mayManage, mayUseBackOffice, people } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { type Fields, isRecord, list, text, whole } from "../kernel/fields.ts";
import { MINUTE, parseTime } from "../kernel/time.ts";
import { appointmentRecord, appointmentSettings } from "./appointment-record.ts";
import { type Appointment, appointments, newAppointment, payment, pending } from "./appointments-store.ts";
import { type FreeTime, holdTime, isFree } from "./schedule.ts";

/** Fields of a slot and what a booking adds to them; the slot is found again by place, doctor, service and time. */
export const bookingFields =
  "id userid client_availabilityid searchid providerSessionId start_date end_date startTime endTime start_datetime_timestamp end_datetime_timestamp start_date_timestamp start_date_year start_date_day_week start_date_day_abbr_week start_date_month start_date_month_abbr start_date_num_week activityid activityTitle activity_web_title typologyid typologyTitle activityPrice activityPriceInfo description preparation resourceid resourceName machid resource_is_machine resource_face_img_link resource_cv_link resources_langs resources_avg_review resources_privacy_review resource_score notice operator_notices areaid areaTitle webTitle resourceid_areaid address city cp province region country area_face_img_link distance member_name memberid insuranceid insurance_title insuranceTitle insurance_isHiddenResource typologies_isHiddenResource insurance_isHiddenPrice insurance_card_auth_enabled insurance_card_auth_digit_number insurance_card_auth_image_upload insurance_prescription_code_enabled payment_required payment_method_required payment_method payment_message online_activityPrice discount discounted_type discounted_amount discounted_label surcharges coupon couponid reserved kivClientsWaitingList kivClientsWaitingListDefaultValue res_custom_policy res_custom_survey_field communication_email communication_phone insurance_card_number prescription_code prescription_priority prescription_summary prescription_doctor user_idnumber custom_0 custom_1 custom_2 custom_3 custom_4 summary privacy waiting_list payment_status is_pending isExternalPayment tags booking_requestid lead_id kiv_original_searched_insurance kiv_insurance_comparison_flow current_activityid bundle_activityid multiple_tmp_id isHiddenArea isHiddenResource";

const answerFields =
  "custom_0 custom_1 custom_2 custom_3 custom_4 prescription_code prescription_priority prescription_summary prescription_doctor communication_email communication_phone insurance_card_number".split(
    " ",
  );

export const answersFrom = (data: Fields): Record<string, string> =>
  Object.fromEntries(answerFields.filter((name) => text(data[name]) !== "").map((name) => [name, text(data[name])]));

const conflict = () =>
  refusal("This time has just been taken. Please choose another one.", "VELQUIN_RESERVATION_CONFLICT");

/** The service and the time that a slot record stands for. */
export const readSlot = (clinic: Clinic, data: Fields) => {
  const all = catalogue(clinic);
  const activity = all.activities.find((one) => one.activityid === text(data.activityid));
  const resourceid = text(data.resourceid);
  if (!activity || !doctorsFor(all, activity).some((one) => one.resourceid === resourceid)) throw conflict();
  if (activity.byRequest) throw refusal("We arrange this service with you by telephone. Please send us a request.");
  const day = clinic.parseDate(text(data.start_date));
  const seconds = parseTime(text(data.startTime));
  const start = day !== undefined && seconds !== undefined ? day + seconds : whole(data.start_datetime_timestamp);
  const time: FreeTime = { resourceid, areaid: text(data.areaid), start, end: start + activity.duration * MINUTE };
  return { activity, time };
};

/** Compulsory questions of the clinic that stand unanswered, with the message for each. */
const unanswered = ({ settings }: Clinic, questions: string[], data: Fields) => {
  const all = settings.customsReservationConfigurations;
  const missing = questions.filter((key) => {
    const question = isRecord(all) ? all[key] : undefined;
    const compulsory = isRecord(question) && Number(question.enabled) === 1 && Number(question.policy) === 2;
    return compulsory && ["", "0"].includes(text(data[key]).trim());
  });
  return Object.fromEntries(missing.map((key) => [key, "Please answer this question."]));
};

const prepare = (call: SignedInCall, data: Fields): Appointment => {
  const { clinic, person, session } = call;
  const patient = people(clinic).get(text(data.userid));
  if (!patient || !mayManage(person, patient)) throw refusal("Please choose whom the appointment is for.");
  if (!mayUseBackOffice(person) && Number(person.trustability) < Number(clinic.settings.trustabilityMinThreshold)) {
    throw refusal("Please ask the clinic for this appointment.");
  }
  const { activity, time } = readSlot(clinic, data);
  if (!isFree(clinic, time, session.sessionid)) throw conflict();
  const errors = unanswered(clinic, activity.questions, data);
  if (Object.keys(errors).length) {
    throw refusal("Please answer the marked questions.", "VELQUIN_VALIDATION_ERROR", errors);
  }
  const paysNow = text(data.payment_status) === "0" || activity.payment === 2;
  const waits = activity.needsApproval || (activity.payment === 2 && activity.price > 0);
  return newAppointment(clinic, {
    ...time,
    userid: patient.id,
    activityid: activity.activityid,
    insuranceid: text(data.insuranceid) || "1",
    is_pending: waits ? pending.toApprove : pending.approved,
    payment_status: activity.payment && paysNow ? payment.pending : null,
    payment_method: activity.payment ? "paypal" : "",
    creatorid: person.id,
    summary: text(data.summary),
    answers: answersFrom(data),
  });
};

const remember = (clinic: Clinic, booked: Appointment) => {
  appointments(clinic).set(booked.resid, booked);
  const patient = people(clinic).get(booked.userid);
  const area = catalogue(clinic).areas.find((one) => one.areaid === booked.areaid);
  if (patient) {
    patient.insuranceid = booked.insuranceid;
    patient.preSelectLastBookedInsurance = booked.insuranceid;
    patient.preSelectLastBookedArea = { areaid: booked.areaid, province: area?.province ?? "", region: "Veneto" };
  }
};

/** What follows a booking or a change: the whole appointment and the settings to show it. */
export const bookedAnswer = ({ clinic, lang }: SignedInCall, one: Appointment, msg: string) =>
  ok(one.resid, {
    resid: one.resid,
    sincro_on: 0,
    msg,
    additional_return: {
      reservations: { [one.resid]: appointmentRecord(clinic, one, lang) },
      messages: {},
      reminders: {},
      ...appointmentSettings(clinic),
    },
  });

const bookSeveral = (call: SignedInCall, slots: Fields[]) => {
  if (slots.length > 5) throw refusal("You can book five appointments at once.");
  const prepared = slots.map((slot) => prepare(call, slot));
  const clash = prepared.some((one, position) =>
    prepared
      .slice(position + 1)
      .some((other) => one.resourceid === other.resourceid && one.start < other.end && other.start < one.end),
  );
  if (clash) throw conflict();
  const set = call.clinic.newId();
  const bundled = slots.some((slot) => text(slot.bundle_activityid) !== "");
  for (const one of prepared) remember(call.clinic, bundled ? { ...one, bundle_setid: set } : one);
  return ok(undefined, {
    client_return: Object.fromEntries(
      prepared.map((one, position) => [text(slots[position]?.client_availabilityid) || String(position), one.resid]),
    ),
    msg: "Your appointments are booked.",
  });
};

export const booking: Endpoint[] = [
  rest(
    "POST",
    "reservations reserved",
    "signedIn",
    { accepts: `availabilities ${bookingFields}`, query: "*" },
    (call) => {
      if (call.data.availabilities !== undefined) {
        return bookSeveral(call, list(call.data.availabilities).filter(isRecord));
      }
      const booked = prepare(call, call.data);
      remember(call.clinic, booked);
      return bookedAnswer(
        call,
        booked,
        booked.is_pending === pending.toApprove
          ? "We have received your booking and will confirm it shortly."
          : "Your appointment is booked.",
      );
    },
  ),

  rest("POST", "availabilities/_lock", "anyone", { accepts: `availabilities ${bookingFields}` }, (call) => {
    const { clinic, data, session } = call;
    const slots = data.availabilities === undefined ? [data] : list(data.availabilities).filter(isRecord);
    const times = slots.map((slot) => readSlot(clinic, slot).time);
    if (!times.every((time) => isFree(clinic, time, session?.sessionid ?? ""))) throw conflict();
    // A visitor has no session to hold it for: the sign-in that the booking needs opens another one.
    if (session) for (const time of times) holdTime(clinic, time, session.sessionid);
    return ok();
  }),
];
