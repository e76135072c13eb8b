import type { Clinic } from "../kernel/clinic.ts";
import {
  DAY_SECONDS,
  formatTime,
  getStartOfDay,
  HOUR_SECONDS,
  MINUTE_SECONDS,
  type WallSeconds,
} from "../kernel/time.ts";
import { getPaymentMethodApiName } from "../providers/payment-methods.ts";
import {
  type Appointment,
  appointmentStatus,
  createAppointment,
  FIRST_RESERVED_LEGACY_ID,
  paymentStatus,
} from "../resources/appointment.ts";
import { catalogue } from "./catalogue.ts";
import { servicesPerPaymentMethod } from "./services-per-payment-method.ts";

type TimeAndLocation = Pick<Appointment, "start" | "areaid">;

/**
 * Returns a location and start time from the doctor's working hours. Begins with the day that is `days` away from
 * today, and searches for a working day from there: forwards, or backwards if `days` is negative. The start time is
 * `halfHours` half-hours after the doctor begins to work.
 */
const chooseAppointmentTime = (
  clinic: Clinic,
  resourceid: string,
  days: number,
  halfHours: number,
): TimeAndLocation => {
  const week = catalogue(clinic).doctors.find((doctor) => doctor.resourceid === resourceid)?.weeklyHours ?? {};
  const step = days < 0 ? -DAY_SECONDS : DAY_SECONDS;
  let day = getStartOfDay(clinic.wallSeconds()) + days * DAY_SECONDS;
  for (let attempt = 0; attempt < 7; attempt++, day += step) {
    const hours = week[new Date(day * 1000).getUTCDay()];
    if (hours) return { areaid: hours[0], start: day + hours[1] * HOUR_SECONDS + halfHours * 30 * MINUTE_SECONDS };
  }
  return { areaid: "1", start: day };
};

export const createDemoAppointments = (clinic: Clinic): Appointment[] => {
  const now = clinic.wallSeconds();
  const { activities } = catalogue(clinic);
  let lastId = 7000;

  const add = (
    userid: string,
    activityid: string,
    resourceid: string,
    timeAndLocation: TimeAndLocation,
    otherFields: Partial<Appointment> = {},
  ) => {
    const minutes = activities.find((activity) => activity.activityid === activityid)?.duration ?? 30;
    const resid = String(++lastId);
    return createAppointment(clinic, {
      resid,
      userid,
      activityid,
      resourceid,
      ...timeAndLocation,
      end: timeAndLocation.start + minutes * MINUTE_SECONDS,
      created: clinic.unixSeconds() - 20 * DAY_SECONDS + lastId,
      legacyid: `L${resid}`,
      ...otherFields,
    });
  };
  const getDoctorTime = (resourceid: string, days: number, position = 0) =>
    chooseAppointmentTime(clinic, resourceid, days, position);
  const inMinutes = (minutes: number): WallSeconds => Math.ceil((now + minutes * MINUTE_SECONDS) / 300) * 300;
  const createPaymentStatusFields = (payment_status: number, otherFields: Partial<Appointment> = {}) => ({
    payment_status,
    payment_method: "paypal",
    ...otherFields,
  });

  /**
   * Fields of an appointment that must be paid in advance. It was booked an hour ago, so the time limit for paying has
   * not passed.
   */
  const awaitingPaymentFields = {
    is_pending: appointmentStatus.toApprove,
    created: clinic.unixSeconds() - HOUR_SECONDS,
  };

  const { approved, toApprove, confirmed, cancelledByPatient, cancelledByClinic, completed, noShow } =
    appointmentStatus;
  const anna = "1001";
  const leo = "1002";

  const future = [
    // Starts in about 30 minutes, so the patient can check in now.
    add(anna, "101", "309", { areaid: "1", start: inMinutes(30) }),
    add(leo, "102", "306", { areaid: "1", start: inMinutes(50) }, { checked_in: formatTime(now) }),
    add(anna, "102", "301", getDoctorTime("301", 2), { summary: "About my blood pressure values" }),
    add(anna, "301", "303", getDoctorTime("303", 9, 1)),
    add(anna, "204", "302", getDoctorTime("302", 10, 2), { is_pending: toApprove, legacyid: "" }),
    add(
      anna,
      "104",
      "306",
      getDoctorTime("306", 6, 1),
      createPaymentStatusFields(paymentStatus.pending, awaitingPaymentFields),
    ),
    add(anna, "202", "302", getDoctorTime("302", 12, 3), createPaymentStatusFields(paymentStatus.pending)),
    add(anna, "201", "301", getDoctorTime("301", 14, 2), createPaymentStatusFields(paymentStatus.verified)),
    add(anna, "603", "307", getDoctorTime("307", 15, 2), createPaymentStatusFields(paymentStatus.submitted)),
    add(
      anna,
      "304",
      "303",
      getDoctorTime("303", 16, 3),
      createPaymentStatusFields(paymentStatus.authorised, { payment_method: "adyen" }),
    ),
    add(anna, "601", "307", getDoctorTime("307", 18, 4), { is_pending: confirmed }),
    add(anna, "103", "306", getDoctorTime("306", 20, 2)),
    add(anna, "403", "304", getDoctorTime("304", 22, 1), { deferred_cancel_enabled: 2 }),
    add(anna, "504", "305", getDoctorTime("305", 24, 1), { deferred_cancel_enabled: 1 }),
    add(anna, "801", "320", getDoctorTime("320", 26, 0), { bundle_setid: "S1" }),
    add(anna, "802", "320", getDoctorTime("320", 26, 1), { bundle_setid: "S1" }),
    add(leo, "401", "304", getDoctorTime("304", 8, 4)),
    add("1003", "201", "302", getDoctorTime("302", 5, 1), { reserved_legacyid: FIRST_RESERVED_LEGACY_ID }),
  ];

  const past = [
    add(anna, "101", "301", getDoctorTime("301", -20), {
      is_pending: completed,
      checked_in: "09:00",
      checked_out: "09:25",
    }),
    add(anna, "301", "303", getDoctorTime("303", -45, 2), {
      is_pending: completed,
      checked_in: "09:55",
      checked_out: "10:20",
    }),
    add(anna, "702", "308", getDoctorTime("308", -60, 1), { is_pending: noShow }),
    add(
      anna,
      "201",
      "302",
      getDoctorTime("302", -70, 3),
      createPaymentStatusFields(paymentStatus.refunded, { is_pending: cancelledByPatient }),
    ),
    add(
      anna,
      "203",
      "302",
      getDoctorTime("302", -80, 2),
      createPaymentStatusFields(paymentStatus.refunded, { is_pending: cancelledByClinic }),
    ),
    add(
      anna,
      "302",
      "303",
      getDoctorTime("303", -90, 1),
      createPaymentStatusFields(paymentStatus.refundSubmitted, {
        is_pending: cancelledByPatient,
        payment_method: "adyen",
      }),
    ),
    add(
      anna,
      "104",
      "306",
      getDoctorTime("306", -95),
      createPaymentStatusFields(paymentStatus.pending, { is_pending: cancelledByClinic }),
    ),
    add(anna, "501", "305", getDoctorTime("305", -100), { is_pending: cancelledByPatient }),
    add(anna, "601", "307", getDoctorTime("307", -120), { is_pending: approved }),
    // Paid at the front desk (`payment_mode` 5), which has deducted a coupon from the price.
    add(
      anna,
      "202",
      "302",
      getDoctorTime("302", -130),
      createPaymentStatusFields(paymentStatus.verified, { payment_mode: 5, couponid: "1", is_pending: completed }),
    ),
  ];

  // Appointments of other patients, so that the calendars of Elena Marchetti and Paolo Ferrante are not empty.
  const otherPatientsAppointments = ["1009", "1010", "1011", "1012", "1013", "1015"].flatMap((userid, position) => [
    add(userid, "102", "301", {
      areaid: "1",
      start: getStartOfDay(now) + 9 * HOUR_SECONDS + position * 40 * MINUTE_SECONDS,
    }),
    add(userid, "201", "302", getDoctorTime("302", position + 1, position + 2), {
      is_pending: position % 3 ? approved : confirmed,
    }),
    add(userid, "101", "301", getDoctorTime("301", -7 * (position + 1), 1), { is_pending: completed }),
  ]);

  // The clinic offers Anna the earlier slot `offeredAppointment` instead of `laterAppointment`. Create new appointments
  // below the existing ones. Otherwise the existing ones get other ids.
  const laterAppointment = future.find((appointment) => appointment.activityid === "601");
  const cancelledByFormAppointment = add(anna, "702", "308", getDoctorTime("308", 11, 2), {
    deferred_cancel_enabled: 2,
  });
  const offeredAppointment = add(anna, "601", "307", getDoctorTime("307", 4, 3), {
    replaceable_resid: laterAppointment?.resid ?? "",
  });

  // Petra Lenz has one unpaid appointment for each payment method, beginning with 7201 for service 901.
  const unpaidAppointments = servicesPerPaymentMethod.map(([activityid, _, method, otherFields], position) =>
    add("1017", activityid, "306", getDoctorTime("306", 7 + position, position % 4), {
      resid: String(7201 + position),
      payment_status: paymentStatus.pending,
      payment_method: getPaymentMethodApiName(method),
      ...(otherFields?.payment === 2 && awaitingPaymentFields),
    }),
  );

  // On each of the next seven days, Elena Marchetti has appointments at 8:00 and 8:30, which is before her bookable
  // hours. She also has a video appointment today, whose patient is already waiting.
  const dailyAppointments = [1, 2, 3, 4, 5, 6, 7].flatMap((days) =>
    ["1012", "1015"].map((userid, position) => {
      const start = getStartOfDay(now) + days * DAY_SECONDS + 8 * HOUR_SECONDS + position * 30 * MINUTE_SECONDS;
      return add(userid, position ? "103" : "102", "301", { areaid: "1", start });
    }),
  );
  const videoAppointment = add(
    "1012",
    "104",
    "301",
    { areaid: "1", start: inMinutes(20) },
    createPaymentStatusFields(paymentStatus.verified, {
      meeting_status: 3,
      summary: "The rash has come back since Sunday.",
    }),
  );

  return [
    ...future,
    ...past,
    ...otherPatientsAppointments,
    offeredAppointment,
    cancelledByFormAppointment,
    ...unpaidAppointments,
    ...dailyAppointments,
    videoAppointment,
  ];
};
