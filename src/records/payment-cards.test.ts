import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { pendingChanges } from "../core/page/pending-changes.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { fakeKivWithSession } from "../core/session/session-testing.ts";
import { deleteUserPayments, storePaymentCard } from "./payment-cards.ts";
import type { StoredPaymentMethod } from "./user-fields.ts";

const noResponse = { result: "ERROR", exception: "NO_ANSWER" };

beforeEach(() => {
  vi.useFakeTimers();
  pendingChanges.clear();
});
afterEach(() => void vi.useRealTimers());

/** Creates a clinic where the app has stored card 3. `storedCard` is the platform's card after the change. */
function createClinic(answer: object, storedCard: StoredPaymentMethod | null) {
  const { KIV, signIn } = fakeKivWithSession();
  signIn({ user_payment: { user_paymentid: 3 } });
  const platform = { answer, stored: storedCard, sent: 0 };
  KIV.ajaxRest = (async ({ ajax }: RequestOptions) => {
    if (ajax?.options?.method === "GET") return { result: "OK", return: { user_payment: platform.stored } };
    platform.sent += 1;
    return platform.answer;
  }) as typeof KIV.ajaxRest;
  KIV.commands.setHandler("KIV:alert", () => {});
  const waitForResult = async <Result>(change: Promise<Result>) => {
    await vi.advanceTimersByTimeAsync(3000);
    return change;
  };
  return { KIV, platform, settled: waitForResult };
}

it.each([
  ["refused, since another window has removed it", { result: "ERROR" }, null, "made"],
  ["refused", { result: "ERROR" }, { user_paymentid: 3 }, "refused"],
  ["unanswered", noResponse, null, "made"],
])("the removal of a card is %s", async (_, response, storedCard, state) => {
  const { KIV, settled } = createClinic(response, storedCard);
  expect(await settled(deleteUserPayments(KIV, { subjectName: "Card" }))).toMatchObject({ state });
  expect(KIV.getLoggedUserData()?.user_payment).toEqual(storedCard);
});

it("sends a second card even if the first one has arrived late after a lost response", async () => {
  const { KIV, platform, settled } = createClinic(noResponse, { user_paymentid: 3 });
  expect(await settled(storePaymentCard(KIV, {}, { subjectName: "Card" }))).toMatchObject({ state: "notMade" });
  platform.stored = { user_paymentid: 4 };
  expect(await settled(storePaymentCard(KIV, {}, { subjectName: "Card" }))).toMatchObject({ state: "notMade" });
  expect(platform.sent).toBe(2);
});

it("does not give a stored card to a user who signs in meanwhile", async () => {
  const { KIV, platform } = createClinic({ result: "OK", return: { user_paymentid: 4 } }, null);
  const storing = storePaymentCard(KIV, {}, { subjectName: "Card" });
  KIV.resetSession();
  KIV.setSession("s2", { userid: 8, user_payment: null });
  expect(await storing).toMatchObject({ state: "made" });
  expect([platform.sent, KIV.getLoggedUserData()?.user_payment]).toEqual([1, null]);
});
