import { expect, test, vi } from "vitest";
import { signInAnew } from "./phone-session.ts";
import { sessionKiv } from "./session-testing.ts";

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
  ["signs out", undefined],
  ["signs in as somebody else by a link", 8],
])("whoever %s while the phone signs in by itself is not signed in by it", async (_case, next) => {
  const { KIV, signIn } = sessionKiv({ isPhoneApp: true });
  signIn({ userid: 7 }, `last of ${_case}`);
  KIV.setLoginData({ ...person, sessionid: KIV.getSessionid() });
  let answerLate = (_: unknown) => {};
  const late = new Promise((resolve) => {
    answerLate = resolve;
  });
  KIV.ajaxRest = vi.fn(async ({ fetch_fn, ajax }) => {
    if (fetch_fn === "logout") return { result: "OK" };
    return ajax?.data?.password ? late : { result: "OK", sessionid: "s3", return: { userid: next } };
  }) as unknown as typeof KIV.ajaxRest;
  const renewal = signInAnew(KIV, KIV.getSessionid() ?? "");
  const change = next ? KIV.LM.doLogin({ ots_token: "t" }, null, null, true, true) : KIV.LM.doLogout(true);
  await new Promise((resolve) => setTimeout(resolve));
  answerLate(accepted);
  await Promise.all([renewal, change]);
  expect(KIV.getLoggedUserId()).toBe(next);
});
