import type { Clinic } from "../kernel/clinic.ts";
import { DAY, HOUR, MINUTE, startOfDay, timeText, type WallSeconds } from "../kernel/time.ts";
import { wireMethod } from "../providers/methods.ts";
import { type Appointment, firstReserved, newAppointment, payment, pending } from "../resources/appointment.ts";
import { catalogue } from "./catalogue.ts";
import { paymentServices } from "./payment-services.ts";

type Place = Pick<Appointment, "start" | "areaid">;

/** A time in the doctor's own hours, on the first working day from `days` on (before it, for the past). */
const workingTime = (clinic: Clinic, resourceid: string, days: number, position: number): Place => {
  const week = catalogue(clinic).doctors.find((one) => one.resourceid === resourceid)?.week ?? {};
  const step = days < 0 ? -DAY : DAY;
  let day = startOfDay(clinic.wall()) + days * DAY;
  for (let tried = 0; tried < 7; tried++, day += step) {
    const hours = week[new Date(day * 1000).getUTCDay()];
    if (hours) return { areaid: hours[0], start: day + hours[1] * HOUR + position * 30 * MINUTE };
  }
  return { areaid: "1", start: day };
};

export const demoAppointments = (clinic: Clinic): Appointment[] => {
  const now = clinic.wall();
  const { activities } = catalogue(clinic);
  let lastId = 7000;

  const add = (
    userid: string,
    activityid: string,
    resourceid: string,
    place: Place,
    more: Partial<Appointment> = {},
  ) => {
    const minutes = activities.find((one) => one.activityid === activityid)?.duration ?? 30;
    const resid = String(++lastId);
    return newAppointment(clinic, {
      resid,
      userid,
      activityid,
      resourceid,
      ...place,
      end: place.start + minutes * MINUTE,
      created: clinic.unix() - 20 * DAY + lastId,
      legacyid: `L${resid}`,
      ...more,
    });
  };
  const on = (resourceid: string, days: number, position = 0) => workingTime(clinic, resourceid, days, position);
  const inMinutes = (minutes: number): WallSeconds => Math.ceil((now + minutes * MINUTE) / 300) * 300;
  const online = (payment_status: number, more: Partial<Appointment> = {}) => ({
    payment_status,
    payment_method: "paypal",
    ...more,
  });

  /** What has to be paid in advance, and still can be. */
  const justBooked = { is_pending: pending.toApprove, created: clinic.unix() - HOUR };

  const { approved, toApprove, confirmed, cancelledByPatient, cancelledByClinic, completed, noShow } = pending;
  const anna = "1001";
  const leo = "1002";

  const future = [
    // Starts soon: can be checked in now.
    add(anna, "101", "309", { areaid: "1", start: inMinutes(30) }),
    add(leo, "102", "306", { areaid: "1", start: inMinutes(50) }, { checked_in: timeText(now) }),
    add(anna, "102", "301", on("301", 2), { summary: "About my blood pressure values" }),
    add(anna, "301", "303", on("303", 9, 1)),
    add(anna, "204", "302", on("302", 10, 2), { is_pending: toApprove, legacyid: "" }),
    add(anna, "104", "306", on("306", 6, 1), online(payment.pending, justBooked)),
    add(anna, "202", "302", on("302", 12, 3), online(payment.pending)),
    add(anna, "201", "301", on("301", 14, 2), online(payment.verified)),
    add(anna, "603", "307", on("307", 15, 2), online(payment.submitted)),
    add(anna, "304", "303", on("303", 16, 3), online(payment.authorised, { payment_method: "adyen" })),
    add(anna, "601", "307", on("307", 18, 4), { is_pending: confirmed }),
    add(anna, "103", "306", on("306", 20, 2)),
    add(anna, "403", "304", on("304", 22, 1), { deferred_cancel_enabled: 2 }),
    add(anna, "504", "305", on("305", 24, 1), { deferred_cancel_enabled: 1 }),
    add(anna, "801", "320", on("320", 26, 0), { bundle_setid: "S1" }),
    add(anna, "802", "320", on("320", 26, 1), { bundle_setid: "S1" }),
    add(leo, "401", "304", on("304", 8, 4)),
    add("1003", "201", "302", on("302", 5, 1), { reserved_legacyid: firstReserved }),
  ];

  const past = [
    add(anna, "101", "301", on("301", -20), { is_pending: completed, checked_in: "09:00", checked_out: "09:25" }),
    add(anna, "301", "303", on("303", -45, 2), { is_pending: completed, checked_in: "09:55", checked_out: "10:20" }),
    add(anna, "702", "308", on("308", -60, 1), { is_pending: noShow }),
    add(anna, "201", "302", on("302", -70, 3), online(payment.refunded, { is_pending: cancelledByPatient })),
    add(anna, "203", "302", on("302", -80, 2), online(payment.refunded, { is_pending: cancelledByClinic })),
    add(
      anna,
      "302",
      "303",
      on("303", -90, 1),
      online(payment.refundSubmitted, { is_pending: cancelledByPatient, payment_method: "adyen" }),
    ),
    add(anna, "104", "306", on("306", -95), online(payment.pending, { is_pending: cancelledByClinic })),
    add(anna, "501", "305", on("305", -100), { is_pending: cancelledByPatient }),
    add(anna, "601", "307", on("307", -120), { is_pending: approved }),
    // The front desk has taken the coupon off.
    add(
      anna,
      "202",
      "302",
      on("302", -130),
      online(payment.verified, { payment_mode: 5, couponid: "1", is_pending: completed }),
    ),
  ];

  // Elena Marchetti's and Paolo Ferrante's agendas are never empty.
  const others = ["1009", "1010", "1011", "1012", "1013", "1015"].flatMap((userid, position) => [
    add(userid, "102", "301", { areaid: "1", start: startOfDay(now) + 9 * HOUR + position * 40 * MINUTE }),
    add(userid, "201", "302", on("302", position + 1, position + 2), {
      is_pending: position % 3 ? approved : confirmed,
    }),
    add(userid, "101", "301", on("301", -7 * (position + 1), 1), { is_pending: completed }),
  ]);

  // Later additions stand last, so that the others keep their ids.
  // A place in the waiting list has paid off: an earlier time than the eye examination to come.
  const later = future.find((one) => one.activityid === "601");
  const onOwnForm = add(anna, "702", "308", on("308", 11, 2), { deferred_cancel_enabled: 2 });
  const offered = add(anna, "601", "307", on("307", 4, 3), { replaceable_resid: later?.resid ?? "" });

  // Petra Lenz has one appointment to pay by each method: 7201 is for the service 901, and so on.
  const unpaid = paymentServices.map(([activityid, _, method, more], position) =>
    add("1017", activityid, "306", on("306", 7 + position, position % 4), {
      resid: String(7201 + position),
      payment_status: payment.pending,
      payment_method: wireMethod(method),
      ...(more?.payment === 2 && justBooked),
    }),
  );

  // Elena Marchetti has two visits outside her free times every day, and a patient who waits in front of the camera.
  const everyDay = [1, 2, 3, 4, 5, 6, 7].flatMap((days) =>
    ["1012", "1015"].map((userid, position) => {
      const start = startOfDay(now) + days * DAY + 8 * HOUR + position * 30 * MINUTE;
      return add(userid, position ? "103" : "102", "301", { areaid: "1", start });
    }),
  );
  const video = add(
    "1012",
    "104",
    "301",
    { areaid: "1", start: inMinutes(20) },
    online(payment.verified, { meeting_status: 3, summary: "The rash has come back since Sunday." }),
  );

  return [...future, ...past, ...others, offered, onOwnForm, ...unpaid, ...everyDay, video];
};
