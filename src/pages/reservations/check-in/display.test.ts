/*
 * Tests the rules for showing the code, the limits of the check-in window and the conversion of
 * appointment times for a calendar. A basic visit and a fake clinic supply the defaults, and each
 * case spreads its own fields over them. Times are set and compared in UTC while the clinic works
 * in Rome time, on the very day the clocks go back.
 */
import { expect, test, vi } from "vitest";
import { calendarEvent } from "../../../records/appointment-files.ts";
import type { CheckinConfiguration } from "../../../records/checkin-code.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { shellKiv } from "../../../shell/testing.ts";
import { checkinMoment, getCheckinDisplay } from "./display.ts";

/**
 * In Rome this visit runs from 09:30 to 10:00, which is 08:30 to 09:00 UTC after the clock change.
 */
const visit = {
  resid: "5",
  isHiddenArea: 0,
  is_pending: 0,
  start_date: "25/10/2026",
  startTime: "09:30",
  endTime: "10:00",
  checkin_code: "77",
};
/**
 * The last field lets the code appear before the check-in; the rows that pass only showCheckinCode
 * leave it out on purpose.
 */
const always: CheckinConfiguration = {
  showCheckinCode: 1,
  checkinCodeType: 2,
  showCheckinCodeInAppointmentDetailPage: 1,
};

function clinic({ settings = {}, isMobile = false } = {}) {
  return shellKiv({
    settings: { timeZone: "Europe/Rome", dateFormat: "eu", ...settings },
    config: {
      isMobile: () => isMobile,
      isExternalUserAllowed: () => true,
      getAccessPointConfig: () => ({}),
      isInternalKiv: () => false,
      isPortalInstance: () => false,
    },
    members: {
      // Every resid leads to "demo", the key that the display test uses for its configuration.
      getDBNameById: () => "demo",
      getLoggedUserDataField: () => undefined,
      getLoggedUser: () => ({ isUserCertified: () => true }),
      // With false here, the button would depend on isMobileApp and showCheckinButtonInApp rather
      // than on the page blocks.
      isFromKEZ111: () => false,
      isAdminLoggedIn: () => false,
    },
  }).KIV;
}

// The fields in the second column replace those of the basic visit, so each row differs from the
// visible first case only in what it names.
test.each<[string, ReservationFields, CheckinConfiguration, boolean]>([
  ["the code", {}, always, true],
  ["no code of an appointment without one", { checkin_code: "" }, always, false],
  ["no code for a visit by telephone", { isHiddenArea: 1 }, always, false],
  ["no code of a cancelled appointment", { is_pending: 3 }, always, false],
  ["no code of a visit that is over", { is_pending: 5 }, always, false],
  [
    "nothing to take a seat for after a missed visit",
    { is_pending: 6, checked_in: 1, checkin_info: { code: "A1" } },
    always,
    false,
  ],
  ["no code of an earlier time that is only offered", { replaceable_resid: "4" }, always, false],
  ["no code of yesterday", { start_date: "24/10/2026" }, always, false],
  ["nothing to somebody who is inside without a number", { checked_in: 1 }, always, false],
  ["where to go once checked in", { checked_in: 1, checkin_info: { code: "A1" } }, { showCheckinCode: 1 }, true],
  ["no code where the clinic shows none here", {}, { showCheckinCode: 1 }, false],
])("the page shows %s", (_case, fields, configuration, showsCode) => {
  // Rome is at 06:00, hours before the visit but on the same day, so only the row dated 24/10/2026
  // counts as past.
  vi.setSystemTime("2026-10-25T05:00:00Z");
  const display = getCheckinDisplay(clinic(), { ...visit, ...fields }, { demo: configuration });
  // No row expects a button, since the fake clinic reports that it is not mobile.
  expect([display.showsCode, display.showsButton]).toEqual([showsCode, false]);
});

// The window runs from 08:00 to 08:45 UTC: 30 minutes before the start at 08:30 and 15 after it.
// Each limit is tested one minute to either side.
test.each([
  ["07:59", "tooEarly"],
  ["08:01", "open"],
  ["08:44", "open"],
  ["08:46", "tooLate"],
])("at %s universal time, with the clocks changed that night, a check-in is %s", (time, moment) => {
  vi.setSystemTime(`2026-10-25T${time}:00Z`);
  const limits = { checkinMaxMinutesBeforeAppointment: 30, checkinMaxAdvanceTime: "15" };
  expect(checkinMoment(clinic(), visit, limits)).toBe(moment);
});

test("an entry in the phone's calendar is the same moment wherever the phone is", () => {
  const family = Object.assign(clinic(), { getLoggedUserData: () => ({ parents: { "2": "Leo Rinaldi" } }) });
  const leos = { ...visit, areaTitle: "Verona", fname: "Leo", lname: "Rinaldi" };
  const { startDate, endDate, location, title } = calendarEvent(family, leos, "Via dei Tigli 3, Verona");
  expect(title).toContain("Leo Rinaldi");
  // Comparing ISO strings pins the exact moment, independent of the time zone in which the tests
  // run.
  expect([startDate, endDate].map((date) => date.toISOString())).toEqual([
    "2026-10-25T08:30:00.000Z",
    "2026-10-25T09:00:00.000Z",
  ]);
  expect(location).toBe("Via dei Tigli 3, Verona");
  // On the 24th the offset is still two hours, so 09:30 in Rome is 07:30 UTC.
  const summer = calendarEvent(family, { ...visit, start_date: "24/10/2026" }, "");
  expect(summer.startDate.toISOString()).toBe("2026-10-24T07:30:00.000Z");
});
