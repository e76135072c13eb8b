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
