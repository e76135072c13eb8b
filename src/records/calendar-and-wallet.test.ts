/*
 * Builds one calendar file from a reservation with multi-byte and special characters, then checks
 * the line length, the UTC times and the escaping.
 */
import { expect, test } from "vitest";
import { fakeKivWithPageHelpers } from "../shell/testing.ts";
import { createCalendarFile } from "./calendar-and-wallet.ts";

test("a calendar file contains the time in UTC, and names with any characters", () => {
  const { KIV } = fakeKivWithPageHelpers({
    settings: { timeZone: "Europe/Rome", dateFormat: "eu" },
    config: { isPortalInstance: () => false, get: () => "clinic.example" },
    members: { isAdminLoggedIn: () => false, isFromKEZ111: () => true },
  });
  // Rome is still two hours ahead of UTC on this day, so 09:30 must become 07:30.
  const reservation = { resid: "5", isHiddenArea: 0, start_date: "24/10/2026", startTime: "09:30", endTime: "10:00" };
  const file = createCalendarFile(
    KIV,
    { ...reservation, areaTitle: "北京路诊所 Città; «Nord»" },
    "Via dei Tigli 3, Verona",
  );
  const lines = file.split("\r\n");
  // The limit counts bytes, not characters, and each Chinese character takes three in UTF-8.
  expect(Math.max(...lines.map((line) => new TextEncoder().encode(line).length))).toBeLessThanOrEqual(75);
  // Joins folded lines first, because a fold may split an expected value.
  const unfoldedLines = file.replaceAll("\r\n ", "").split("\r\n");
  expect(unfoldedLines).toEqual(
    expect.arrayContaining([
      "UID:5@clinic.example",
      "DTSTART:20261024T073000Z",
      "DTEND:20261024T080000Z",
      "SUMMARY:Reservation 北京路诊所 Città\\; «Nord»",
      "LOCATION:Via dei Tigli 3\\, Verona",
    ]),
  );
});
