/*
 * Keeps a link for another account, ends the session and signs in as user 8 after some fake
 * minutes. The route is still the way back after 5 minutes, but is empty after 60.
 */
import { afterEach, expect, test, vi } from "vitest";
import { wayBack } from "../core/navigation/way-back.ts";
import { sessionKiv } from "../core/session/session-testing.ts";
import { keepForOtherAccount } from "./link-of-other.ts";

afterEach(() => void vi.useRealTimers());

test.each([
  ["at once is led to the page of the link", 5, "payment/pay/7201"],
  ["an hour later has followed none", 60, ""],
])("after a sign-out whoever signs in %s", (_, minutes, route) => {
  vi.useFakeTimers();
  const { KIV, signIn } = sessionKiv();
  signIn();
  keepForOtherAccount(KIV, "payment/pay/7201");
  KIV.resetSession();
  vi.advanceTimersByTime(minutes * 60_000);
  signIn({ userid: 8 }, "s2");
  expect(wayBack(KIV).route).toBe(route);
});
