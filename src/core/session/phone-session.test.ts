import { expect, test, vi } from "vitest";
import { signInAnew } from "./phone-session.ts";
import { sessionKiv } from "./session-testing.ts";

test.each([
  ["a phone that has a password signs in by itself, but not for ever", true, { user: "ana" }, [true, false]],
  ["a link's session cannot be opened anew", true, { ots_token: "t" }, [false]],
  ["a browser keeps no password", false, { user: "ana" }, [false]],
])("%s", (_, isPhoneApp, loginData, expected) => {
  const { KIV, signIn } = sessionKiv({ isPhoneApp });
  KIV.refreshKIV = vi.fn();
  const outcomes = expected.map((_, attempt) => {
    signIn({}, `s${attempt}`);
    KIV.setLoginData(loginData);
    return signInAnew(KIV);
  });
  expect(outcomes).toEqual(expected);
  expect(KIV.refreshKIV).toHaveBeenCalledTimes(expected[0] ? 1 : 0);
  // What it signs in with, and whoever has begun something, are still there.
  if (expected[0]) expect(KIV.getLoginData()).toEqual(loginData);
});
