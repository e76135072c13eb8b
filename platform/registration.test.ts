/*
 * Tests how the platform recognises people who register, through the same HTTP calls that a client
 * sends. check_duplicates describes a match as a short text, and register_user then creates an
 * account, reuses a record or refuses. The tests share one server with a fixed date, which is
 * reset before each of them. Within a test the order of calls matters, because each registration
 * changes what the next call finds.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { type Platform, startPlatform } from "./start-platform.ts";
import { createTestClient, FRIDAY_MORNING } from "./testing.ts";

let platform: Platform;
/**
 * Takes a function, because the platform is only assigned later, in beforeAll.
 */
const { call, rest, signIn } = createTestClient(() => platform);

beforeAll(async () => {
  platform = await startPlatform({ port: 0, skipsResponseVariants: true, now: () => new Date(FRIDAY_MORNING) });
});
// Several tests register the same new person, who would otherwise be a duplicate from the second
// test on.
beforeEach(() => platform.control({ reset: true }));
afterAll(() => platform.close());

/**
 * The function name and the session go into the address and the fields into a form-encoded body.
 * Returns only the body of the answer, so that errors can be compared like results.
 */
const callFunction = async (name: string, data: Record<string, string>, sessionid = "") =>
  (await call("POST", `/json.php?fn=${name}&sessionid=${sessionid}`, { data: new URLSearchParams(data).toString() }))
    .body;

const anna = { fname: "Anna", lname: "Rinaldi", birthday: "12/04/1984" };
const newPerson = { fname: "Zoe", lname: "Prati", birthday: "01/02/1990", privacy: "true" };

// The letters before ### name the kind of match: s for the same person, sp for a relative, c for
// contact data and q for the ID number. A new person gives an empty text. For the same person, the
// part after the bar tells whether there is an account: the pattern for Anna demands some text
// there, and the one for Olivia allows none.
it.each([
  ["a new person", newPerson, /^$/],
  ["a patient who has an account", { ...anna, email: "new@demo.example" }, /^s###1001\|./],
  ["a patient without an account", { fname: "Olivia", lname: "Zago", birthday: "15/03/1969" }, /^s###1030\|$/],
  ["a patient's relative", { fname: "Leo", lname: "Rinaldi", birthday: "03/09/2016" }, /^sp###1002\|./],
  [
    "a new person with a patient's email address",
    { ...newPerson, email: "patient@demo.example" },
    /^c###patient@demo\.example\|This/,
  ],
  [
    "a new person with a patient's phone number, typed without the country code",
    { ...newPerson, phone: "320 555 1001" },
    /^c###320 555 1001\|This/,
  ],
  ["a new person with a patient's ID number", { ...newPerson, idnumber: "RNLNNA84D52L781X" }, /^q###/],
])("returns the kind of duplicate if a visitor registers as %s", async (_, data, expected) => {
  expect((await callFunction("check_duplicates", data)).return).toMatch(expected);
});

it("lists similar people to the front desk and marks possible parents", async () => {
  const sessionid = await signIn("operator@demo.example");
  // The phone number is that of patient 1001 but the name is not, so the match is weak (w), and
  // its entry carries the class that marks a possible parent.
  const weakMatch = await callFunction("check_duplicates", { ...newPerson, phone: "+393205551001" }, sessionid);
  expect(weakMatch.return).toMatch(/^w###1001@@@<span class="addParentEnabled">/);
  // A visitor who enters the same data for Leo gets the kind sp, as in the table above, while the
  // front desk gets s.
  const strongMatch = await callFunction(
    "check_duplicates",
    { fname: "Leo", lname: "Rinaldi", birthday: "03/09/2016" },
    sessionid,
  );
  expect(strongMatch.return).toMatch(/^s###1002@@@<span>/);
});

it("creates an account for a known person without one, but only once", async () => {
  // 1030 is the ID that check_duplicates returns for Olivia. Sending it as userid adds the account
  // to her record, and the same call fails once the account exists.
  const olivia = { fname: "Olivia", lname: "Zago", userid: "1030", password: "Newpass1", privacy: "true" };
  expect(await callFunction("register_user", olivia)).toMatchObject({ result: "OK", return: "1030" });
  expect(await callFunction("register_user", olivia)).toMatchObject({ exception: "VELQUIN_USER_DUPLICATE" });
});

it("registers a one-time user again with the existing record", async () => {
  const register = (otherFields: object) =>
    callFunction("register_user", { ...newPerson, onetime_user: "1", ...otherFields });
  const { memberid } = (await register({})).return as { memberid: string };
  // Nothing follows the bar, so a one-time user counts as a known person without an account.
  expect((await callFunction("check_duplicates", newPerson)).return).toBe(`s###${memberid}|`);
  expect((await register({ userid: memberid })).return).toMatchObject({ memberid });
  // Record 1030 belongs to Olivia and not to a one-time user, so a one-time registration can't
  // take it over.
  expect(await register({ userid: "1030" })).toMatchObject({ exception: "VELQUIN_USER_DUPLICATE" });
});

it("creates an account for a one-time user, unless the phone number belongs to a patient", async () => {
  const zoe = { ...newPerson, phone: "+393205557788" };
  const registerOneTimeUser = async (otherFields = {}) => {
    const response = await callFunction("register_user", { ...zoe, onetime_user: "1", ...otherFields });
    return (response.return as { memberid: string }).memberid;
  };
  // Prepares three one-time users: two who share a new phone number and differ in the last name,
  // and Ida, who uses the number of patient 1001.
  const userid = await registerOneTimeUser();
  await registerOneTimeUser({ lname: "Prati Neri" });
  await registerOneTimeUser({ fname: "Ida", phone: "+393205551001" });
  // One-time users with the same phone number sign in with different codes.
  expect(await callFunction("login", { user: "3205557788", password: "123457" })).toMatchObject({
    return: { lname: "Prati Neri" },
  });
  expect(await callFunction("login", { user: "3205551001", password: "123456" })).toMatchObject({
    return: { fname: "Ida" },
  });
  expect((await callFunction("check_duplicates", zoe)).return).toBe(`s###${userid}|`);
  // Without onetime_user but with a password, the call turns the one-time record into an account.
  // The ID stays the same, and the phone number then works with the new password.
  expect(await callFunction("register_user", { ...zoe, userid, password: "Newpass1" })).toMatchObject({
    return: userid,
  });
  expect(await callFunction("login", { user: "3205557788", password: "Newpass1" })).toMatchObject({
    return: { id: userid },
  });

  const ida = { ...zoe, fname: "Ida", phone: "+393205551001" };
  // Ida has a one-time record too, but her number belongs to a patient, so the answer is a contact
  // match (c) and not s. The login below shows that the number still leads to that patient with
  // the patient's own password.
  expect((await callFunction("check_duplicates", ida)).return).toMatch(/^c###/);
  expect(await callFunction("login", { user: "3205551001", password: "demo-clinic" })).toMatchObject({
    return: { id: "1001" },
  });
});

it("calculates a tax code, or names the missing fields", async () => {
  const query = new URLSearchParams({ ...anna, birthplace: "Verona", gender: "F" });
  // The code shows that the birthday starts with the day: 84D52 stands for 1984, April (D) and day
  // 12, to which 40 is added for women.
  expect((await rest("GET", `users_cfcalc?${query}`)).return).toBe("RNLNNA84D52L781X");
  // A birthday without a year counts as missing, so it is listed together with the two fields that
  // were not sent.
  expect(await rest("GET", "users_cfcalc?fname=Anna&gender=F&birthday=12/04")).toMatchObject({
    exception: "VELQUIN_CF_FIELDS_MISSING",
    msg: "lname,birthday,birthplace",
  });
});
