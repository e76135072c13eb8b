import { describe, expect, it, test, vi } from "vitest";
import type { SharedValues } from "../memory/remembered.ts";
import { StorageModel } from "../memory/storage.ts";
import { followContact } from "./login-name.ts";
import { sessionKiv } from "./session-testing.ts";
import { signInAnew } from "./sign-in-anew.ts";

const person = { user: "ana", password: "secret" };
const accepted = { result: "OK", sessionid: "s2", return: { userid: 7 } } as const;

test.each([
  ["a phone that has a password signs in by itself, but not for ever", true, person, accepted, ["s2", undefined], true],
  ["a link's session cannot be opened anew", true, { ots_token: "t" }, accepted, [undefined], true],
  ["a browser keeps no password", false, person, accepted, [undefined], false],
  ["another password ends it", true, person, { result: "ERROR" } as const, [undefined], false],
  ["without an answer the next request tries it again", true, person, undefined, ["failed", "failed"], true],
])("%s", async (_, isPhoneApp, loginData, answer, expected, isKept) => {
  const { KIV, signIn } = sessionKiv({ isPhoneApp, answers: answer && { login: answer } });
  signIn({ userid: 7 }, `first of ${_}`);
  KIV.setLoginData({ ...loginData, sessionid: KIV.getSessionid() });
  KIV.localStorage.set("last_availability_summary", "My allergy");
  for (const outcome of expected) {
    expect(await signInAnew(KIV, KIV.getSessionid() ?? "").catch(() => "failed")).toBe(outcome);
  }
  expect(KIV.getLoginData() !== undefined).toBe(isKept);
  expect(KIV.localStorage.get("last_availability_summary")).toBe("My allergy");
});

test.each([
  ["signs out", undefined, false],
  ["signs out", undefined, true],
  ["signs in as somebody else by a link", 8, false],
  ["signs in as somebody else by a link", 8, true],
])("whoever %s is not signed in as before by the phone", async (_case, next, isFirst) => {
  const { KIV, signIn } = sessionKiv({ isPhoneApp: true });
  const ended = `${_case} ${isFirst}`;
  signIn({ userid: 7 }, ended);
  KIV.setLoginData({ ...person, sessionid: ended });
  const turn = (moments: number) => new Promise((resolve) => setTimeout(resolve, 20 * moments));
  KIV.ajaxRest = vi.fn(async ({ fetch_fn, ajax }) => {
    const isOwn = Boolean(ajax?.data?.password);
    await turn(isOwn ? 3 : 2);
    if (fetch_fn === "logout") return { result: "OK" };
    return isOwn ? accepted : { result: "OK", sessionid: "s3", return: { userid: next } };
  }) as unknown as typeof KIV.ajaxRest;
  const change = () => (next ? KIV.LM.doLogin({ ots_token: "t" }, null, null, true, true) : KIV.LM.doLogout(true));
  const steps = [() => signInAnew(KIV, ended), change];
  const [first, second] = isFirst ? steps.reverse() : steps;
  const begun = first?.();
  await turn(1);
  await Promise.all([begun, second?.()]);
  expect(KIV.getLoggedUserId()).toBe(next);
});

describe("login data", () => {
  const data = { user: "ana", password: "secret-1", sessionid: "s1" };

  it("is kept in the phone app only", () => {
    const { KIV } = sessionKiv();
    expect(KIV.setLoginData(data)).toBe(false);
    expect(KIV.getLoginData()).toBeUndefined();
  });

  it("never leaves the password in web storage, nor with somebody else", async () => {
    const { KIV } = sessionKiv({ isPhoneApp: true });
    expect(KIV.setLoginData(data)).toBe(true);
    expect(KIV.getLoginData()).toEqual({ user: "ana", sessionid: "s1" });
    expect(JSON.stringify({ ...localStorage, ...sessionStorage })).not.toContain("secret-1");
    expect(await KIV.getLoginDataWithPassword()).toEqual(data);
    // An account at another clinic of the same app has a password of its own.
    const { getDbName } = KIV;
    KIV.getDbName = () => "other";
    KIV.setLoginData({ user: "ana", password: "secret-2" });
    KIV.resetLoginData();
    KIV.getDbName = getDbName;
    KIV.setLoginData({ user: "ana", sessionid: "s1" });
    expect(await KIV.getLoginDataWithPassword()).toEqual(data);
    // Whoever signs out is signed in at none of them, whichever clinic the next person opens.
    KIV.setSession("s1", { userid: 7 });
    const padova = new StorageModel<SharedValues>({ id: "KIV.permanent.padova", type: "localStorage" });
    padova.set({ login_data: { user: "ana" }, sessionid: "s9", firstAccessApp: 1 });
    await KIV.bridge.credentials.set("login_password.padova", "secret-3");
    KIV.resetSession({ isForAllClinics: true });
    expect([padova.attributes, await KIV.bridge.credentials.get("login_password.padova")]).toEqual([
      { firstAccessApp: 1 },
      undefined,
    ]);
    // Somebody else, by a sign-on without a password
    KIV.setSession("s2", { userid: 8 }, { sessionid: "s2" });
    expect(await KIV.getLoginDataWithPassword()).toEqual({ sessionid: "s2" });
    KIV.setLoginData(data);
    KIV.resetLoginData();
    expect(await KIV.getLoginDataWithPassword()).toBeUndefined();
  });

  it.each([
    ["320 555 1001", "+393205551001", "+39320", "+39320"],
    ["Ana@x.example", "ana@x.example", "new@x.example", "new@x.example"],
    ["RNLNNA84", "+393205551001", "+39320", "RNLNNA84"],
    ["ana@x.example", "ana@x.example", "", "ana@x.example"],
  ])("of %s, after %s became %s, signs in %s", async (user, before, now, name) => {
    const { KIV } = sessionKiv({ isPhoneApp: true });
    KIV.setLoginData({ ...data, user });
    followContact(KIV, before, now);
    expect(await KIV.getLoginDataWithPassword()).toEqual({ ...data, user: name });
  });
});
