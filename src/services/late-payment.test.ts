/*
 * Runs `takeProviderEnd` against a fake app whose storage is a `Map`, then checks what is still
 * remembered about the payment and whether the address value was used up.
 */
import { expect, it } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { takeProviderEnd } from "./late-payment.ts";
import { findUnderWay, rememberUnderWay } from "./payments-under-way.ts";

it.each([
  ["paid", "paid/reservation/5", true, "paid"],
  ["called off", "unpaid/reservation/5", true, undefined],
  ["of another payment", "unpaid/document/5", true, "provider"],
  // A frame may have forgotten that it was begun, and anybody can write such an address.
  ["paid, though nobody has begun to", "paid/reservation/5", false, "provider"],
  ["called off, though nobody has begun to", "unpaid/reservation/5", false, undefined],
])("a way back that says %s is believed as far as this browser knows", (_, payment_end, isBegun, by) => {
  // Backs the fake storage, so that what `rememberUnderWay` writes can be read again by the
  // function under test and by `findUnderWay`.
  const stored = new Map<string, unknown>();
  const querystring: Record<string, string> = { payment_end };
  const KIV = fakeKiv({
    querystring,
    sendMessageToParentFrame: () => {},
    getLoggedUserId: () => "7",
    permanentLocalStorage: {
      get: (name: string) => stored.get(name),
      set: (name: string, value: unknown) => stored.set(name, value),
      unset: (name: string) => stored.delete(name),
    },
  });
  if (isBegun) rememberUnderWay(KIV, "reservation/5", "provider");
  // Asks for "reservation/5" only, so "unpaid/document/5" does not match: the remembered
  // "provider" and the address value both stay.
  takeProviderEnd(KIV, "reservation/5");
  expect(findUnderWay(KIV, "reservation/5")?.by).toBe(by);
  // It holds once.
  expect(querystring.payment_end).toBe(payment_end.endsWith("document/5") ? payment_end : undefined);
});
