import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { type Platform, startPlatform } from "./server.ts";
import { clientOf, friday } from "./testing.ts";

let platform: Platform;
const { call, rest, signIn } = clientOf(() => platform);

beforeAll(async () => {
  platform = await startPlatform({ port: 0, plain: true, now: () => new Date(friday) });
});
beforeEach(() => platform.control({ reset: true }));
afterAll(() => platform.close());

const fn = async (name: string, data: Record<string, string>, sessionid = "") =>
  (await call("POST", `/json.php?fn=${name}&sessionid=${sessionid}`, { data: new URLSearchParams(data).toString() }))
    .answer;

const anna = { fname: "Anna", lname: "Rinaldi", birthday: "12/04/1984" };
const nobody = { fname: "Zoe", lname: "Prati", birthday: "01/02/1990", privacy: "true" };

it.each([
  ["nobody known", nobody, /^$/],
  ["the same person", { ...anna, email: "new@demo.example" }, /^s###1001\|./],
  ["a person without an account", { fname: "Olivia", lname: "Zago", birthday: "15/03/1969" }, /^s###1030\|$/],
  ["somebody's relative", { fname: "Leo", lname: "Rinaldi", birthday: "03/09/2016" }, /^sp###1002\|./],
  ["another person's contact", { ...nobody, email: "patient@demo.example" }, /^c###patient@demo\.example\|This/],
  [
    "another person's number, typed without its country",
    { ...nobody, phone: "320 555 1001" },
    /^c###320 555 1001\|This/,
  ],
  ["another person's document", { ...nobody, idnumber: "RNLNNA84D52L781X" }, /^q###/],
])("a visitor who registers as %s", async (_, data, expected) => {
  expect((await fn("check_duplicates", data)).return).toMatch(expected);
});

it("lists likenesses to the front desk, possible parents marked", async () => {
  const sessionid = await signIn("operator@demo.example");
  const weak = await fn("check_duplicates", { ...nobody, phone: "+393205551001" }, sessionid);
  expect(weak.return).toMatch(/^w###1001@@@<span class="addParentEnabled">/);
  const strong = await fn("check_duplicates", { fname: "Leo", lname: "Rinaldi", birthday: "03/09/2016" }, sessionid);
  expect(strong.return).toMatch(/^s###1002@@@<span>/);
});

it("gives a known person without an account one, once", async () => {
  const olivia = { fname: "Olivia", lname: "Zago", userid: "1030", password: "Newpass1", privacy: "true" };
  expect(await fn("register_user", olivia)).toMatchObject({ result: "OK", return: "1030" });
  expect(await fn("register_user", olivia)).toMatchObject({ exception: "VELQUIN_USER_DUPLICATE" });
});

it("knows who has come for one visit by their record", async () => {
  const register = (more: object) => fn("register_user", { ...nobody, onetime_user: "1", ...more });
  const { memberid } = (await register({})).return as { memberid: string };
  expect((await fn("check_duplicates", nobody)).return).toBe(`s###${memberid}|`);
  expect((await register({ userid: memberid })).return).toMatchObject({ memberid });
  expect(await register({ userid: "1030" })).toMatchObject({ exception: "VELQUIN_USER_DUPLICATE" });
});

it("gives an account to whoever came for two visits without one, but none with a patient's number", async () => {
  const zoe = { ...nobody, phone: "+393205557788" };
  const visit = async (more = {}) => {
    const answer = await fn("register_user", { ...zoe, onetime_user: "1", ...more });
    return (answer.return as { memberid: string }).memberid;
  };
  const userid = await visit();
  await visit({ lname: "Prati Neri" });
  await visit({ fname: "Ida", phone: "+393205551001" });
  // The code tells them apart from whoever else has the number.
  expect(await fn("login", { user: "3205557788", password: "123457" })).toMatchObject({
    return: { lname: "Prati Neri" },
  });
  expect(await fn("login", { user: "3205551001", password: "123456" })).toMatchObject({ return: { fname: "Ida" } });
  expect((await fn("check_duplicates", zoe)).return).toBe(`s###${userid}|`);
  expect(await fn("register_user", { ...zoe, userid, password: "Newpass1" })).toMatchObject({ return: userid });
  expect(await fn("login", { user: "3205557788", password: "Newpass1" })).toMatchObject({ return: { id: userid } });

  const ida = { ...zoe, fname: "Ida", phone: "+393205551001" };
  expect((await fn("check_duplicates", ida)).return).toMatch(/^c###/);
  expect(await fn("login", { user: "3205551001", password: "demo-clinic" })).toMatchObject({ return: { id: "1001" } });
});

it("works out a tax code, or says what it lacks", async () => {
  const query = new URLSearchParams({ ...anna, birthplace: "Verona", gender: "F" });
  expect((await rest("GET", `users_cfcalc?${query}`)).return).toBe("RNLNNA84D52L781X");
  expect(await rest("GET", "users_cfcalc?fname=Anna&gender=F&birthday=12/04")).toMatchObject({
    exception: "VELQUIN_CF_FIELDS_MISSING",
    msg: "lname,birthday,birthplace",
  });
});
