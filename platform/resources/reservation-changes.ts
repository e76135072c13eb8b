/*
 * Handles requests to confirm, move, cancel, replace or check in to an existing appointment. An
 * endpoint first finds the appointment and checks that the user may see it. A helper then applies
 * the rules for that change and writes to the stored appointment object in place. Refusals are
 * thrown, so moves and cancellations finish their checks before the first write. Cancelling also
 * offers the freed slot to the waiting list, and moving runs the slot checks of the booking code.
 */
import { mayUseBackOffice } from "../demo/people.ts";
import { getClinicCatalogueEntry, getDbNameOfLocation } from "../demo/portal-clinics.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, fn, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { type Fields, isFlagOn, toInteger, toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { DAY_SECONDS, formatTime, getStartOfDay, HOUR_SECONDS, parseTime } from "../kernel/time.ts";
import { type Appointment, appointmentStatus, isNotCancelled, paymentStatus } from "./appointment.ts";
import {
  canCheckIn,
  createAppointmentRecord,
  createCheckInInfo,
  getCheckInCode,
  getConfirmability,
  hasActiveStatus,
  isRefundPeriodOver,
} from "./appointment-record.ts";
import { appointments } from "./appointments-store.ts";
import {
  bookingFields,
  createBookingResponse,
  getBookingAnswers,
  parseSlotRecord,
  requireFreeSlot,
  requireNoExternalConflict,
} from "./booking.ts";
import {
  canSeeAppointment,
  requireAppointment,
  requireAppointmentByReservedId,
  requireAppointmentWithoutReservedId,
} from "./reservations.ts";
import { offerSlotToWaitingList } from "./waiting-list.ts";

/** Returns the reason why this person cannot cancel the appointment now, or undefined if it can be cancelled. */
const findCancelRefusalText = ({ clinic, person }: SignedInCall, appointment: Appointment): string | undefined => {
  // Comes before the staff check, so staff cannot cancel an inactive appointment either.
  if (!hasActiveStatus(appointment)) return "This appointment can no longer be cancelled.";
  if (mayUseBackOffice(person)) {
    // Doctors can cancel without the flag, while other staff need it. Staff return here, so the
    // notice period and the deferred cancellation below apply to patients alone.
    return person.position === "resource" || Number(person.is_operator_allowed_to_cancel_reservations)
      ? undefined
      : "You may not cancel appointments.";
  }
  const hours = toInteger(clinic.settings.resCancelMinAdvance);
  if (appointment.deferred_cancel_enabled) return "Please ask the clinic to cancel this appointment.";
  // The limit itself is still in time. With 24 hours of notice, an appointment exactly 86400
  // seconds ahead can be cancelled, and one 86399 seconds ahead cannot. Both values are wall time
  // of the clinic, so they can be subtracted directly.
  return appointment.start - clinic.wallSeconds() < hours * HOUR_SECONDS
    ? `Appointments can be cancelled until ${hours} hours before. Please call ${toText(clinic.settings.adminPhone)}.`
    : undefined;
};

/**
 * Marks the appointment as cancelled and updates its payment status. It checks no permission, so
 * callers must have done that before. The appointment stays in the store, and its slot becomes
 * free because cancelled appointments no longer count as occupied.
 */
const cancel = (clinic: Clinic, appointment: Appointment, isByClinic: boolean, reason: string) => {
  appointment.is_pending = isByClinic ? appointmentStatus.cancelledByClinic : appointmentStatus.cancelledByPatient;
  appointment.cancel_reason = reason;
  const isPaid =
    appointment.payment_status === paymentStatus.verified || appointment.payment_status === paymentStatus.authorised;
  // Does not refund payments with a `payment_mode` of 2 or more. They were made at the clinic, so the front desk
  // refunds them.
  if (isPaid && appointment.payment_mode < 2 && !isRefundPeriodOver(clinic, appointment)) {
    // Payments made with Adyen are marked as submitted for refund, others as refunded at once. If
    // the refund period is over, the payment status stays as it is.
    appointment.payment_status =
      appointment.payment_method === "adyen" ? paymentStatus.refundSubmitted : paymentStatus.refunded;
  }
};

/**
 * Returns the first word of a message about an appointment: "The" for staff, who change other people's appointments,
 * and "Your" for patients.
 */
const getTheOrYour = ({ person }: SignedInCall) => (mayUseBackOffice(person) ? "The" : "Your");

/**
 * Returns the appointments of the bundle that are not cancelled yet, so a bundle that was
 * cancelled in part gives just the rest. An appointment outside a bundle is returned alone,
 * whatever its status.
 */
const getBundleAppointments = (clinic: Clinic, appointment: Appointment): Appointment[] =>
  appointment.bundle_setid
    ? [...appointments(clinic).values()].filter(
        (otherAppointment) =>
          otherAppointment.bundle_setid === appointment.bundle_setid && isNotCancelled(otherAppointment),
      )
    : [appointment];

/**
 * Requires a confirmability of exactly 2. Any other value is refused, and the status stays
 * unchanged.
 */
const confirm = (call: SignedInCall, appointment: Appointment) => {
  if (getConfirmability(call.clinic, appointment) !== 2) {
    throw refusal("This appointment cannot be confirmed yet.");
  }
  appointment.is_pending = appointmentStatus.confirmed;
  return createBookingResponse(call, appointment, "Thank you, we look forward to seeing you.");
};

/**
 * Records whether the visit took place. The status comes from the request as a number, so text
 * that is no number arrives as NaN and is refused with the other unsupported values.
 */
const setAppointmentOutcome = (call: SignedInCall, appointment: Appointment, status: number) => {
  if (!mayUseBackOffice(call.person)) throw refusal("Only the clinic can do this.");
  if (status !== appointmentStatus.completed && status !== appointmentStatus.noShow)
    throw refusal("This is no outcome of an appointment.");
  appointment.is_pending = status;
  appointment.meeting_status = 2;
  // A patient who did not come gets no check-out time, but the meeting status above is set for
  // both outcomes.
  if (status === appointmentStatus.completed) appointment.checked_out = formatTime(call.clinic.wallSeconds());
  return createBookingResponse(call, appointment, "The appointment is up to date.");
};

/**
 * Returns whether the request changes the day, time, location or doctor. The app may also send these fields unchanged.
 */
const isReschedulingRequest = (clinic: Clinic, appointment: Appointment, data: Fields): boolean => {
  // A missing date or time falls back to the current value and so counts as unchanged. The start
  // is split into midnight and the seconds since then: 09:30 gives 34200.
  const day =
    data.start_date === undefined ? getStartOfDay(appointment.start) : clinic.parseDate(toText(data.start_date));
  const hour = data.startTime === undefined ? appointment.start % DAY_SECONDS : parseTime(toText(data.startTime));
  return (
    day !== getStartOfDay(appointment.start) ||
    hour !== appointment.start % DAY_SECONDS ||
    (toText(data.resourceid) !== "" && toText(data.resourceid) !== appointment.resourceid) ||
    (toText(data.areaid) !== "" && toText(data.areaid) !== appointment.areaid)
  );
};

/**
 * Moves the appointment within the same record, so it keeps its place in the store. The
 * permission, the status and the new slot are checked in this order before anything is written.
 */
const rescheduleAppointment = (call: SignedInCall, appointment: Appointment) => {
  const { clinic, data, person } = call;
  // Staff depend on their own flag. Patients depend on the setting of the clinic, and they cannot
  // move an appointment that belongs to a bundle.
  const canReschedule = mayUseBackOffice(person)
    ? isFlagOn(person.is_operator_allowed_to_reschedule_reservations)
    : isFlagOn(clinic.settings.allowRescheduling) && !appointment.bundle_setid;
  if (!canReschedule) throw refusal("Please ask the clinic to move this appointment.");
  if (!hasActiveStatus(appointment) || appointment.start <= clinic.wallSeconds())
    throw refusal("This appointment can no longer be moved.");
  // Starts from the current values and lets the request override them, so the app can send just
  // the fields that change. The request must be spread last, or the old values would win and the
  // appointment would not move.
  const slot = parseSlotRecord(clinic, {
    activityid: getClinicCatalogueEntry(clinic, appointment.areaid, "activities", appointment.activityid).id,
    resourceid: appointment.resourceid,
    areaid: appointment.areaid,
    member_name: getDbNameOfLocation(clinic, appointment.areaid),
    start_date: clinic.date(appointment.start),
    startTime: formatTime(appointment.start),
    ...data,
  });
  // Passes the id of this appointment so that its current slot does not block the move. Otherwise,
  // moving a visit from 10:00–10:30 to 10:15 would collide with itself.
  requireFreeSlot(call, slot, appointment.resid);
  requireNoExternalConflict(clinic, slot);
  // An appointment that still waits for approval keeps waiting after the move. One that was
  // already confirmed goes back to approved, or to waiting if the service needs approval, so a
  // confirmation does not carry over to the new time.
  const needsApproval = appointment.is_pending === appointmentStatus.toApprove || slot.activity.needsApproval;
  Object.assign(appointment, slot.time, {
    activityid: slot.activity.activityid,
    is_pending: needsApproval ? appointmentStatus.toApprove : appointmentStatus.approved,
  });
  return createBookingResponse(call, appointment, `${getTheOrYour(call)} appointment has been moved.`);
};

/**
 * Keeps the earlier appointment, which is already in the store, and cancels the one that it
 * replaces. The notice period for cancelling is not applied here.
 */
const acceptEarlierAppointment = (call: SignedInCall, earlierAppointment: Appointment, replaceable_resid: string) => {
  const laterAppointment = appointments(call.clinic).get(replaceable_resid);
  if (!hasActiveStatus(earlierAppointment) || earlierAppointment.start <= call.clinic.wallSeconds())
    throw refusal("This time is no longer available.");
  // The two must be different appointments of the same patient. Without the identity check, the
  // appointment to keep would be cancelled, and without the patient check, somebody else's could
  // be.
  if (
    !laterAppointment ||
    laterAppointment === earlierAppointment ||
    laterAppointment.userid !== earlierAppointment.userid ||
    !hasActiveStatus(laterAppointment)
  ) {
    throw refusal("There is no such appointment to replace.");
  }
  cancel(call.clinic, laterAppointment, mayUseBackOffice(call.person), "");
  earlierAppointment.replaceable_resid = "";
  // Must follow the cancellation, because an appointment occupies its slot until its status says
  // that it is cancelled.
  offerSlotToWaitingList(call.clinic, laterAppointment);
  return ok(earlierAppointment.resid, {
    msg: "The new time is yours. Your appointment at the old time has been cancelled.",
  });
};

/**
 * Creates the endpoints that change and cancel appointments. Appointments with a `reserved_legacyid` have endpoints
 * with another path, `reserved`.
 */
const createChangeEndpoints = (path: string, requireTarget: (call: SignedInCall) => Appointment): Endpoint[] => [
  rest("PUT", path, "signedIn", { accepts: `${bookingFields} resid reserved_legacyid confirm_reservation` }, (call) => {
    const { clinic, data } = call;
    const appointment = requireTarget(call);
    // The first matching case wins: confirming, moving, recording an outcome, then editing. A
    // request that changes both the time and the status therefore just moves the appointment.
    if (isFlagOn(data.confirm_reservation)) return confirm(call, appointment);
    const state = toText(data.is_pending);
    if (isReschedulingRequest(clinic, appointment, data)) return rescheduleAppointment(call, appointment);
    // The app may send the status back unchanged, which is no request for an outcome. With a
    // stored status of 1, "1" continues to the edit below and "2" goes to the outcome check.
    if (state !== "" && Number(state) !== appointment.is_pending)
      return setAppointmentOutcome(call, appointment, Number(state));
    // An empty summary clears the stored one, while a missing summary leaves it alone. Answers are
    // merged, so questions that the request does not mention keep their answers.
    if (data.summary !== undefined) appointment.summary = toText(data.summary);
    Object.assign(appointment.answers, getBookingAnswers(data));
    return createBookingResponse(call, appointment, "Your appointment is up to date.");
  }),

  rest("DELETE", path, "signedIn", { accepts: "resid reserved_legacyid bundle_setid reason" }, (call) => {
    const { clinic, data, lang, person } = call;
    const requestedAppointment = requireTarget(call);
    // Cancels the whole bundle only if the request names the bundle of this appointment. With a
    // missing or different bundle id, it cancels the single appointment.
    const cancelledAppointments =
      toText(data.bundle_setid) && toText(data.bundle_setid) === requestedAppointment.bundle_setid
        ? getBundleAppointments(clinic, requestedAppointment)
        : [requestedAppointment];
    // Checks the whole list before cancelling anything. In one combined loop, a refusal for the
    // third appointment would leave the first two cancelled.
    for (const appointment of cancelledAppointments) {
      const refusalText = findCancelRefusalText(call, appointment);
      if (refusalText) throw refusal(refusalText);
    }
    for (const appointment of cancelledAppointments) {
      cancel(clinic, appointment, mayUseBackOffice(person), toText(data.reason));
      offerSlotToWaitingList(clinic, appointment);
    }
    // Built after the loop so that the records show the cancelled status.
    const records = cancelledAppointments.map((appointment) => createAppointmentRecord(clinic, appointment, lang));
    return cancelledAppointments.length > 1
      ? ok(records, { msg: `${getTheOrYour(call)} appointments are cancelled.` })
      : ok(undefined, { msg: `${getTheOrYour(call)} appointment is cancelled.` });
  }),
];

/**
 * Both paths share the same change and cancel logic and differ in how they look up the
 * appointment. The other endpoints take a `resid`, even for appointments that have a
 * `reserved_legacyid`.
 */
export const reservationChangeEndpoints: Endpoint[] = [
  ...createChangeEndpoints("reservations/:id", requireAppointmentWithoutReservedId),
  ...createChangeEndpoints("reserved/:id", requireAppointmentByReservedId),

  rest("PUT", "reservations/:id/_replace", "signedIn", { accepts: "replaceable_resid" }, (call) =>
    acceptEarlierAppointment(call, requireAppointment(call), toText(call.data.replaceable_resid)),
  ),

  // Accepts the earlier slot that a message has offered, and cancels the patient's later appointment.
  fn("GET", "replace_reservation", "signedIn", { accepts: "resid replaceable_resid" }, (call) => {
    // The lookup reads the id from the path, but this endpoint receives it as a parameter, so the
    // call is copied with a matching path.
    const earlierAppointment = requireAppointment({ ...call, path: { id: toText(call.data.resid) } });
    return acceptEarlierAppointment(call, earlierAppointment, toText(call.data.replaceable_resid));
  }),

  rest("PUT", "reservations/:id/_payment_timeout", "signedIn", {}, (call) => {
    // Changes nothing. It tells the app whether the appointment is still active and in the future,
    // and so can still be paid.
    const appointment = requireAppointment(call);
    if (hasActiveStatus(appointment) && appointment.start > call.clinic.wallSeconds()) return ok();
    throw refusal("The time to pay for this appointment is over.");
  }),

  rest(
    "POST",
    "checkin",
    "signedIn",
    { accepts: "checkin_code checkinCode resid resourceName checkin_info" },
    ({ clinic, data, person }) => {
      // An unknown id, an appointment that the user may not see and a wrong code give the same
      // refusal, so the reply does not tell which check failed.
      const appointment = appointments(clinic).get(toText(data.resid));
      if (
        !appointment ||
        !canSeeAppointment(clinic, person, appointment) ||
        toText(data.checkin_code) !== getCheckInCode(appointment)
      ) {
        throw refusal("We could not find this appointment.");
      }
      if (!canCheckIn(clinic, appointment)) throw refusal("You can check in from 90 minutes before your appointment.");
      appointment.checked_in = formatTime(clinic.wallSeconds());
      return ok(undefined, {
        checkin_info: createCheckInInfo(appointment),
        msg: "You are checked in. Please take a seat.",
      });
    },
  ),
];
