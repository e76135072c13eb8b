/*
 * Books one or several appointments and locks slots for a session. A booking passes through two
 * phases: prepareBooking finds the patient, service, doctor and insurance and applies the rules
 * without storing anything, and storeBooking then writes the appointment and updates the patient's
 * preselected choices. Requests for several appointments finish the first phase for the whole list
 * before the second begins, so a refused slot leaves none of them booked. Booking and locking
 * share parseSlotRecord, which works out the times from the catalogue.
 */
import type { Activity } from "../demo/activities.ts";
import { acceptsInsurance, catalogue } from "../demo/catalogue.ts";
import { type Insurance, selfPayInsuranceid } from "../demo/insurances.ts";
import { getFullName, mayManage, mayUseBackOffice, people } from "../demo/people.ts";
import { getDbNameOfLocation, getPortalCatalogueEntryId, isPortal } from "../demo/portal-clinics.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { type Fields, isFlagOn, isRecord, toInteger, toItemList, toText } from "../kernel/fields.ts";
import { appMistake, ok, refusal } from "../kernel/responses.ts";
import { MINUTE_SECONDS, parseTime } from "../kernel/time.ts";
import { type Appointment, appointmentStatus, createAppointment, paymentStatus } from "./appointment.ts";
import {
  createAppointmentRecord,
  getActivityPaymentMethod,
  getCheckInAndConfirmationSettings,
} from "./appointment-record.ts";
import { appointments, getNextReservedLegacyId } from "./appointments-store.ts";
import { checkBookingRules } from "./booking-checks.ts";
import { priceOf } from "./prices.ts";
import {
  type CalendarSlot,
  isReservedForFrontDesk,
  isSlotFree,
  lockSlot,
  overlaps,
  simulateExternalConflict,
} from "./schedule.ts";
import { simulateOverload } from "./simulate-overload.ts";
import { canUseReservedSlots } from "./slot-search.ts";
import { isCancelledIfUnpaid } from "./unpaid-appointments.ts";

/** Accepted fields of a booking: those of the slot, and those that the booking form adds. */
export const bookingFields =
  "id userid client_availabilityid searchid providerSessionId start_date end_date startTime endTime start_datetime_timestamp end_datetime_timestamp start_date_timestamp start_date_year start_date_day_week start_date_day_abbr_week start_date_month start_date_month_abbr start_date_num_week activityid activityTitle activity_web_title typologyid typologyTitle activityPrice activityPriceInfo description preparation resourceid resourceName machid resource_is_machine resource_face_img_link resource_cv_link resources_langs resources_avg_review resources_privacy_review resource_score notice operator_notices areaid areaTitle webTitle resourceid_areaid address city cp province region country area_face_img_link distance member_name memberid insuranceid insurance_title insuranceTitle insurance_isHiddenResource typologies_isHiddenResource insurance_isHiddenPrice insurance_card_auth_enabled insurance_card_auth_digit_number insurance_card_auth_image_upload insurance_prescription_code_enabled payment_required payment_method_required payment_method payment_message online_activityPrice discount discounted_type discounted_amount discounted_label surcharges coupon couponid reserved kivClientsWaitingList kivClientsWaitingListDefaultValue res_custom_policy res_custom_survey_field communication_email communication_phone insurance_card_number prescription_code prescription_priority prescription_summary prescription_doctor user_idnumber custom_0 custom_1 custom_2 custom_3 custom_4 summary privacy waiting_list payment_status is_pending isExternalPayment tags booking_requestid lead_id kiv_original_searched_insurance kiv_insurance_comparison_flow current_activityid bundle_activityid multiple_tmp_id portal_activityid portal_activityTitle portal_typologyid portal_typologyTitle portal_insuranceid portal_insurance_title privacy_url generalPrivacyCommunicationType";

/**
 * Form fields that are kept with the appointment as its answers. The prescription search compares
 * `answers.prescription_code` to find booked services, so that name has to stay in this list.
 */
const bookingAnswerFields =
  "custom_0 custom_1 custom_2 custom_3 custom_4 prescription_code prescription_priority prescription_summary prescription_doctor communication_email communication_phone insurance_card_number".split(
    " ",
  );

/**
 * Leaves out empty values, so a missing key means that the field was blank or was not sent.
 */
export const getBookingAnswers = (data: Fields): Record<string, string> =>
  Object.fromEntries(
    bookingAnswerFields.filter((name) => toText(data[name]) !== "").map((name) => [name, toText(data[name])]),
  );

/**
 * A taken slot, an unknown service or doctor and an external conflict share this message. Only the
 * code can differ.
 */
const createSlotTakenRefusal = (code = "VELQUIN_RESERVATION_CONFLICT") =>
  refusal("This time has just been taken. Please choose another one.", code);

/**
 * Finds the service of a slot record, calculates the start and end, and checks whether the slot is reserved for the
 * front desk. Throws a refusal if the doctor does not offer the service, or if the service can only be requested. Does
 * not check whether the slot is free.
 */
export const parseSlotRecord = (clinic: Clinic, data: Fields) => {
  const clinicCatalogue = catalogue(clinic);
  const areaid = toText(data.areaid);
  // On a portal, the database name sent with the slot has to match the one that belongs to the
  // location. Other clinics skip this check.
  if (isPortal(clinic) && toText(data.member_name) !== getDbNameOfLocation(clinic, areaid)) {
    throw appMistake("The slot's `member_name` has to be sent as it was listed.");
  }
  // The lookup needs the catalogue's id, which can differ from the id that was sent. The
  // appointment is later stored under the catalogue's id.
  const activityid = getPortalCatalogueEntryId(clinic, areaid, "activities", toText(data.activityid));
  const activity = clinicCatalogue.activities.find((activity) => activity.activityid === activityid);
  const doctor = clinicCatalogue.doctors.find((doctor) => doctor.resourceid === toText(data.resourceid));
  // Doctors list typologies and not single services, so a doctor offers a service if its typology
  // is in the list.
  if (!activity || !doctor?.typologies.includes(activity.typologyid)) throw createSlotTakenRefusal();
  if (activity.byRequest) throw refusal("We arrange this service with you by telephone. Please send us a request.");
  const day = clinic.parseDate(toText(data.start_date));
  const seconds = parseTime(toText(data.startTime));
  // The timestamp is used only if the date or time cannot be parsed. The test is for undefined,
  // because midnight is 0 seconds and has to count as a valid time. For 09:30, 34200 seconds are
  // added to the day.
  const start = day !== undefined && seconds !== undefined ? day + seconds : toInteger(data.start_datetime_timestamp);
  // The end follows from the service's duration, so an end time in the request has no effect. A
  // service of 30 minutes ends 1800 seconds after its start.
  const time: CalendarSlot = {
    resourceid: doctor.resourceid,
    areaid,
    start,
    end: start + activity.duration * MINUTE_SECONDS,
  };
  return { activity, doctor, time, reserved: isReservedForFrontDesk(doctor, time) };
};

type ParsedSlot = ReturnType<typeof parseSlotRecord>;

/**
 * Throws a conflict if the slot is not free, or if it is reserved for the front desk and the user may not book such
 * slots.
 */
export const requireFreeSlot = (call: SignedInCall, { time, reserved }: ParsedSlot, rescheduledResid = ""): void => {
  const { clinic, session } = call;
  // A reserved slot looks like a taken one to users who may not book it, because both cases give
  // the same refusal.
  const isReservedForStaff = reserved && !canUseReservedSlots(call);
  // The session and the appointment being moved are passed on so that the user's own lock and old
  // time do not count as conflicts.
  if (isReservedForStaff || !isSlotFree(clinic, time, { sessionid: session.sessionid, rescheduledResid }))
    throw createSlotTakenRefusal();
};

/**
 * Throws a conflict if another system has booked the slot. Call this after all other checks, because external systems
 * accept only complete bookings.
 */
export const requireNoExternalConflict = (clinic: Clinic, { time }: ParsedSlot): void => {
  // A code means that there is a conflict. It replaces the default code in the refusal, so the
  // caller can tell which conflict occurred.
  const exceptionCode = simulateExternalConflict(clinic, time);
  if (exceptionCode) throw createSlotTakenRefusal(exceptionCode);
};

/**
 * Both prepareBooking and storeBooking use this test, so the trust rule and the stored payment
 * status agree. A service that takes payments still fails it if the insurance hides the price or
 * the list price is 0.
 */
const canPayOnline = (activity: Activity, insurance: Insurance): boolean =>
  activity.payment > 0 && !insurance.hidesPrice && priceOf(activity, insurance).list > 0;

/**
 * Checks one booking and returns what storeBooking needs, without storing it. `data` holds the
 * fields of the whole call for a single booking, and those of one list item for several.
 */
const prepareBooking = (call: SignedInCall, data: Fields, isBookedWithOthers: boolean) => {
  const { clinic, person } = call;
  const patient = people(clinic).get(toText(data.userid));
  // An unknown patient and one whom the user may not manage get the same refusal, so the answer
  // does not tell whether the id exists.
  if (!patient || !mayManage(person, patient)) throw refusal("Please choose whom the appointment is for.");
  const slot = parseSlotRecord(clinic, data);
  const { activity, time } = slot;
  // `||` also replaces an empty id, so a booking without an insurance is treated as paid by the
  // patient.
  const insuranceid =
    getPortalCatalogueEntryId(clinic, toText(data.areaid), "insurances", toText(data.insuranceid)) ||
    selfPayInsuranceid;
  const insurance = catalogue(clinic).insurances.find((insurance) => insurance.insuranceid === insuranceid);
  if (!insurance || !acceptsInsurance(slot.doctor, insurance))
    throw refusal("This insurance cannot be used for this appointment.");
  // A value equal to the threshold is enough. If either value is not a number, the comparison is
  // false and the user counts as not trusted.
  const isTrusted =
    mayUseBackOffice(person) || Number(person.trustability) >= Number(clinic.settings.trustabilityMinThreshold);
  // Users below the clinic's trust threshold can book only one appointment at a time, and only if it can be paid
  // online.
  if (!isTrusted && (isBookedWithOthers || !canPayOnline(activity, insurance))) {
    throw refusal("Please ask the clinic for this appointment.");
  }
  // Comes before the form checks, so that nobody has to correct a form for a time that is already
  // gone.
  requireFreeSlot(call, slot);
  // Spreading `time` passes on the calculated start and the location, so the rules do not depend
  // on the raw times in `data`.
  checkBookingRules(clinic, { user: person, patient, insurance, activity, ...time, isBookedWithOthers, data });
  return { slot, insurance, patient, data };
};

type PreparedBooking = ReturnType<typeof prepareBooking>;

/**
 * Expects a booking that has passed prepareBooking, because it repeats none of the checks. Besides
 * adding the appointment, it changes the patient's record.
 */
const storeBooking = (
  call: SignedInCall,
  { slot, insurance, patient, data }: PreparedBooking,
  bundleSetid = "",
): Appointment => {
  const { clinic, person } = call;
  const { activity, time, reserved } = slot;
  const hasOnlinePayment = canPayOnline(activity, insurance);
  // A payment value of 2 makes online payment compulsory, but only where it is possible. If the
  // insurance hides the price, the same service is booked without waiting for a payment.
  const isPaymentRequired = hasOnlinePayment && activity.payment === 2;
  // The appointment waits for approval if the service needs it or a payment is required. For
  // example, a service with payment 1, a list price of 80 and no need for approval is approved at
  // once. Its payment status is null unless the user chose to pay now, but it still gets a payment
  // method.
  const appointment = createAppointment(clinic, {
    ...time,
    userid: patient.id,
    activityid: activity.activityid,
    insuranceid: insurance.insuranceid,
    is_pending: activity.needsApproval || isPaymentRequired ? appointmentStatus.toApprove : appointmentStatus.approved,
    payment_status:
      hasOnlinePayment && (isPaymentRequired || toText(data.payment_status) === "0") ? paymentStatus.pending : null,
    payment_method: hasOnlinePayment ? getActivityPaymentMethod(activity) : "",
    creatorid: person.id,
    bundle_setid: bundleSetid,
    couponid: toText(data.couponid),
    waiting_list: toText(data.waiting_list) === time.resourceid ? time.resourceid : "",
    summary: toText(data.summary),
    answers: getBookingAnswers(data),
  });
  if (reserved) appointment.reserved_legacyid = getNextReservedLegacyId(clinic);
  appointments(clinic).set(appointment.resid, appointment);
  const area = catalogue(clinic).areas.find((area) => area.areaid === appointment.areaid);
  // These choices are saved for the patient, not for the signed-in user. When several appointments
  // are booked, the last one stored decides. A location that is not in the catalogue leaves the
  // province empty.
  patient.insuranceid = appointment.insuranceid;
  patient.preSelectLastBookedInsurance = appointment.insuranceid;
  patient.preSelectLastBookedArea = { areaid: appointment.areaid, province: area?.province ?? "", region: "Veneto" };
  return appointment;
};

/**
 * Creates the response to a booking or change. It contains the whole appointment, and the settings for check-in and
 * confirmation.
 */
export const createBookingResponse = (
  { clinic, lang }: SignedInCall,
  appointment: Appointment,
  msg: string,
  otherFields: Fields = {},
) => {
  const patient = people(clinic).get(appointment.userid);
  // `otherFields` comes last, so that a caller can replace the defaults. bookAppointment relies on
  // this to turn `sincro_on` from 0 into 1. The message appears twice, at the top and in the
  // appointment itself.
  return ok(appointment.resid, {
    resid: appointment.resid,
    sincro_on: 0,
    msg,
    additional_return: {
      reservations: {
        [appointment.resid]: {
          ...createAppointmentRecord(clinic, appointment, lang),
          msg,
          owner_name: patient ? getFullName(patient) : "",
          payment_expiration_from_start_time: isCancelledIfUnpaid(clinic, appointment) ? 24 : "",
        },
      },
      messages: {},
      reminders: {},
      ...getCheckInAndConfirmationSettings(clinic),
    },
    ...otherFields,
  });
};

const bookAppointment = (call: SignedInCall) => {
  const { clinic, data } = call;
  const preparedBooking = prepareBooking(call, data, false);
  const { activity, reserved } = preparedBooking.slot;
  simulateOverload(clinic, "booking", [activity.activityid]);
  requireNoExternalConflict(clinic, preparedBooking.slot);
  // The values have to agree in both directions: an ordinary slot sent as reserved is refused, and
  // so is a reserved slot sent without the flag.
  if (isFlagOn(data.reserved) !== reserved) throw appMistake("The slot's `reserved` has to be sent as it was listed.");
  const appointment = storeBooking(call, preparedBooking);
  // The pending status covers both services that need approval and those with a required payment,
  // so both get the first message.
  const msg =
    appointment.is_pending === appointmentStatus.toApprove
      ? "We have received your booking and will confirm it shortly."
      : "Your appointment is booked.";
  return createBookingResponse(call, appointment, msg, {
    warnings: activity.warning,
    sincro_on: activity.needsClinicSync ? 1 : 0,
  });
};

const bookAppointments = (call: SignedInCall, slots: Fields[]) => {
  // The endpoint has already dropped entries that are not records, so a list with nothing usable
  // arrives empty and is refused here.
  if (!slots.length || slots.length > 5) throw refusal("You can book up to five appointments at once.");
  const { clinic } = call;
  const preparedBookings = slots.map((slot) => prepareBooking(call, slot, true));
  // None of these bookings is stored yet, so the check for free slots cannot find conflicts
  // between them. Each pair is compared once: three bookings give the pairs 1-2, 1-3 and 2-3.
  // Times with different doctors may overlap.
  const hasOverlap = preparedBookings.some(({ slot: { time } }, position) =>
    preparedBookings
      .slice(position + 1)
      .some(({ slot: otherSlot }) => time.resourceid === otherSlot.time.resourceid && overlaps(time, otherSlot.time)),
  );
  if (hasOverlap) throw createSlotTakenRefusal();
  simulateOverload(
    clinic,
    "booking",
    preparedBookings.map(({ slot }) => slot.activity.activityid),
  );
  // The loop finishes before anything is stored, so a conflict in the third slot also leaves the
  // first two unbooked.
  for (const { slot } of preparedBookings) requireNoExternalConflict(clinic, slot);
  // One slot that names a bundle is enough to give all appointments of the request the same id.
  // Otherwise they get an empty one.
  const bundleSetid = slots.some((slot) => toText(slot.bundle_activityid) !== "") ? clinic.newId() : "";
  // Building this map also stores the appointments, in the order of the list. It links the
  // client's id for a slot to the new appointment's id. A slot without an id is listed by its
  // position, starting from "0".
  const client_return = Object.fromEntries(
    preparedBookings.map((preparedBooking, position) => [
      toText(preparedBooking.data.client_availabilityid) || String(position),
      storeBooking(call, preparedBooking, bundleSetid).resid,
    ]),
  );
  return ok(undefined, { client_return, msg: "Your appointments are booked." });
};

/**
 * The presence of `availabilities` decides how a booking is handled. Even an empty list counts as
 * a request for several appointments, which is then refused.
 */
export const bookingEndpoints: Endpoint[] = [
  rest(
    "POST",
    "reservations reserved",
    "signedIn",
    { accepts: `availabilities ${bookingFields}`, query: "*" },
    (call) =>
      call.data.availabilities === undefined
        ? bookAppointment(call)
        : bookAppointments(call, toItemList(call.data.availabilities).filter(isRecord)),
  ),

  // Refuses visitors, because a lock belongs to a session. Also refuses a second lock for the same session.
  rest(
    "POST",
    "availabilities/_lock",
    "signedIn",
    { accepts: `availabilities ${bookingFields}`, convention: "slotLocks" },
    (call) => {
      const { clinic, data, session } = call;
      // A slot sent as plain fields becomes a list of one, so both forms follow the same steps.
      const slots = data.availabilities === undefined ? [data] : toItemList(data.availabilities).filter(isRecord);
      const requestedSlots = slots.map((slot) => parseSlotRecord(clinic, slot).time);
      // Leaves out the session, unlike requireFreeSlot, so that a lock of the same session blocks
      // the slot too. All slots are tested before the first lock is set, so a refusal locks none
      // of them.
      if (!requestedSlots.every((slot) => isSlotFree(clinic, slot))) throw createSlotTakenRefusal();
      for (const slot of requestedSlots) lockSlot(clinic, slot, session.sessionid);
      return ok();
    },
  ),
];
