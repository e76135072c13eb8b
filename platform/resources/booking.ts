import type { Activity } from "../demo/activities.ts";
import { catalogue } from "../demo/catalogue.ts";
import { type Insurance, selfPayer } from "../demo/insurances.ts";
import { clinicAt, isPortal, portalNumber } from "../demo/members.ts";
import { fullName, mayManage, mayUseBackOffice, people } from "../demo/people.ts";
import { mistake, ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { type Fields, flag, isRecord, list, text, whole } from "../kernel/fields.ts";
import { MINUTE, parseTime } from "../kernel/time.ts";
import { type Appointment, newAppointment, payment, pending } from "./appointment.ts";
import { appointmentRecord, appointmentSettings, paymentMethod } from "./appointment-record.ts";
import { appointments, nextReserved } from "./appointments-store.ts";
import { checkWish } from "./booking-checks.ts";
import { refuseCrowd } from "./crowds.ts";
import { priceOf } from "./prices.ts";
import { type FreeTime, foundGone, holdTime, isFree, isReserved, overlaps } from "./schedule.ts";
import { mayUseReserved } from "./slot-search.ts";
import { lapses } from "./unpaid.ts";

/** Fields of a slot and what a booking adds to them; the slot is found again by place, doctor, service and time. */
export const bookingFields =
  "id userid client_availabilityid searchid providerSessionId start_date end_date startTime endTime start_datetime_timestamp end_datetime_timestamp start_date_timestamp start_date_year start_date_day_week start_date_day_abbr_week start_date_month start_date_month_abbr start_date_num_week activityid activityTitle activity_web_title typologyid typologyTitle activityPrice activityPriceInfo description preparation resourceid resourceName machid resource_is_machine resource_face_img_link resource_cv_link resources_langs resources_avg_review resources_privacy_review resource_score notice operator_notices areaid areaTitle webTitle resourceid_areaid address city cp province region country area_face_img_link distance member_name memberid insuranceid insurance_title insuranceTitle insurance_isHiddenResource typologies_isHiddenResource insurance_isHiddenPrice insurance_card_auth_enabled insurance_card_auth_digit_number insurance_card_auth_image_upload insurance_prescription_code_enabled payment_required payment_method_required payment_method payment_message online_activityPrice discount discounted_type discounted_amount discounted_label surcharges coupon couponid reserved kivClientsWaitingList kivClientsWaitingListDefaultValue res_custom_policy res_custom_survey_field communication_email communication_phone insurance_card_number prescription_code prescription_priority prescription_summary prescription_doctor user_idnumber custom_0 custom_1 custom_2 custom_3 custom_4 summary privacy waiting_list payment_status is_pending isExternalPayment tags booking_requestid lead_id kiv_original_searched_insurance kiv_insurance_comparison_flow current_activityid bundle_activityid multiple_tmp_id isHiddenArea isHiddenResource portal_activityid portal_activityTitle portal_typologyid portal_typologyTitle portal_insuranceid portal_insurance_title privacy_url generalPrivacyCommunicationType";

const answerFields =
  "custom_0 custom_1 custom_2 custom_3 custom_4 prescription_code prescription_priority prescription_summary prescription_doctor communication_email communication_phone insurance_card_number".split(
    " ",
  );

export const answersFrom = (data: Fields): Record<string, string> =>
  Object.fromEntries(answerFields.filter((name) => text(data[name]) !== "").map((name) => [name, text(data[name])]));

const conflict = (code = "VELQUIN_RESERVATION_CONFLICT") =>
  refusal("This time has just been taken. Please choose another one.", code);

/** The service and the time that a slot record stands for. */
export const readSlot = (clinic: Clinic, data: Fields) => {
  const all = catalogue(clinic);
  const areaid = text(data.areaid);
  if (isPortal(clinic) && text(data.member_name) !== clinicAt(clinic, areaid)) {
    throw mistake("The slot's `member_name` has to be sent as it was listed.");
  }
  const activityid = portalNumber(clinic, areaid, "activities", text(data.activityid));
  const activity = all.activities.find((one) => one.activityid === activityid);
  const doctor = all.doctors.find((one) => one.resourceid === text(data.resourceid));
  if (!activity || !doctor?.typologies.includes(activity.typologyid)) throw conflict();
  if (activity.byRequest) throw refusal("We arrange this service with you by telephone. Please send us a request.");
  const day = clinic.parseDate(text(data.start_date));
  const seconds = parseTime(text(data.startTime));
  const start = day !== undefined && seconds !== undefined ? day + seconds : whole(data.start_datetime_timestamp);
  const time: FreeTime = {
    resourceid: doctor.resourceid,
    areaid,
    start,
    end: start + activity.duration * MINUTE,
  };
  return { activity, time, reserved: isReserved(doctor, time) };
};

type Slot = ReturnType<typeof readSlot>;

/** Ends the call when the time cannot be had, for the reason that stands in the way. */
export const claimTime = (call: SignedInCall, { time, reserved }: Slot, moved = ""): void => {
  const { clinic, session } = call;
  const kept = reserved && !mayUseReserved(call);
  if (kept || !isFree(clinic, time, { sessionid: session.sessionid, moved })) throw conflict();
};

/** Last of all: other systems are asked only for a booking that is complete. */
export const askOtherSystems = (clinic: Clinic, { time }: Slot): void => {
  const gone = foundGone(clinic, time);
  if (gone) throw conflict(gone);
};

const isPayable = (activity: Activity, insurance: Insurance): boolean =>
  activity.payment > 0 && !insurance.hidesPrice && priceOf(activity, insurance).list > 0;

const prepare = (call: SignedInCall, data: Fields, together: boolean) => {
  const { clinic, person } = call;
  const patient = people(clinic).get(text(data.userid));
  if (!patient || !mayManage(person, patient)) throw refusal("Please choose whom the appointment is for.");
  const slot = readSlot(clinic, data);
  const { activity, time } = slot;
  const insuranceid = portalNumber(clinic, text(data.areaid), "insurances", text(data.insuranceid)) || selfPayer;
  const insurance = catalogue(clinic).insurances.find((one) => one.insuranceid === insuranceid);
  if (!insurance) throw refusal("We do not know this insurance.");
  const isTrusted =
    mayUseBackOffice(person) || Number(person.trustability) >= Number(clinic.settings.trustabilityMinThreshold);
  // Who pays online is welcome all the same.
  if (!isTrusted && (together || !isPayable(activity, insurance))) {
    throw refusal("Please ask the clinic for this appointment.");
  }
  claimTime(call, slot);
  checkWish(clinic, { caller: person, patient, insurance, activity, ...time, together, data });
  return { slot, insurance, patient, data };
};

type Prepared = ReturnType<typeof prepare>;

const book = (call: SignedInCall, { slot, insurance, patient, data }: Prepared, set = ""): Appointment => {
  const { clinic, person } = call;
  const { activity, time, reserved } = slot;
  const payable = isPayable(activity, insurance);
  const compulsory = payable && activity.payment === 2;
  const booked = newAppointment(clinic, {
    ...time,
    userid: patient.id,
    activityid: activity.activityid,
    insuranceid: insurance.insuranceid,
    is_pending: activity.needsApproval || compulsory ? pending.toApprove : pending.approved,
    payment_status: payable && (compulsory || text(data.payment_status) === "0") ? payment.pending : null,
    payment_method: payable ? paymentMethod(activity) : "",
    creatorid: person.id,
    bundle_setid: set,
    couponid: text(data.couponid),
    waiting_list: text(data.waiting_list) === time.resourceid ? time.resourceid : "",
    summary: text(data.summary),
    answers: answersFrom(data),
  });
  if (reserved) booked.reserved_legacyid = nextReserved(clinic);
  appointments(clinic).set(booked.resid, booked);
  const area = catalogue(clinic).areas.find((one) => one.areaid === booked.areaid);
  patient.insuranceid = booked.insuranceid;
  patient.preSelectLastBookedInsurance = booked.insuranceid;
  patient.preSelectLastBookedArea = { areaid: booked.areaid, province: area?.province ?? "", region: "Veneto" };
  return booked;
};

/** What follows a booking or a change: the whole appointment and the settings to show it. */
export const bookedAnswer = ({ clinic, lang }: SignedInCall, one: Appointment, msg: string, more: Fields = {}) => {
  const patient = people(clinic).get(one.userid);
  return ok(one.resid, {
    resid: one.resid,
    sincro_on: 0,
    msg,
    additional_return: {
      reservations: {
        [one.resid]: {
          ...appointmentRecord(clinic, one, lang),
          msg,
          owner_name: patient ? fullName(patient) : "",
          payment_expiration_from_start_time: lapses(clinic, one) ? 24 : "",
        },
      },
      messages: {},
      reminders: {},
      ...appointmentSettings(clinic),
    },
    ...more,
  });
};

const bookOne = (call: SignedInCall) => {
  const { clinic, data } = call;
  const prepared = prepare(call, data, false);
  const { activity, reserved } = prepared.slot;
  refuseCrowd(clinic, "booking", [activity.activityid]);
  askOtherSystems(clinic, prepared.slot);
  if (flag(data.reserved) !== reserved) throw mistake("The slot's `reserved` has to be sent as it was listed.");
  const booked = book(call, prepared);
  const msg =
    booked.is_pending === pending.toApprove
      ? "We have received your booking and will confirm it shortly."
      : "Your appointment is booked.";
  return bookedAnswer(call, booked, msg, {
    warnings: activity.warning,
    sincro_on: activity.viaClinicSystem ? 1 : 0,
  });
};

const bookSeveral = (call: SignedInCall, slots: Fields[]) => {
  if (!slots.length || slots.length > 5) throw refusal("You can book up to five appointments at once.");
  const { clinic } = call;
  const prepared = slots.map((slot) => prepare(call, slot, true));
  const clash = prepared.some(({ slot: { time } }, position) =>
    prepared
      .slice(position + 1)
      .some(({ slot: other }) => time.resourceid === other.time.resourceid && overlaps(time, other.time)),
  );
  if (clash) throw conflict();
  refuseCrowd(
    clinic,
    "booking",
    prepared.map(({ slot }) => slot.activity.activityid),
  );
  for (const { slot } of prepared) askOtherSystems(clinic, slot);
  const set = slots.some((slot) => text(slot.bundle_activityid) !== "") ? clinic.newId() : "";
  const client_return = Object.fromEntries(
    prepared.map((one, position) => [
      text(one.data.client_availabilityid) || String(position),
      book(call, one, set).resid,
    ]),
  );
  return ok(undefined, { client_return, msg: "Your appointments are booked." });
};

export const booking: Endpoint[] = [
  rest(
    "POST",
    "reservations reserved",
    "signedIn",
    { accepts: `availabilities ${bookingFields}`, query: "*" },
    (call) =>
      call.data.availabilities === undefined
        ? bookOne(call)
        : bookSeveral(call, list(call.data.availabilities).filter(isRecord)),
  ),

  rest("POST", "availabilities/_lock", "anyone", { accepts: `availabilities ${bookingFields}` }, (call) => {
    const { clinic, data, session } = call;
    const slots = data.availabilities === undefined ? [data] : list(data.availabilities).filter(isRecord);
    const times = slots.map((slot) => readSlot(clinic, slot).time);
    if (!times.every((time) => isFree(clinic, time, session))) throw conflict();
    // A visitor has no session to hold it for: the sign-in that the booking needs opens another one.
    if (session) for (const time of times) holdTime(clinic, time, session.sessionid);
    return ok();
  }),
];
