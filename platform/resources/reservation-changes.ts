import { clinicAt, ownName } from "../demo/members.ts";
import { mayUseBackOffice } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, fn, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { type Fields, flag, text, whole } from "../kernel/fields.ts";
import { DAY, HOUR, parseTime, startOfDay, timeText } from "../kernel/time.ts";
import { type Appointment, payment, pending, stands } from "./appointment.ts";
import {
  appointmentRecord,
  canCheckIn,
  checkInCode,
  checkInInfo,
  confirmability,
  isActive,
  isPastRefund,
} from "./appointment-record.ts";
import { appointments } from "./appointments-store.ts";
import { answersFrom, askOtherSystems, bookedAnswer, bookingFields, claimTime, readSlot } from "./booking.ts";
import { maySee, namedAppointment, ownAppointment, reservedAppointment } from "./reservations.ts";
import { offerToWaiting } from "./waiting-list.ts";

/** Why this person cannot cancel this appointment now; nothing when it can go. */
const obstacleToCancel = ({ clinic, person }: SignedInCall, one: Appointment): string | undefined => {
  if (!isActive(one)) return "This appointment can no longer be cancelled.";
  if (mayUseBackOffice(person)) {
    return person.position === "resource" || Number(person.is_operator_allowed_to_cancel_reservations)
      ? undefined
      : "You may not cancel appointments.";
  }
  const hours = whole(clinic.settings.resCancelMinAdvance);
  if (one.deferred_cancel_enabled) return "Please ask the clinic to cancel this appointment.";
  return one.start - clinic.wall() < hours * HOUR
    ? `Appointments can be cancelled until ${hours} hours before. Please call ${text(clinic.settings.adminPhone)}.`
    : undefined;
};

const cancel = (clinic: Clinic, one: Appointment, byClinic: boolean, reason: string) => {
  one.is_pending = byClinic ? pending.cancelledByClinic : pending.cancelledByPatient;
  one.cancel_reason = reason;
  const isPaid = one.payment_status === payment.verified || one.payment_status === payment.authorised;
  // From 2 on it was paid at the clinic, whose front desk gives it back.
  if (isPaid && one.payment_mode < 2 && !isPastRefund(clinic, one)) {
    one.payment_status = one.payment_method === "adyen" ? payment.refundSubmitted : payment.refunded;
  }
};

/** Staff act for somebody else. */
const toWhom = ({ person }: SignedInCall) => (mayUseBackOffice(person) ? "The" : "Your");

const setOf = (clinic: Clinic, one: Appointment): Appointment[] =>
  one.bundle_setid
    ? [...appointments(clinic).values()].filter((each) => each.bundle_setid === one.bundle_setid && stands(each))
    : [one];

const confirm = (call: SignedInCall, one: Appointment) => {
  if (confirmability(call.clinic, one) !== 2) {
    throw refusal("This appointment cannot be confirmed yet.");
  }
  one.is_pending = pending.confirmed;
  return bookedAnswer(call, one, "Thank you, we look forward to seeing you.");
};

const finish = (call: SignedInCall, one: Appointment, state: number) => {
  if (!mayUseBackOffice(call.person)) throw refusal("Only the clinic can do this.");
  if (state !== pending.completed && state !== pending.noShow) throw refusal("This is no outcome of an appointment.");
  one.is_pending = state;
  one.meeting_status = 2;
  if (state === pending.completed) one.checked_out = timeText(call.clinic.wall());
  return bookedAnswer(call, one, "The appointment is up to date.");
};

/** A changed record may come back whole; only another day, hour, place or doctor moves the appointment. */
const otherTime = (clinic: Clinic, one: Appointment, data: Fields): boolean => {
  const day = data.start_date === undefined ? startOfDay(one.start) : clinic.parseDate(text(data.start_date));
  const hour = data.startTime === undefined ? one.start % DAY : parseTime(text(data.startTime));
  return (
    day !== startOfDay(one.start) ||
    hour !== one.start % DAY ||
    (text(data.resourceid) !== "" && text(data.resourceid) !== one.resourceid) ||
    (text(data.areaid) !== "" && text(data.areaid) !== one.areaid)
  );
};

const move = (call: SignedInCall, one: Appointment) => {
  const { clinic, data, person } = call;
  const allowed = mayUseBackOffice(person)
    ? flag(person.is_operator_allowed_to_reschedule_reservations)
    : flag(clinic.settings.allowRescheduling) && !one.bundle_setid;
  if (!allowed) throw refusal("Please ask the clinic to move this appointment.");
  if (!isActive(one) || one.start <= clinic.wall()) throw refusal("This appointment can no longer be moved.");
  const slot = readSlot(clinic, {
    activityid: ownName(clinic, one.areaid, "activities", one.activityid).id,
    resourceid: one.resourceid,
    areaid: one.areaid,
    member_name: clinicAt(clinic, one.areaid),
    start_date: clinic.date(one.start),
    startTime: timeText(one.start),
    ...data,
  });
  claimTime(call, slot, one.resid);
  askOtherSystems(clinic, slot);
  const waits = one.is_pending === pending.toApprove || slot.activity.needsApproval;
  Object.assign(one, slot.time, {
    activityid: slot.activity.activityid,
    is_pending: waits ? pending.toApprove : pending.approved,
  });
  return bookedAnswer(call, one, `${toWhom(call)} appointment has been moved.`);
};

const replace = (call: SignedInCall, kept: Appointment, replaceable_resid: string) => {
  const replaced = appointments(call.clinic).get(replaceable_resid);
  if (!isActive(kept) || kept.start <= call.clinic.wall()) throw refusal("This time is no longer available.");
  if (!replaced || replaced === kept || replaced.userid !== kept.userid || !isActive(replaced)) {
    throw refusal("There is no such appointment to replace.");
  }
  cancel(call.clinic, replaced, mayUseBackOffice(call.person), "");
  kept.replaceable_resid = "";
  offerToWaiting(call.clinic, replaced);
  return ok(kept.resid, { msg: "The new time is yours. Your appointment at the old time has been cancelled." });
};

/** Both collections take the same changes. */
const changesOf = (path: string, named: (call: SignedInCall) => Appointment): Endpoint[] => [
  rest("PUT", path, "signedIn", { accepts: `${bookingFields} resid reserved_legacyid confirm_reservation` }, (call) => {
    const { clinic, data } = call;
    const one = named(call);
    if (flag(data.confirm_reservation)) return confirm(call, one);
    const state = text(data.is_pending);
    if (otherTime(clinic, one, data)) return move(call, one);
    if (state !== "" && Number(state) !== one.is_pending) return finish(call, one, Number(state));
    if (data.summary !== undefined) one.summary = text(data.summary);
    Object.assign(one.answers, answersFrom(data));
    return bookedAnswer(call, one, "Your appointment is up to date.");
  }),

  rest("DELETE", path, "signedIn", { accepts: "resid reserved_legacyid bundle_setid reason" }, (call) => {
    const { clinic, data, lang, person } = call;
    const first = named(call);
    const all =
      text(data.bundle_setid) && text(data.bundle_setid) === first.bundle_setid ? setOf(clinic, first) : [first];
    for (const one of all) {
      const obstacle = obstacleToCancel(call, one);
      if (obstacle) throw refusal(obstacle);
    }
    for (const one of all) {
      cancel(clinic, one, mayUseBackOffice(person), text(data.reason));
      offerToWaiting(clinic, one);
    }
    const records = all.map((one) => appointmentRecord(clinic, one, lang));
    return all.length > 1
      ? ok(records, { msg: `${toWhom(call)} appointments are cancelled.` })
      : ok(undefined, { msg: `${toWhom(call)} appointment is cancelled.` });
  }),
];

export const reservationChanges: Endpoint[] = [
  ...changesOf("reservations/:id", ownAppointment),
  ...changesOf("reserved/:id", reservedAppointment),

  rest("PUT", "reservations/:id/_replace", "signedIn", { accepts: "replaceable_resid" }, (call) =>
    replace(call, namedAppointment(call), text(call.data.replaceable_resid)),
  ),

  // The same, from the message that offers the earlier time.
  fn("GET", "replace_reservation", "signedIn", { accepts: "resid replaceable_resid" }, (call) => {
    const kept = namedAppointment({ ...call, path: { id: text(call.data.resid) } });
    return replace(call, kept, text(call.data.replaceable_resid));
  }),

  rest("PUT", "reservations/:id/_payment_timeout", "signedIn", {}, (call) => {
    const one = namedAppointment(call);
    if (isActive(one) && one.start > call.clinic.wall()) return ok();
    throw refusal("The time to pay for this appointment is over.");
  }),

  rest(
    "POST",
    "checkin",
    "signedIn",
    { accepts: "checkin_code checkinCode resid resourceName checkin_info" },
    ({ clinic, data, person }) => {
      const one = appointments(clinic).get(text(data.resid));
      if (!one || !maySee(clinic, person, one) || text(data.checkin_code) !== checkInCode(one)) {
        throw refusal("We could not find this appointment.");
      }
      if (!canCheckIn(clinic, one)) throw refusal("You can check in from 90 minutes before your appointment.");
      one.checked_in = timeText(clinic.wall());
      return ok(undefined, { checkin_info: checkInInfo(one), msg: "You are checked in. Please take a seat." });
    },
  ),
];
