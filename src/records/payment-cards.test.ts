import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { openChanges } from "../core/page/open-changes.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { sessionKiv } from "../core/session/session-testing.ts";
import { deleteUserPayments, storeCard } from "./payment-cards.ts";
import type { StoredPayment } from "./user-fields.ts";

const lost = { result: "ERROR", exception: "NO_ANSWER" };

beforeEach(() => {
  vi.useFakeTimers();
  openChanges.clear();
});
afterEach(() => void vi.useRealTimers());

/** Card 3 is stored as far as the app knows; `stored` is what the platform has after the change. */
function clinic(answer: object, stored: StoredPayment | null) {
  const { KIV, signIn } = sessionKiv();
  signIn({ user_payment: { user_paymentid: 3 } });
  const platform = { answer, stored, sent: 0 };
  KIV.ajaxRest = (async ({ ajax }: RequestOptions) => {
    if (ajax?.options?.method === "GET") return { result: "OK", return: { user_payment: platform.stored } };
    platform.sent += 1;
    return platform.answer;
  }) as typeof KIV.ajaxRest;
  KIV.commands.setHandler("KIV:alert", () => {});
  const settled = async <Result>(change: Promise<Result>) => {
    await vi.advanceTimersByTimeAsync(3000);
    return change;
  };
  return { KIV, platform, settled };
}

it.each([
  ["refused, since another window has removed it", { result: "ERROR" }, null, "made"],
  ["refused", { result: "ERROR" }, { user_paymentid: 3 }, "refused"],
  ["unanswered", lost, null, "made"],
])("the removal of a card is %s", async (_, answer, stored, state) => {
  const { KIV, settled } = clinic(answer, stored);
  expect(await settled(deleteUserPayments(KIV, { about: "Card" }))).toMatchObject({ state });
  expect(KIV.getLoggedUserData()?.user_payment).toEqual(stored);
});

it("a second card is sent though the first, whose answer was lost, has arrived late; neither is taken for the other", async () => {
  const { KIV, platform, settled } = clinic(lost, { user_paymentid: 3 });
  expect(await settled(storeCard(KIV, {}, { about: "Card" }))).toMatchObject({ state: "notMade" });
  platform.stored = { user_paymentid: 4 };
  expect(await settled(storeCard(KIV, {}, { about: "Card" }))).toMatchObject({ state: "notMade" });
  expect(platform.sent).toBe(2);
});

it("whoever signs in while a card is being stored does not get it", async () => {
  const { KIV, platform } = clinic({ result: "OK", return: { user_paymentid: 4 } }, null);
  const storing = storeCard(KIV, {}, { about: "Card" });
  KIV.resetSession();
  KIV.setSession("s2", { userid: 8, user_payment: null });
  expect(await storing).toMatchObject({ state: "made" });
  expect([platform.sent, KIV.getLoggedUserData()?.user_payment]).toEqual([1, null]);
});
