/*
 * Checks which doctors a patient may write to, how they are ordered, and what the list says about
 * them. The clock stands at noon UTC on 20 March 2026, which decides whether an appointment is
 * past or future. The fake `KIV` looks into `settings` at each call, so a test that depends on the
 * limit of days sets it there before it runs the code.
 */
import { expect, it, vi } from "vitest";
import { fakeKiv } from "../../core/testing.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { extendPhrases } from "../../translations/translator.ts";
import { getDoctorContacts } from "./doctor-contacts.ts";
import type { TalkIssue } from "./requests.ts";
import { TalkDoctor } from "./views/contacts-view.ts";

vi.setSystemTime("2026-03-20T12:00:00Z");

const settings: Record<string, unknown> = { timeZone: "UTC", dateFormat: "eu" };
const KIV = fakeKiv({
  config: { getInstanceConfig: (name: string) => settings[name] },
  getLoggedUserId: () => "1",
});

/**
 * Dates are day/month/year, to match `dateFormat`. The appointment starts and ends on the same
 * day.
 */
const createReservation = (
  machid: string,
  end_date: string,
  talk_to_doctor_enabled: 0 | 1 = 1,
  endTime = "09:00",
): ReservationFields => ({
  machid,
  start_date: end_date,
  startTime: "08:00",
  end_date,
  endTime,
  talk_to_doctor_enabled,
});
const createIssue = (resourceid: string, updated_timestamp: number, status = 1, last_modifierid = "1"): TalkIssue => ({
  id: `${resourceid}-${updated_timestamp}`,
  resourceid,
  subject: "",
  status,
  created: "",
  updated: "",
  updated_timestamp,
  additional_info: { last_modifierid },
});
const getContactOrder = (issues: TalkIssue[], reservations: ReservationFields[]) =>
  getDoctorContacts(KIV, issues, reservations).map(({ machid }) => machid);

// With a limit of 10 days, the earliest permitted end is 10 March at 12:00, so 11 March at 09:00
// passes and 9 March does not. Permission is read from the first reservation alone, so its 0
// outweighs the 1 after it. "soon" parses to NaN, which makes the date comparison false.
it.each<[string, unknown, ReservationFields[], boolean]>([
  [
    "offered if the last appointment is within the clinic's limit of days",
    10,
    [createReservation("7", "11/03/2026")],
    true,
  ],
  ["not offered if the last appointment was too long ago", 10, [createReservation("7", "09/03/2026")], false],
  [
    "not offered before today's appointment has taken place",
    10,
    [createReservation("7", "20/03/2026", 1, "18:00")],
    false,
  ],
  [
    "not offered if the latest booked appointment does not permit it",
    10,
    [createReservation("7", "11/03/2026", 0), createReservation("7", "12/03/2026")],
    false,
  ],
  ["not offered if the clinic's limit is not a number", "soon", [createReservation("7", "11/03/2026")], false],
  [
    "offered after yesterday's appointment, even if another one is booked for next week",
    10,
    [createReservation("7", "27/03/2026"), createReservation("7", "19/03/2026")],
    true,
  ],
])("a first message to a doctor is %s", (_name, days, reservations, isOffered) => {
  settings.talkToDoctorResourceMaxDaysNumOfAvailability = days;
  expect(getContactOrder([], reservations)).toEqual(isOffered ? ["7"] : []);
});

it("lists open conversations, then new doctors, then closed ones", () => {
  settings.talkToDoctorResourceMaxDaysNumOfAvailability = 10;
  // Doctors 4 and 5 had their appointment on 1 January, outside the limit, so only their closed
  // conversations keep them in the list.
  const reservations = ["1", "2", "3", "4", "5"].map((machid) =>
    createReservation(machid, machid > "3" ? "01/01/2026" : "19/03/2026"),
  );
  const issues = [
    createIssue("1", 200),
    createIssue("1", 100),
    createIssue("2", 150),
    createIssue("4", 10, 0),
    createIssue("5", 20, 0),
  ];
  // Open conversations run from the oldest update to the newest: 2 (150), then 1 (200, its
  // latest). Closed ones run the other way: 5 (20), then 4 (10).
  expect(getContactOrder(issues, reservations)).toEqual(["2", "1", "3", "5", "4"]);
});

it("names the last appointment that has taken place, and whether the doctor has written", () => {
  const reservations = [
    createReservation("7", "27/03/2026"),
    createReservation("7", "19/03/2026"),
    createReservation("7", "01/03/2026"),
  ];
  // One open conversation is enough for `new_msg` to be set, but writer and time come from the
  // latest one, here the closed one with 9 and writer 7.
  const [contact] = getDoctorContacts(KIV, [createIssue("7", 5, 1, "1"), createIssue("7", 9, 0, "7")], reservations);
  expect(contact).toMatchObject({ last_reservation: { end_date: "19/03/2026" }, new_msg: true, updated: 9 });
});

it("says for how many days a patient can write only if the clinic has set a number", () => {
  extendPhrases({ "Talk To Doctor Empty Page": "for %{0} days", "Talk To Doctor Never": "nobody" });
  const texts = [30, "7", undefined, "soon", 0].map((days) => {
    settings.talkToDoctorResourceMaxDaysNumOfAvailability = days;
    return new TalkDoctor(KIV, "", []).data().noDoctorText;
  });
  expect(texts).toEqual(["for 30 days", "for 7 days", "nobody", "nobody", "nobody"]);
});
