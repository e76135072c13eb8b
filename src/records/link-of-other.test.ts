/*
 * Follows a link through a sign-out and the next sign-in, and expects the route only for the
 * person it names or whoever looks after them. An empty route means that nothing was kept.
 */
import { expect, test } from "vitest";
import { wayBack } from "../core/navigation/way-back.ts";
import { sessionKiv } from "../core/session/session-testing.ts";
import { keepForItsPerson } from "./link-of-other.ts";

const visit = "reservations/userid/8/print/5";
const own = "payment/pay/5/userid/7";

test.each([
  ["the person whom it names", visit, { userid: 8 }, visit],
  ["whoever looks after that person", visit, { userid: 9, parents: { 8: "Leo" } }, visit],
  ["anybody else", visit, { userid: 9 }, ""],
  ["the one whose own it was, and who could not open it", own, { userid: 7 }, ""],
])("after a sign-out a link leads %s", (_, route, next, expected) => {
  const { KIV, signIn } = sessionKiv();
  signIn();
  keepForItsPerson(KIV, route);
  KIV.resetSession();
  signIn(next, "s2");
  expect(wayBack(KIV).route).toBe(expected);
});
