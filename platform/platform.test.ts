// @vitest-environment node
import { readdirSync, readFileSync } from "node:fs";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { translateToItalian } from "./demo/italian.ts";
import { demoPassword as password } from "./demo/people.ts";
import { appointments } from "./resources/appointments-store.ts";
import { type Platform, startPlatform } from "./start-platform.ts";
import { createTestClient, FRIDAY_MORNING, getRecord, getResults, type ResponseBody } from "./testing.ts";

let platform: Platform;

// Tests here move the clock, change settings and cancel appointments, so each one gets a platform
// of its own. None depends on what another has left behind.
beforeEach(async () => {
  // Hides the messages that the platform prints for developers when the app sends a wrong request.
  vi.spyOn(console, "error").mockImplementation(() => {});
  platform = await startPlatform({ port: 0, skipsResponseVariants: true, now: () => new Date(FRIDAY_MORNING) });
});

afterEach(() => platform.close());

/**
 * `platform` is replaced before each test. The client asks for it through a function, so that it
 * doesn't keep talking to one that has been closed.
 */
const { call, rest, login, signIn } = createTestClient(() => platform);

/**
 * Sends only the cookie and no session parameter, as a browser does when the app is opened again.
 * An empty string stands for a visitor without a session.
 */
const fetchStartResponse = async (cookieHeader: string) => {
  const response = await fetch(`${platform.url}/json.php?fn=start_new_kiv&isMobile=0`, {
    headers: { cookie: cookieHeader },
  });
  return ((await response.json()) as ResponseBody).return;
};

it("has an Italian translation of all its messages, and uses it for an Italian request or an Italian clinic", async () => {
  const folder = new URL("./resources/", import.meta.url);
  // The sentences are taken from the source code itself, so a new message without a translation
  // fails this test without anyone having to list it.
  const sentences = readdirSync(folder).flatMap((file) => {
    // Messages inside `appMistake(...)` calls are removed first and so need no translation. The
    // pattern stops at the first closing bracket.
    const code = readFileSync(new URL(file, folder), "utf8").replace(/appMistake\([^)]*\)/g, "");
    // Counts as a sentence: text in double quotes that starts with a capital, contains a space and
    // ends in a full stop, question mark or exclamation mark. "Not found." would match, but "No."
    // has no space and would not. Template strings are not seen, so a message written as one
    // escapes this check.
    return [...code.matchAll(/"([A-Z][^"\n]* [^"\n]*[.?!])"/g)].map(([, sentence = ""]) => sentence);
  });
  // Guards the next check, which would also pass if the folder or the pattern yielded no sentences
  // at all.
  expect(sentences.length).toBeGreaterThan(100);
  // A sentence that comes back unchanged counts as untranslated.
  expect(sentences.filter((sentence) => translateToItalian(sentence) === sentence)).toEqual([]);

  const { msg: englishMessage } = await rest("GET", "reservations");
  const { msg: italianMessage } = await rest("GET", "reservations?lang=it");
  expect(englishMessage).toBeTruthy();
  // The second element makes sure that the two messages differ. Without it, a message that has no
  // translation would equal its own "translation" and pass.
  expect([italianMessage, italianMessage === englishMessage]).toEqual([translateToItalian(englishMessage), false]);

  // The request below names no language, so the Italian text can only come from the clinic's
  // setting.
  platform.control({ settings: { defaultLanguage: "it" } });
  const { instance } = (await fetchStartResponse("")) as { instance: { configs: Record<string, object> } };
  expect(JSON.stringify(instance)).toContain("24 ore");
});

describe("sessions", () => {
  it("continue with their cookie alone until the user signs out", async () => {
    const { body } = await login("patient@demo.example");
    const sessionCookie = `sessionid=${body.sessionid}`;
    expect(await fetchStartResponse(sessionCookie)).toMatchObject({
      sessionid: body.sessionid,
      logged_user: { id: "1001", parents: { 1002: "Leo Rinaldi" } },
    });
    // Without the cookie there is no user, which shows that the cookie alone carried the session
    // above.
    expect(await fetchStartResponse("")).not.toHaveProperty("logged_user");

    const logoutResponse = await call("GET", `/json.php?fn=logout&sessionid=${body.sessionid}`);
    expect(logoutResponse.body.result).toBe("OK");
    // The same cookie is sent again after signing out. The session has ended on the platform, so a
    // browser that still holds the cookie gains nothing from it.
    expect(await fetchStartResponse(sessionCookie)).not.toHaveProperty("logged_user");
    expect(await rest("GET", "users/1001", body.sessionid)).toMatchObject({ exception: "VELQUIN_NOT_LOGGED_IN" });
  });

  it("expire when idle unless they are extended, and always at the absolute limit", async () => {
    platform.control({ sessionLimits: { idle: 600, absolute: 1500 } });
    const session = await signIn("patient@demo.example");
    // Each pause is shorter than the idle limit of 600 seconds, and the request for the user's
    // sessions starts the idle time anew. After the loop the session is 500 + 500 + 400 = 1400
    // seconds old, well past one idle period.
    for (const seconds of [500, 500, 400]) {
      platform.control({ advance: seconds });
      expect(await rest("GET", "users/1001/sessions", session)).toMatchObject({
        result: "OK",
        return: { idle_duration: 600, idle_expiration: platform.clinic.unixSeconds() + 600 },
      });
    }
    // Brings the age to 1500 seconds, the absolute limit. The session has been idle for only 100
    // seconds, so this is the limit that ends it.
    platform.control({ advance: 100 });
    expect(await rest("GET", "users/1001", session)).toMatchObject({ exception: "VELQUIN_NOT_LOGGED_IN" });

    const idleSession = await signIn("patient@demo.example");
    // An ordinary request at 599 seconds succeeds but does not extend the session: one second
    // later, at exactly 600, it has expired. Only the request for the sessions in the loop above
    // renewed the idle time.
    platform.control({ advance: 599 });
    expect(await rest("GET", "users/1001", idleSession)).toMatchObject({ result: "OK" });
    platform.control({ advance: 1 });
    expect(await rest("GET", "users/1001", idleSession)).toMatchObject({ exception: "VELQUIN_NOT_LOGGED_IN" });
  });

  it("let a doctor search for a patient until the patient's appointment ends", async () => {
    const { clinic } = platform;
    // Takes all of the patient's appointments, whatever their date. One left in the future would
    // keep the patient in the search results after the clock moves.
    const appointmentsToday = [...appointments(clinic).values()].filter(({ userid }) => userid === "1009");
    // Changes the stored appointments directly, so that each began 360 seconds ago and ends in
    // 360. The clinic's wall clock is used, as it is for the appointments' own times.
    for (const appointment of appointmentsToday)
      Object.assign(appointment, { start: clinic.wallSeconds() - 360, end: clinic.wallSeconds() + 360 });
    const doctor = await signIn("doctor@demo.example");
    const countFoundPatients = async () =>
      getResults(await rest("GET", "users?textToSearch=serra&profile=0&with_future_reservations=1", doctor)).length;
    expect(await countFoundPatients()).toBe(1);
    // Moves the clock to the exact second at which the appointments end. The end itself no longer
    // counts as current, so the patient is not found.
    platform.control({ advance: 360 });
    expect(await countFoundPatients()).toBe(0);
  });

  it("give patients access only to their own data and that of their relatives", async () => {
    const patient = await signIn("patient@demo.example");
    // 1002 is a relative of the signed-in patient and 1009 is not, so the same request succeeds
    // for one and fails for the other.
    expect(await rest("GET", "users/1002", patient)).toMatchObject({ return: { fname: "Leo" } });
    expect(await rest("GET", "users/1009", patient)).toMatchObject({ result: "ERROR" });
    expect(await rest("GET", "users?textToSearch=serra", patient)).toMatchObject({ exception: "VELQUIN_LOGIN_FIRST" });
    expect(await rest("GET", "reservations")).toMatchObject({ exception: "VELQUIN_LOGIN_FIRST" });
    // The same search that was refused to the patient works for an operator, so the refusal
    // depends on the role and not on the search text.
    const operator = await signIn("operator@demo.example");
    expect(await rest("GET", "users?textToSearch=serra&profile=0", operator)).toMatchObject({
      return: { results: [{ memberid: "1009" }] },
    });
    // Patients may edit their own details, but `is_admin` is not among the fields they can send.
    // It makes the whole request an exception, so nobody can raise their own rights this way.
    await rest("PUT", "users/1001", patient, { fname: "Anna", lname: "Rinaldi", custom_0: "Dr. Po" });
    expect(await rest("GET", "users/1001", patient)).toMatchObject({ return: { custom_0: "Dr. Po", is_admin: 0 } });
    expect(await rest("PUT", "users/1001", patient, { is_admin: 1 })).toMatchObject({ result: "EXCEPTION" });
  });
});

it("accepts several kinds of user names, and returns the exception that explains a refused sign-in", async () => {
  // An empty exception means refused without a reason, and `undefined` means accepted. A wrong
  // password and an unknown user both give the empty one. The last two cases sign in with an ID
  // number and a telephone number instead of an email address.
  const cases: [user: string, secret: string, exception: string | undefined][] = [
    ["patient@demo.example", "wrong", ""],
    ["nobody@demo.example", password, ""],
    ["fabio.greco@demo.example", password, "VELQUIN_CONNECTION_BLOCKING_CREDENTIALS"],
    ["family@demo.example", password, "VELQUIN_OPS_DEDUPLICATION_LOGIN_ERROR"],
    ["gaia.serra@demo.example", password, "VELQUIN_PASSWORD_EXPIRED"],
    ["RNUHUI18C01O996L", password, undefined],
    ["+39 320 555 1001", password, undefined],
  ];
  for (const [user, secret, exception] of cases) {
    const { body } = await login(user, secret);
    // The user is part of the comparison so that a failure shows which case it was.
    expect([user, body.result, body.exception]).toEqual([user, exception === undefined ? "OK" : "ERROR", exception]);
  }
});

it("names unknown paths, functions and parameters in the response, and logs them as mistakes", async () => {
  // Each path has one thing wrong, and the response must name it. The third holds a broken
  // percent-encoding that cannot be decoded, so it has to be reported as it was sent. The last
  // passes a session to a function that does not take one as a parameter.
  const cases: [path: string, unknownName: string][] = [
    ["/api/v3/demo/activities?typologyid=10&colour=red", "colour"],
    ["/api/v3/demo/nowhere", "nowhere"],
    ["/api/v3/demo/users/%E0%A4%A", "%E0%A4%A"],
    ["/api/v3/elsewhere/activities", "elsewhere"],
    ["/json.php?fn=search_everything", "search_everything"],
    ["/json.php?fn=start_new_kiv&isMobile=0&sessionid=1", "sessionid"],
  ];
  for (const [path, unknownName] of cases) {
    const { body } = await call("GET", path);
    expect(body).toMatchObject({ result: "EXCEPTION", msg: expect.stringContaining(unknownName) });
  }
  // One logged mistake for each case: none is missed, and none is logged twice.
  expect(platform.log().filter((entry) => entry.mistake)).toHaveLength(cases.length);
});

describe("booking", () => {
  const slot = {
    userid: "1002",
    activityid: "301",
    resourceid: "303",
    areaid: "1",
    start_date: "10/02/2026",
    startTime: "09:00",
  };

  it("adds the appointment to the list and blocks its slot until it is cancelled", async () => {
    const patient = await signIn("patient@demo.example");
    const otherSession = await signIn("jacopo.villa@demo.example");
    // The app sends nested records form-encoded.
    const formFields = Object.entries(slot).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
    const bookingResponse = await rest(
      "POST",
      "reservations",
      patient,
      [...formFields, "surcharges[0][label]=a"].join("&"),
    );
    const resid = String(bookingResponse.return);
    expect(bookingResponse).toMatchObject({
      result: "OK",
      resid,
      additional_return: { reservations: { [resid]: { activityTitle: "Dermatology visit", is_cancellable: 1 } } },
    });
    // The appointment was booked by one patient for a relative, 1002, so the list is requested for
    // the relative in the booker's session.
    const listResponse = await rest(
      "GET",
      "reservations?userid=1002&futureRes=true&is_pending[]=0&pager_limit=0",
      patient,
    );
    expect(getResults<{ resid: string }>(listResponse).map((appointment) => appointment.resid)).toContain(resid);

    // Another patient asks for the same time, so the conflict comes from the slot and not from the
    // person having two appointments at once.
    const sameSlot = { ...slot, userid: "1012" };
    expect(await rest("POST", "reservations", otherSession, sameSlot)).toMatchObject({
      result: "ERROR",
      exception: "VELQUIN_RESERVATION_CONFLICT",
    });
    // Someone else's attempt to cancel must fail and leave the appointment as it is; the booker's
    // own request then succeeds.
    expect(await rest("DELETE", `reservations/${resid}?reason=1`, otherSession)).toMatchObject({ result: "ERROR" });
    expect(await rest("DELETE", `reservations/${resid}?reason=1`, patient)).toMatchObject({ result: "OK" });
    // A cancelled appointment is not deleted: it can still be read, with status 3. It is found
    // under the booker's id because relatives' appointments are included.
    expect(getRecord(await rest("GET", `reservations?userid=1001&resid=${resid}`, patient))).toMatchObject({
      is_pending: 3,
    });
    // Exactly the request that met a conflict before. It succeeds now because cancelling has freed
    // the slot.
    expect(await rest("POST", "reservations", otherSession, sameSlot)).toMatchObject({ result: "OK" });
  });

  it("locks a slot for one user, requires compulsory answers, and books several slots or none", async () => {
    const patient = await signIn("patient@demo.example");
    const otherSession = await signIn("jacopo.villa@demo.example");
    expect(await rest("POST", "availabilities/_lock", patient, slot)).toMatchObject({ result: "OK" });
    expect(await rest("POST", "availabilities/_lock", otherSession, slot)).toMatchObject({ result: "ERROR" });
    // The lock holds only for a time. After 601 seconds another user can take the slot, though the
    // first never released it.
    platform.control({ advance: 601 });
    expect(await rest("POST", "availabilities/_lock", otherSession, slot)).toMatchObject({ result: "OK" });

    const slotWithQuestion = {
      ...slot,
      userid: "1001",
      activityid: "101",
      resourceid: "306",
      start_date: "09/02/2026",
    };
    // This service has a compulsory question. The refusal names the unanswered field, `custom_0`,
    // so that the app can show the message beside it.
    expect(await rest("POST", "reservations", patient, slotWithQuestion)).toMatchObject({
      exception: "VELQUIN_VALIDATION_ERROR",
      return: { custom_0: expect.any(String) },
    });
    const answeredSlot = { ...slotWithQuestion, custom_0: "No" };
    // The clinic takes no appointment at 23:00, so the pair has one good slot and one bad. The
    // whole request must fail without keeping the good one; otherwise the next request, which asks
    // for `answeredSlot` again, would meet a conflict.
    const closedSlot = { ...answeredSlot, startTime: "23:00" };
    expect(await rest("POST", "reservations", patient, { availabilities: [answeredSlot, closedSlot] })).toMatchObject({
      result: "ERROR",
    });
    // The client gives each slot a name of its own, and `client_return` uses these names as keys,
    // so the app can tell which new appointment belongs to which slot.
    const secondSlot = { ...answeredSlot, startTime: "09:30", client_availabilityid: "b" };
    expect(
      await rest("POST", "reservations", patient, {
        availabilities: [{ ...answeredSlot, client_availabilityid: "a" }, secondSlot],
      }),
    ).toMatchObject({ result: "OK", client_return: { a: expect.any(String), b: expect.any(String) } });
  });

  it("reschedules an appointment and frees the old slot", async () => {
    const patient = await signIn("patient@demo.example");
    const resid = String((await rest("POST", "reservations", patient, slot)).return);
    // The appointment keeps its id when it moves, which is why the response is looked up under the
    // same `resid`.
    const rescheduleResponse = await rest("PUT", `reservations/${resid}`, patient, { ...slot, startTime: "10:00" });
    expect(rescheduleResponse).toMatchObject({
      additional_return: { reservations: { [resid]: { startTime: "10:00" } } },
    });
    // Books the original 09:00 slot for somebody else, which would be refused if the move had left
    // it occupied.
    expect(await rest("POST", "reservations", patient, { ...slot, userid: "1001" })).toMatchObject({ result: "OK" });
  });
});

describe("the demo patient's appointments", () => {
  interface ListedAppointment {
    resid: string;
    activityTitle: string;
    is_pending: number;
    payment_status: number | null;
    deferred_cancel_enabled?: number | string | null;
    bundle_setid?: string | null;
    checkin_code: string;
  }
  const fetchAppointments = async (session: string, query: string): Promise<ListedAppointment[]> =>
    getResults(await rest("GET", `reservations?userid=1001&${query}`, session));

  it("have every status, whatever the date", async () => {
    // Besides the usual morning, two moments near a change of the clocks in Europe: half an hour
    // before summer time starts, and half past midnight in Italy on the day it ends. Demo dates
    // computed carelessly from the current day could slip by an hour or a day there.
    for (const currentTime of [FRIDAY_MORNING, "2026-03-29T00:30:00Z", "2026-10-24T22:30:00Z"]) {
      // The reset builds the clinic again around the new time. The sign-in comes after it, inside
      // the loop, so that the session belongs to the clinic as it is now.
      platform.control({ reset: true, clock: currentTime });
      const allAppointments = await fetchAppointments(
        await signIn("patient@demo.example"),
        "pastRes=true&futureRes=true",
      );
      expect([...new Set(allAppointments.map((appointment) => appointment.is_pending))].sort()).toEqual([
        0, 1, 2, 3, 4, 5, 6,
      ]);
      // `sort` without a comparison function orders values as text, so `null` is compared as
      // "null" and lands after the digits.
      expect([...new Set(allAppointments.map((appointment) => appointment.payment_status))].sort()).toEqual([
        0,
        1,
        2,
        3,
        4,
        5,
        null,
      ]);
    }
  });

  it("are cancelled only if the clinic's rules allow it", async () => {
    const session = await signIn("patient@demo.example");
    const futureAppointments = await fetchAppointments(session, "futureRes=true");
    const findResid = (predicate: (appointment: ListedAppointment) => boolean) =>
      futureAppointments.find(predicate)?.resid ?? "";
    // The ids are looked up before anything is cancelled, so one case cannot change which
    // appointment another one picks. The cases are, in order: too close to its start, with a
    // message that mentions 24; with deferred cancelling; paid; and part of a set.
    const cases: [resid: string, query: string, expected: object][] = [
      [
        findResid((appointment) => appointment.activityTitle === "General check-up"),
        "",
        { result: "ERROR", msg: expect.stringMatching("24") },
      ],
      [findResid((appointment) => Number(appointment.deferred_cancel_enabled ?? 0) > 0), "", { result: "ERROR" }],
      [findResid((appointment) => appointment.payment_status === 2), "", { result: "OK" }],
      [
        findResid((appointment) => Boolean(appointment.bundle_setid)),
        "bundle_setid=S1",
        { result: "OK", return: [{}, {}] },
      ],
    ];
    // In the last case one request with the set's id cancels two appointments, hence two records
    // in the return.
    for (const [resid, query, expected] of cases) {
      expect(await rest("DELETE", `reservations/${resid}?${query}`, session)).toMatchObject(expected);
    }
    // `cases[2]` is the paid appointment. Cancelling it changes both the appointment, to status 3,
    // and its payment, from 2 to 3. Reordering the cases would break this check.
    const paidAppointment = await rest("GET", `reservations?resid=${cases[2]?.[0]}`, session);
    expect(getRecord(paidAppointment)).toMatchObject({ is_pending: 3, payment_status: 3 });
  });

  it("can be checked in only with the right code", async () => {
    const session = await signIn("patient@demo.example");
    // Exactly one appointment may be open for check-in; the rest of the list has to be empty.
    const [checkinAppointment, ...otherAppointments] = await fetchAppointments(session, "checkinable=1");
    expect(otherAppointments).toEqual([]);
    const data = { resid: checkinAppointment?.resid, checkin_code: checkinAppointment?.checkin_code };
    // The wrong code comes after the spread so that it replaces the right one. This refused
    // attempt must not use up the check-in, as the next line succeeds.
    expect(await rest("POST", "checkin", session, { ...data, checkin_code: "0" })).toMatchObject({ result: "ERROR" });
    expect(await rest("POST", "checkin", session, data)).toMatchObject({ result: "OK", checkin_info: {} });
    // Once checked in, the appointment leaves the list, so it cannot be offered a second time.
    expect(await fetchAppointments(session, "checkinable=1")).toEqual([]);
  });
});

it("accepts the clinic's own appointment and patient ids only in the requests that use them", async () => {
  const session = await signIn("operator@demo.example");
  // Takes the clinic's own id out of the record and keeps the other fields for the next check. The
  // appointment thus has two ids: 7018, and the one held in `legacyId`.
  const { reserved_legacyid: legacyId, ...reservedAppointment } = getRecord(
    await rest("GET", "reservations?resid=7018", session),
  );
  expect(reservedAppointment).toMatchObject({ memberid: "1003", reserved: 1 });
  // Each path accepts one kind of id. Appointment 7018 can be cancelled neither through
  // `reservations` nor through `reserved` with the platform's id, but only through `reserved` with
  // the clinic's.
  expect(await rest("DELETE", "reservations/7018", session)).toMatchObject({ result: "ERROR" });
  expect(await rest("DELETE", "reserved/7018", session)).toMatchObject({ result: "ERROR" });
  expect(await rest("DELETE", `reserved/${legacyId}`, session)).toMatchObject({ result: "OK" });
  // The clinic's id is also the platform's id of a different appointment, which belongs to patient
  // 1001. It must still stand; a mix-up of the two kinds of id would have cancelled the wrong
  // patient's visit.
  expect(getRecord(await rest("GET", `reservations?resid=${legacyId}`, session))).toMatchObject({
    memberid: "1001",
    is_pending: 0,
  });

  const findByLegacyId = async (query: string) =>
    getResults<{ memberid: string }>(await rest("GET", `users/_legacy_n_upsert?${query}`, session));
  // Patient ids overlap in the same way: the clinic's 1001 is the platform's 1017, not its 1001.
  expect(await findByLegacyId("legacyid=1001")).toMatchObject([{ memberid: "1017" }]);
  // The id must match as a whole: "001" is the end of 1001 but finds nobody.
  expect(await findByLegacyId("legacyid=001")).toEqual([]);
});

it("includes the relatives' appointments unless `exclude_relatives` is set", async () => {
  const session = await signIn("patient@demo.example");
  const fetchPatientIds = async (query: string) => {
    const appointmentList = getResults<{ memberid: string }>(
      await rest("GET", `reservations?userid=1001${query}`, session),
    );
    // Several appointments of one person count once, and sorting makes the result independent of
    // the list's order.
    return [...new Set(appointmentList.map(({ memberid }) => memberid))].sort();
  };
  expect(await fetchPatientIds("")).toEqual(["1001", "1002", "1003"]);
  expect(await fetchPatientIds("&exclude_relatives=1")).toEqual(["1001"]);
});

it("filters services by the chosen criteria and hides staff services from patients", async () => {
  const fetchServiceTitles = async (query: string, session = "") =>
    getResults<{ activityTitle: string }>(await rest("GET", `activities?${query}`, session)).map(
      (service) => service.activityTitle,
    );
  // Criteria that are sent empty, as `resourceid` and `areaid[]` are here, don't filter. Taken
  // literally, they would match no service.
  expect(await fetchServiceTitles("typologyid=20&resourceid=&areaid[]=")).toContain("Electrocardiogram");
  // Shows that this category has services, so that the empty list on the next line comes from the
  // insurance and not from the category.
  expect(await fetchServiceTitles("province=padova&typologyid=70")).not.toEqual([]);
  expect(await fetchServiceTitles("insuranceid=3&typologyid=70")).toEqual([]);
  expect(await fetchServiceTitles("typologyid=10")).not.toContain("Staff medical check");
  expect(await fetchServiceTitles("typologyid=10", await signIn("operator@demo.example"))).toContain(
    "Staff medical check",
  );
  // Both titles belong to the one service 202: with this parameter its alternative title is listed
  // as an entry of its own.
  expect(await fetchServiceTitles("activityid=202&include_activity_web_titles=1")).toEqual([
    "Electrocardiogram",
    "ECG",
  ]);
});

it("recovers a password by code, and asks for a last name when several people share the user name", async () => {
  const username = "family@demo.example";
  const returnPages = { return_success: { page: "login", route: "" }, return_error: { page: "login", route: "" } };
  // Several people share this user name, so the platform asks for more data and does not choose an
  // account itself.
  expect(await rest("PUT", "users/_forgot", "", { username, ...returnPages })).toMatchObject({
    exception: "VELQUIN_FORGOT_PASSWORD_MISSING_DATA",
  });
  const accountData = { username, lname: "gallo" };
  expect(await rest("PUT", "users/_forgot", "", { ...accountData, ...returnPages })).toMatchObject({
    result: "OK",
    email: 1,
  });
  // A wrong code uses up one attempt and reports that two are left. The right code still works
  // afterwards.
  expect(await rest("PUT", "users/_forgot_otp_validation", "", { ...accountData, otp: "1" })).toMatchObject({
    exception: "VELQUIN_FORGOT_PASSWORD_FAILED",
    return: { left_attempts: 2 },
  });
  // The code signs the person in, but with the password marked as expired, so a new one has to be
  // chosen. The request below uses the session from this response, because there has been no
  // normal sign-in.
  const recoveryResponse = await rest("PUT", "users/_forgot_otp_validation", "", { ...accountData, otp: "123456" });
  expect(recoveryResponse).toMatchObject({ result: "OK", return: { id: "1015", pwd_expired: 1 } });
  const changePassword = (newPassword: string) =>
    rest("PUT", "users/1015/_password", recoveryResponse.sessionid, { password: newPassword });
  // Each `true` is a rule that the password breaks: too short, no capital letter, no digit. The
  // refused attempt leaves the session usable for a second try.
  expect(await changePassword("short")).toMatchObject({ return: { min_length: true, upper: true, numeric: true } });
  expect(await changePassword("Linden-tree-3")).toMatchObject({ result: "OK" });
  // Signs in with the ID number because the shared email address would not say which account is
  // meant.
  expect((await login("GLLMRT75P69G224F", "Linden-tree-3")).body.result).toBe("OK");
});

it("repeating a password request reports that the message was already sent, if the clinic uses no codes", async () => {
  // Setting the value to `null` turns the codes off, and the platform falls back to sending a
  // message.
  await call("POST", "/_control", { data: { settings: { externalUserForgotPasswordOTP: null } } });
  const requestPassword = () => rest("PUT", "users/_forgot", "", { username: "patient@demo.example" });
  expect(await requestPassword()).toMatchObject({ result: "OK", is_new_otp_flow: 0, waiting: 0, attemptNum: 1 });
  // The second request is no error, but `waiting` turns to 1 and `attemptNum` stays at 1: no
  // further attempt has been counted.
  expect(await requestPassword()).toMatchObject({ result: "OK", is_new_otp_flow: 0, waiting: 1, attemptNum: 1 });
  // A password is sent to a new email address only for people who have never signed in.
  const otherContact = { pwd_address: "patient@demo.example", new_address: "somebody@demo.example" };
  expect(await rest("PUT", "users/_forgot", "", otherContact)).toMatchObject({ result: "ERROR" });
});

describe("the control endpoint", () => {
  const sendControl = async (data: object) => (await call("POST", "/_control", { data })).body;

  it("changes settings, makes matching requests fail and resets the clinic", async () => {
    await sendControl({ settings: { loginFirst: 1, price: null }, start: { template: "province" } });
    expect(await fetchStartResponse("")).toMatchObject({
      template: "province",
      instance: { configs: { loginFirst: 1 } },
    });
    // Each entry is used for one matching request and then dropped, in the order of the list. A
    // match may name the method or only a part of the path. The four requests below therefore meet
    // a status, a JSON answer, a text that is not JSON and a broken connection, and the fifth is
    // answered normally.
    await sendControl({
      fail: [
        { match: "GET areas", status: 503 },
        { match: "areas", answer: { result: "ERROR", msg: "No." } },
        { match: "areas", answer: "<html>" },
        { match: "areas", drop: true },
      ],
    });
    const fetchAreas = () => fetch(`${platform.url}/api/v3/demo/areas`);
    expect((await fetchAreas()).status).toBe(503);
    expect(await (await fetchAreas()).json()).toEqual({ result: "ERROR", msg: "No." });
    expect(await (await fetchAreas()).text()).toBe("<html>");
    await expect(fetchAreas()).rejects.toThrow();
    expect(await (await fetchAreas()).json()).toMatchObject({ result: "OK" });

    // An entry without status or answer responds with 500. Sending a new list replaces the old
    // one, so an empty list ends the failures.
    await sendControl({ fail: [{ match: "areas", times: 0 }] });
    expect((await fetchAreas()).status).toBe(500);
    await sendControl({ fail: [] });
    expect((await fetchAreas()).status).toBe(200);

    const session = await signIn("patient@demo.example");
    await sendControl({ reset: true });
    // The settings changed at the start of the test are back at their defaults, including `price`,
    // which had been set to `null`.
    expect(await fetchStartResponse(`sessionid=${session}`)).toMatchObject({
      instance: { configs: { loginFirst: 0, price: 1 } },
    });
    // Only one entry is left after all the requests of this test, so the reset has emptied the log
    // as well.
    expect(platform.log()).toHaveLength(1);
  });

  it("changes the first search criterion and the number of services", async () => {
    await sendControl({ searchBy: "area", services: 2000 });
    expect(await fetchStartResponse("")).toMatchObject({ instance: { configs: { kivConfigurationTemplate: "area" } } });
    const fetchServices = async () =>
      (await (await fetch(`${platform.url}/api/v3/demo/activities`)).json()).return.results;
    const manyServices = await fetchServices();
    expect(manyServices.length).toBeGreaterThan(1900);
    // The generated services must not share ids with each other or with the ordinary ones, since
    // the app finds a service by its id.
    expect(new Set(manyServices.map((service: { activityid: string }) => service.activityid)).size).toBe(
      manyServices.length,
    );
    // With 0 the generated services disappear again, and only the clinic's ordinary ones remain.
    await sendControl({ services: 0 });
    expect((await fetchServices()).length).toBeLessThan(100);
    expect(await sendControl({ searchBy: "price" })).toMatchObject({ result: "ERROR" });
  });

  it("rejects control requests from other websites", async () => {
    const sendControlFrom = (origin: string) =>
      fetch(`${platform.url}/_control`, { method: "POST", headers: { origin }, body: '{"settings":{"loginFirst":1}}' });
    // Browsers send the text "null" as the origin of pages without one, such as a sandboxed frame,
    // so it has to be refused like any foreign site.
    for (const origin of ["https://example.org", "null"]) expect((await sendControlFrom(origin)).status).toBe(403);
    // The status alone would not prove that the request had no effect, so the setting itself is
    // checked too.
    expect(platform.clinic.settings.loginFirst).toBe(0);
    expect((await sendControlFrom(platform.url)).status).toBe(200);
  });

  it("rejects unknown controls, and never logs a password", async () => {
    // An unknown key is refused by name, so a spelling mistake in a test's controls does not pass
    // unnoticed.
    expect(await sendControl({ setings: {} })).toMatchObject({
      result: "ERROR",
      msg: expect.stringContaining("setings"),
    });
    await login("patient@demo.example");
    await rest("PUT", "users/1001/_renewpassword", "", { old_password: password, password: "Linden-tree-3" });
    const log = await (await fetch(`${platform.url}/_control/log`)).text();
    // Shows first that the log does contain the sign-in; an empty log would pass the next check
    // without proving anything.
    expect(log).toContain("fn=login");
    expect(log).not.toMatch(/demo-clinic|Linden/);
  });
});
