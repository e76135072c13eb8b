/*
 * Checks who gets a refused link back after the next sign-in: the patient whom the route names or
 * a relative, but neither a stranger nor the user to whom it was refused.
 */
import { expect, test } from "vitest";
import { getReturnRoute } from "../core/navigation/return-route.ts";
import { fakeKivWithSession } from "../core/session/session-testing.ts";
import { reopenLinkAfterUserSwitch } from "./link-for-other-user.ts";

const appointmentRoute = "reservations/userid/8/print/5";
const paymentRoute = "payment/pay/5/userid/7";

test.each([
  ["opens for the patient of the appointment", appointmentRoute, { userid: 8 }, appointmentRoute],
  ["opens for a relative of the patient", appointmentRoute, { userid: 9, parents: { 8: "Leo" } }, appointmentRoute],
  ["does not open for anybody else", appointmentRoute, { userid: 9 }, ""],
  ["does not open again if the app has refused it to its own user", paymentRoute, { userid: 7 }, ""],
])("after the next sign-in, a refused link %s", (_, route, nextUser, expected) => {
  const { KIV, signIn } = fakeKivWithSession();
  signIn();
  // Must run before the session ends, since it compares the route with the current user and then
  // listens for `session:ending`.
  reopenLinkAfterUserSwitch(KIV, route);
  KIV.resetSession();
  signIn(nextUser, "s2");
  expect(getReturnRoute(KIV).route).toBe(expected);
});
