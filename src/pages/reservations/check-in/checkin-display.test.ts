/*
 * Checks when the check-in code is visible, when the check-in opens and closes, and which moments
 * a calendar event gets. The tests share one reservation and a fake KIV, and override only the
 * fields that a case is about. The appointment lies on the day when Rome returns to winter time,
 * so a wrong UTC offset would show up as an hour's difference.
 */
import { expect, test, vi } from "vitest";
import { getCalendarEventFields } from "../../../records/calendar-and-wallet.ts";
import type { CheckinConfiguration } from "../../../records/checkin-code.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { fakeKivWithPageHelpers } from "../../../shell/testing.ts";
import { getCheckinDisplay, getCheckinTiming } from "./checkin-display.ts";

/**
 * The start, 09:30 in Rome, is 08:30 UTC on this date. The cases below count from that moment.
 */
const reservation = {
  resid: "5",
  isHiddenArea: 0,
  is_pending: 0,
  start_date: "25/10/2026",
  startTime: "09:30",
  endTime: "10:00",
  checkin_code: "77",
};
const alwaysShowCode: CheckinConfiguration = {
  showCheckinCode: 1,
  checkinCodeType: 2,
  showCheckinCodeInAppointmentDetailPage: 1,
};

/**
 * The button stays hidden by default because isMobile returns false. The user is certified, so the
 * permission check passes without asking isExternalUserAllowed.
 */
function createClinicKiv({ settings = {}, isMobile = false } = {}) {
  return fakeKivWithPageHelpers({
    settings: { timeZone: "Europe/Rome", dateFormat: "eu", ...settings },
    config: {
      isMobile: () => isMobile,
      isExternalUserAllowed: () => true,
      getAccessPointConfig: () => ({}),
      isInternalKiv: () => false,
      isPortalInstance: () => false,
    },
    members: {
      // Has to match the key under which the tests pass the configuration; otherwise
      // getCheckinConfiguration falls back to an empty one.
      getDBNameById: () => "demo",
      getLoggedUserDataField: () => undefined,
      getLoggedUser: () => ({ isUserCertified: () => true }),
      isFromKEZ111: () => false,
      isAdminLoggedIn: () => false,
    },
  }).KIV;
}

// Each row holds the case name, the changed reservation fields, the clinic's configuration and
// whether the code is visible.
test.each<[string, ReservationFields, CheckinConfiguration, boolean]>([
  ["the code", {}, alwaysShowCode, true],
  ["no code for an appointment without one", { checkin_code: "" }, alwaysShowCode, false],
  ["no code for an appointment by telephone", { isHiddenArea: 1 }, alwaysShowCode, false],
  ["no code for a cancelled appointment", { is_pending: 3 }, alwaysShowCode, false],
  ["no code for a completed appointment", { is_pending: 5 }, alwaysShowCode, false],
  [
    "no waiting number after a no-show",
    { is_pending: 6, checked_in: 1, checkin_info: { code: "A1" } },
    alwaysShowCode,
    false,
  ],
  ["no code for a slot that is only offered", { replaceable_resid: "4" }, alwaysShowCode, false],
  ["no code for yesterday's appointment", { start_date: "24/10/2026" }, alwaysShowCode, false],
  ["nothing for a patient who has checked in without a number", { checked_in: 1 }, alwaysShowCode, false],
  ["where to go after the check-in", { checked_in: 1, checkin_info: { code: "A1" } }, { showCheckinCode: 1 }, true],
  ["no code if the clinic hides it on this page", {}, { showCheckinCode: 1 }, false],
])("shows %s", (_case, fields, configuration, isCodeVisible) => {
  // This is 06:00 in Rome on the day of the appointment. The date matters here, but the minute
  // limits do not, because getCheckinDisplay does not look at them.
  vi.setSystemTime("2026-10-25T05:00:00Z");
  const display = getCheckinDisplay(createClinicKiv(), { ...reservation, ...fields }, { demo: configuration });
  expect([display.isCodeVisible, display.isButtonVisible]).toEqual([isCodeVisible, false]);
});

// The start is at 08:30 UTC. At 07:59 there are 31 minutes left, more than the 30 allowed; at
// 08:01 there are 29. At 08:44 the patient is 14 minutes late, within the limit of 15; at 08:46 it
// is 16.
test.each([
  ["07:59", "tooEarly"],
  ["08:01", "open"],
  ["08:44", "open"],
  ["08:46", "tooLate"],
])("at %s UTC, after the change to winter time, the check-in is %s", (time, expectedState) => {
  vi.setSystemTime(`2026-10-25T${time}:00Z`);
  // One limit is a number and the other a string, so the test covers both forms.
  const limits = { checkinMaxMinutesBeforeAppointment: 30, checkinMaxAdvanceTime: "15" };
  expect(getCheckinTiming(createClinicKiv(), reservation, limits)).toBe(expectedState);
});

test("creates a calendar event with the patient's name, the address, and the right time in summer and winter", () => {
  const kivWithFamily = Object.assign(createClinicKiv(), {
    getLoggedUserData: () => ({ parents: { "2": "Leo Rinaldi" } }),
  });
  const sonsReservation = { ...reservation, areaTitle: "Verona", fname: "Leo", lname: "Rinaldi" };
  const { startDate, endDate, location, title } = getCalendarEventFields(
    kivWithFamily,
    sonsReservation,
    "Via dei Tigli 3, Verona",
  );
  expect(title).toContain("Leo Rinaldi");
  expect([startDate, endDate].map((date) => date.toISOString())).toEqual([
    "2026-10-25T08:30:00.000Z",
    "2026-10-25T09:00:00.000Z",
  ]);
  expect(location).toBe("Via dei Tigli 3, Verona");
  // One day earlier Rome is still two hours ahead of UTC, so the same 09:30 becomes 07:30 instead
  // of 08:30.
  const eventInSummerTime = getCalendarEventFields(kivWithFamily, { ...reservation, start_date: "24/10/2026" }, "");
  expect(eventInSummerTime.startDate.toISOString()).toBe("2026-10-24T07:30:00.000Z");
});
