import { expect, test } from "vitest";
import { getReturnRoute } from "../core/navigation/return-route.ts";
import { fakeKivWithSession } from "../core/session/session-testing.ts";
import { reopenLinkAfterUserSwitch } from "./link-for-other-user.ts";

const visit = "reservations/userid/8/print/5";
const own = "payment/pay/5/userid/7";

test.each([
  ["the person whom it names", visit, { userid: 8 }, visit],
  ["whoever looks after that person", visit, { userid: 9, parents: { 8: "Leo" } }, visit],
  ["anybody else", visit, { userid: 9 }, ""],
  ["the one whose own it was, and who could not open it", own, { userid: 7 }, ""],
])("after a sign-out a link leads %s", (_, route, nextUser, expected) => {
  const { KIV, signIn } = fakeKivWithSession();
  signIn();
  reopenLinkAfterUserSwitch(KIV, route);
  KIV.resetSession();
  signIn(nextUser, "s2");
  expect(getReturnRoute(KIV).route).toBe(expected);
});
