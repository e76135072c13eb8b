/*
 * Checks how raw appointment fields turn into a status, a colour class, a place in time and a
 * payment state. Tables of small field objects are completed with a start date where one is
 * needed, and then passed to the real functions together with one fake instance. Results depend on
 * the current time, so the clock is faked before each test, and the tests about time move it
 * again. The login mock is the other shared state, and it is reset at the same moment.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import * as status from "./reservation-status.ts";
import { createReservationStatusInfo } from "./reservation-status-info.ts";

/**
 * With the `eu` format the day comes first, so "01/11/2026" is the first of November. The time
 * zone is the clinic's, and all start and end times below are read in it.
 */
const settings: Record<string, unknown> = { dateFormat: "eu", timeZone: "America/New_York" };
/**
 * Kept as a separate mock so that a single test can log a doctor in. The hook below sets it back
 * to false for the next test.
 */
const isResourceLoggedIn = vi.fn(() => false);
const KIV = fakeKiv({
  isResourceLoggedIn,
  isAdminLoggedIn: () => false,
  config: {
    getInstanceConfig: (name: string) => settings[name],
    getKivImageBaseUrl: () => "/img",
    // Answers `pt_BR` for any name, including the `lang` setting from which the file name of the
    // paid stamp is derived.
    get: () => "pt_BR",
  },
});

beforeEach(() => {
  // Noon at the clinic, which is four hours behind UTC in June. The dates in the tests are chosen
  // around this moment.
  vi.useFakeTimers({ now: new Date("2026-06-15T12:00-04:00") });
  isResourceLoggedIn.mockReturnValue(false);
});
afterEach(() => void vi.useRealTimers());

/**
 * Starts 21 hours after the faked time. With a start in the past, the rows that expect `success`
 * would get `gray` instead.
 */
const futureStart = { start_date: "16/06/2026", startTime: "09:00" };

const REFUNDED_TEXT = "Payment refunded";
/**
 * The value 2 makes payment compulsory. It changes the result for the same state: with
 * `is_pending` 1 and `payment_status` 1, the status is `PAYMENT_SUBMITTED` with it and
 * `PENDING_APPROVAL` without it.
 */
const COMPULSORY_PAYMENT = { payment_required: 2 };
/**
 * Each row holds the fields, the status key, the text and the class. Numbers and numeric texts are
 * mixed because records may contain either. A missing payment status differs from 0: a
 * cancellation with `is_pending` 4 is `NOT_PAID` for 0, where a payment was requested, but
 * `CANCELLED` for null.
 */
const cases: [ReservationFields, string, string, string][] = [
  [{ is_pending: 1, payment_status: 0 }, "PAYMENT_PENDING", "Payment pending", "warning"],
  [{ is_pending: "0", payment_required: "2", payment_status: null }, "PAYMENT_PENDING", "Payment pending", "warning"],
  // A coupon has reduced the price to zero, so there is no pending payment.
  [
    { is_pending: 1, payment_status: 0, couponid: 3, online_activityPrice: "0.00" },
    "PENDING_APPROVAL",
    "Pending Approval",
    "warning",
  ],
  [
    { is_pending: 0, ...COMPULSORY_PAYMENT, payment_status: 1 },
    "PAYMENT_SUBMITTED",
    "Payment Pending Confirmation",
    "success",
  ],
  [{ is_pending: 1, payment_status: null }, "PENDING_APPROVAL", "Pending Approval", "warning"],
  [{ is_pending: 1, payment_status: 1 }, "PENDING_APPROVAL", "Pending Approval", "warning"],
  [
    { is_pending: 1, ...COMPULSORY_PAYMENT, payment_status: 1 },
    "PAYMENT_SUBMITTED",
    "Payment Pending Confirmation",
    "success",
  ],
  [{ is_pending: 1, payment_status: 2 }, "PENDING_APPROVAL", "Pending Approval", "warning"],
  [{ is_pending: 4, payment_status: 3 }, "PAYMENT_REFUNDED", REFUNDED_TEXT, "gray"],
  [{ is_pending: 3, payment_status: "3" }, "PAYMENT_REFUNDED", REFUNDED_TEXT, "gray"],
  [{ is_pending: 6, payment_status: 2 }, "NO_SHOW", "No Show", "gray"],
  [{ is_pending: 4, payment_status: 4 }, "PAYMENT_REFUND_SUBMITTED", "Payment refund submitted", "gray"],
  [{ is_pending: 3, payment_status: 4 }, "PAYMENT_REFUND_SUBMITTED", "Payment refund submitted", "gray"],
  [{ is_pending: 4, payment_status: 0 }, "NOT_PAID", "Not paid", "gray"],
  [{ is_pending: 4, payment_status: "" }, "NOT_PAID", "Not paid", "gray"],
  [{ is_pending: 3, payment_status: 0 }, "CANCELLED", "Cancelled", "gray"],
  [{ is_pending: 4, payment_status: null }, "CANCELLED", "Cancelled", "gray"],
  [{ is_pending: 2, payment_status: 1 }, "PAYMENT_SUBMITTED", "Payment Pending Confirmation", "success"],
  [{ is_pending: 0, ...COMPULSORY_PAYMENT, payment_status: "2" }, "PAID", "Paid", "success"],
  [{ is_pending: 0, payment_status: 5, payment_mode: 1 }, "PAID", "Paid", "success"],
  [{ is_pending: 0, payment_status: 2, payment_mode: "5" }, "PAID_MANUALLY", "Kiv Manual Payment Status", "success"],
  [{ is_pending: 0, payment_status: 3 }, "CONFIRMED", "Confirmed", "success"],
  [{ is_pending: 2 }, "CONFIRMED_BY_PATIENT", "KIV Confirmed by patient", "success"],
  [{ is_pending: 0, checked_in: 0 }, "CONFIRMED", "Confirmed", "success"],
  [{ is_pending: 5, checked_out: 1 }, "CONFIRMED", "Confirmed", "success"],
  [{ is_pending: 0, replaceable_resid: "7" }, "OFFERED", "Kiv Visit Offered", "warning"],
  [{ is_pending: 3, payment_status: null, replaceable_resid: "7" }, "CANCELLED", "Cancelled", "gray"],
  [{ is_pending: 2, checked_in: 1_700_000_000 }, "CHECKED_IN", "Checkin Status Checkedin", "success"],
];

describe("an appointment's status", () => {
  // Both functions can share one expected text because no row combines a paid status with a
  // check-in, and no doctor is logged in. In those two situations their results differ, which
  // separate tests cover.
  it.each(cases)("%j is %s", (fields, tag, text, statusClass) => {
    const reservation = { ...futureStart, ...fields };
    expect(status.getReservationStatusTag(KIV, reservation)).toEqual({
      status_text: text,
      status_class: statusClass,
      new_status: `APPOINTMENT_STATUS_TAG_${tag}`,
    });
    // Compares only part of the result, since it also contains a colour and, for some statuses,
    // alert or stamp fields.
    expect(createReservationStatusInfo(KIV, reservation)).toMatchObject({
      status_text: text,
      status_class: statusClass,
    });
  });

  it("adds the check-in only to the tag of a paid appointment", () => {
    // The payment decides the status before the check-in is looked at, so the key is `PAID`. The
    // tag function then appends the check-in itself.
    const paidAppointment = { ...futureStart, payment_status: 2, checked_in: 5 };
    expect(status.getReservationStatusTag(KIV, paidAppointment)).toMatchObject({
      status_text: "Paid - Checkin Status Checkedin",
      new_status: "APPOINTMENT_STATUS_TAG_PAID_CHECKED_IN",
    });
    // Payment mode 2 is one of the offline modes, which turns a received payment into
    // `PAID_MANUALLY`.
    expect(status.getReservationStatusTag(KIV, { ...paidAppointment, payment_mode: 2 }).new_status).toBe(
      "APPOINTMENT_STATUS_TAG_PAID_MANUALLY_CHECKED_IN",
    );
    expect(createReservationStatusInfo(KIV, paidAppointment).status_text).toBe("Paid");
  });

  it("shows the check-out to the doctor", () => {
    isResourceLoggedIn.mockReturnValue(true);
    // The check-in is set as well, to show that the check-out takes precedence over it. For anyone
    // but the doctor, the same fields would give `CHECKED_IN`.
    const checkedOutAppointment = { ...futureStart, is_pending: 5, checked_in: 1, checked_out: 1 };
    expect(status.getReservationStatusTag(KIV, checkedOutAppointment).new_status).toBe(
      "APPOINTMENT_STATUS_TAG_CHECKED_OUT",
    );
  });

  it("uses grey for past successful appointments, and keeps warnings", () => {
    // One minute before the faked noon, so the appointment has only just started.
    const pastStart = { start_date: "15/06/2026", startTime: "11:59" };
    const getStatusClass = (fields: ReservationFields) =>
      status.getReservationStatusTag(KIV, { ...pastStart, ...fields }).status_class;
    // The three statuses are `CONFIRMED`, `PAID` and `PENDING_APPROVAL`. Only the class `success`
    // depends on the time, so the last one stays a warning.
    expect([
      getStatusClass({ is_pending: 0 }),
      getStatusClass({ payment_status: 2 }),
      getStatusClass({ is_pending: 1 }),
    ]).toEqual(["gray", "gray", "warning"]);
    // The class follows the time but the colour does not, so the two deliberately disagree here.
    expect(createReservationStatusInfo(KIV, { ...pastStart, is_pending: 0 })).toMatchObject({
      status_class: "gray",
      status_color: "#85ca19",
    });
  });

  it("creates the alert and the stamp of the printed page", () => {
    expect(createReservationStatusInfo(KIV, { ...futureStart, is_pending: 1 })).toMatchObject({
      status_color: "#ffc900",
      reservation_status: "Pending Approval Appointment SMS Confirmation",
      reservation_status_class: "alert alert-warning",
    });
    // A no-show has no alert class, so the key has to be absent. A key with the value undefined
    // would fail this check.
    expect(createReservationStatusInfo(KIV, { ...futureStart, is_pending: 6 })).not.toHaveProperty(
      "reservation_status",
    );
    const paidAppointment = { ...futureStart, payment_status: 2, activityPrice: 50 };
    // The stamp is optional in the type, hence the default. If it were missing, the element count
    // below would be 0 and the test would fail.
    const { print_reservation_paid_stamp = "", price } = createReservationStatusInfo(KIV, paidAppointment);
    expect(price).toBe(50);
    expect(createReservationStatusInfo(KIV, { ...paidAppointment, online_activityPrice: "40" }).price).toBe("40");
    // Parsing the HTML and counting the elements shows that the attribute values have not broken
    // out of the image tag.
    const page = document.createElement("div");
    page.innerHTML = print_reservation_paid_stamp;
    expect(page.querySelectorAll("*")).toHaveLength(1);
    expect(page.querySelector("img")?.getAttribute("src")).toMatch(/^\/img\/paid-en\.jpg$/);
  });
});

describe("an appointment's time", () => {
  // The device is in Rome, six hours ahead of the clinic in New York. The difference is five hours while only one of
  // the two countries has changed its clocks.
  it.each([
    [
      "is in the future if its start has passed in the device's time zone, but not in the clinic's",
      "2026-06-15T12:59:59Z",
      "15/06/2026",
      "09:00",
      false,
    ],
    ["is in the past if it has begun at the clinic", "2026-06-15T13:00:01Z", "15/06/2026", "09:00", true],
    [
      "is in the future a minute before the start, after the device's clock change",
      "2026-10-25T12:59:00Z",
      "25/10/2026",
      "09:00",
      false,
    ],
    [
      "is in the future a minute before the start, after the clinic's clock change",
      "2026-11-01T13:59:00Z",
      "01/11/2026",
      "09:00",
      false,
    ],
    [
      "is in the past a minute after the start, after the clinic's clock change",
      "2026-11-01T14:01:00Z",
      "01/11/2026",
      "09:00",
      true,
    ],
    [
      "is in the past a minute after the start, after the clinic's change to summer time",
      "2026-03-08T13:01:00Z",
      "08/03/2026",
      "09:00",
      true,
    ],
    [
      "is in the future a minute before the start, at an hour that the device's clock skips",
      "2026-03-29T06:29:00Z",
      "29/03/2026",
      "02:30",
      false,
    ],
  ])("%s", (_, now, start_date, startTime, isPast) => {
    // Replaces the noon set by the hook. The start at 09:00 is 13:00 UTC while the clinic has
    // summer time and 14:00 UTC after 1 November's change, so 13:59 UTC is still before the start
    // on that day.
    vi.setSystemTime(new Date(now));
    const reservation = { start_date, startTime };
    expect(status.isReservationStartPast(KIV, reservation)).toBe(isPast);
    // This function compares whole seconds and the one above milliseconds. Both have to agree on
    // either side of the start.
    expect(status.pickFutureReservations(KIV, [reservation])).toHaveLength(isPast ? 0 : 1);
  });

  it.each([
    ["is current two hours before it begins", "07:00", true],
    ["is current during the appointment", "09:10", true],
    ["is current until an hour after the end", "10:30", true],
    ["is past more than an hour after the end", "10:31", false],
  ])("%s", (_, time, isCurrent) => {
    // The end at 09:30 plus one hour of possible delay gives 10:30. That minute itself still
    // counts as current, and 10:31 does not.
    vi.setSystemTime(new Date(`2026-06-15T${time}-04:00`));
    const appointments = [{ start_date: "15/06/2026", startTime: "09:00", end_date: "15/06/2026", endTime: "09:30" }];
    expect(status.pickCurrentAndFutureReservations(KIV, appointments)).toEqual(isCurrent ? appointments : []);
    // Checks the opposite list too, so that an appointment with a date lands in exactly one of the
    // two.
    expect(status.pickPastReservations(KIV, appointments)).toEqual(isCurrent ? [] : appointments);
  });

  // Apart from 23:50 and 24:10, the rows use noon, which is after the limit of 10:30. Only the
  // exception for expected video calls can therefore keep an appointment current. `isHiddenArea` 2
  // is a video call and 1 is not.
  it.each<[string, string, object, boolean]>([
    ["is current for the whole day if a video call is expected", "23:50", { isHiddenArea: 2 }, true],
    ["is no longer current on the next day if a video call was expected", "24:10", { isHiddenArea: 2 }, false],
    ["is not current after a video call that has taken place", "12:00", { isHiddenArea: 2, is_pending: 5 }, false],
    [
      "is not current after the patient has checked out of a video call",
      "12:00",
      { isHiddenArea: 2, checked_out: "09:40" },
      false,
    ],
    ["is not current hours after an appointment by telephone", "12:00", { isHiddenArea: 1 }, false],
  ])("%s", (_, time, fields, isCurrent) => {
    const [hours = "", minutes] = time.split(":");
    // A date text cannot contain 24:10, so the hours are added as milliseconds to a time just
    // after midnight. For "24:10" this gives 00:10 on 16 June.
    vi.setSystemTime(new Date(`2026-06-15T00:${minutes}-04:00`).getTime() + Number(hours) * 3_600_000);
    const appointment = { start_date: "15/06/2026", startTime: "09:00", end_date: "15/06/2026", endTime: "09:30" };
    // The row's fields come last so that they can replace the state, as `is_pending` 5 does. The
    // default of 0 is needed because a video call is only expected for an active appointment.
    expect(status.pickCurrentAndFutureReservations(KIV, [{ is_pending: 0, ...appointment, ...fields }])).toHaveLength(
      isCurrent ? 1 : 0,
    );
  });

  it("is neither past nor future without a date", () => {
    const undated = { start_date: "", startTime: "" };
    expect(status.isReservationStartPast(KIV, undated)).toBe(false);
    const pickFunctions = [
      status.pickFutureReservations,
      status.pickCurrentAndFutureReservations,
      status.pickPastReservations,
    ];
    // Without a date the timestamp is not a number, and comparing it with the current time is
    // false in both directions. If the past list were simply the negation of the current one,
    // undated appointments would end up in it.
    expect(pickFunctions.map((pickReservations) => pickReservations(KIV, [undated]))).toEqual([[], [], []]);
  });

  it.each([
    ["is not before today in the last minute of a day with 25 hours", "2026-11-02T04:59:00Z", false],
    ["is before today after midnight at the clinic", "2026-11-02T05:00:00Z", true],
  ])("%s", (_, now, isBeforeToday) => {
    // Clocks go back on 1 November, so that day ends at 05:00 UTC. Midnight plus 24 hours would be
    // 04:00 UTC, an hour too early for the first row. The start time plays no part, since only the
    // date is compared.
    vi.setSystemTime(new Date(now));
    expect(status.isReservationBeforeToday(KIV, { start_date: "01/11/2026", startTime: "03:00" })).toBe(isBeforeToday);
  });
});

it.each([
  [null, "not started"],
  ["", "not started"],
  ["0", "not started"],
  [1, "started, submitted"],
  ["2", "started, submitted, received, finished"],
  [5, "started, submitted, received, finished"],
  [3, "started, refunded, finished"],
  ["4", "started, refunded, finished"],
  // An unknown status counts as paid. Otherwise the patient might pay twice.
  [9, "started, submitted"],
])("a payment with the status %j counts as %s", (payment_status, expectedChecks) => {
  // The order of the keys matters: the names of the matching checks are joined in this order and
  // compared with one text. "not started" and "started" are opposites, so exactly one of them
  // appears in each result.
  const checks = {
    "not started": status.isPaymentNotStarted,
    started: status.isPaymentStarted,
    submitted: status.isPaymentSubmittedOrReceived,
    received: status.isPaymentReceived,
    refunded: status.isPaymentRefunded,
    finished: status.isPaymentReceivedOrRefunded,
  };
  const matchingChecks = Object.entries(checks).filter(([, check]) => check({ payment_status }));
  expect(matchingChecks.map(([name]) => name).join(", ")).toBe(expectedChecks);
});

it("finds active and cancelled appointments, with statuses as numbers or texts", () => {
  // The value 6, a no-show, and a missing state belong to neither list. A completed appointment,
  // 5, still counts as active.
  const all = [0, "1", 2, "3", 4, 5, 6, undefined].map((is_pending) => ({ is_pending }));
  // Filtering keeps the order and the original records, so "1" stays a text in the result.
  expect(status.pickActiveReservations(all).map((reservation) => reservation.is_pending)).toEqual([0, "1", 2, 5]);
  expect(status.pickCancelledReservations(all).map((reservation) => reservation.is_pending)).toEqual(["3", 4]);
});

it("returns whether an appointment is remote", () => {
  // A missing `isHiddenArea` counts as 0, which means that the appointment takes place on site.
  expect([{}, { isHiddenArea: "0" }, { isHiddenArea: 2 }].map(status.isRemoteReservation)).toEqual([
    false,
    false,
    true,
  ]);
});
