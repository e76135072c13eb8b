/*
 * Tests how storing and deleting a card end when the platform refuses, answers nothing or answers
 * after the user has changed. A fake platform replies to the change itself with a fixed response,
 * while GET requests show the card it holds. The result is thus settled by comparing that card
 * with the one known before the change. Fake timers and a cleared list of pending changes keep the
 * tests independent.
 */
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

/** Signs in a user with the stored card 3. `storedCard` is the card that the platform returns after the change. */
function signInUserWithCard(response: object, storedCard: StoredPaymentMethod | null) {
  const { KIV, signIn } = fakeKivWithSession();
  signIn({ user_payment: { user_paymentid: 3 } });
  // Kept as an object so that a test can change `stored` between two attempts. `sentCount` leaves
  // out the GET requests that check the result.
  const platform = { response, stored: storedCard, sentCount: 0 };
  KIV.ajaxRest = (async ({ ajax }: RequestOptions) => {
    if (ajax?.options?.method === "GET") return { result: "OK", return: { user_payment: platform.stored } };
    platform.sentCount += 1;
    return platform.response;
  }) as typeof KIV.ajaxRest;
  KIV.commands.setHandler("KIV:alert", () => {});
  // Moves the fake clock on by 3 seconds before awaiting the change, because timers do not fire by
  // themselves here.
  const waitForResult = async <Result>(change: Promise<Result>) => {
    await vi.advanceTimersByTimeAsync(3000);
    return change;
  };
  return { KIV, platform, waitForResult };
}

// The id before the change is 3. With no card left, "" differs from "3" and the deletion counts as
// made, even after an error. With card 3 still there, it counts as refused.
it.each([
  ["succeeds if another window has already deleted it", { result: "ERROR" }, null, "made"],
  ["fails if the platform refuses", { result: "ERROR" }, { user_paymentid: 3 }, "refused"],
  ["succeeds if only the response is lost", noResponse, null, "made"],
])("deleting a stored card %s", async (_, response, storedCard, state) => {
  const { KIV, waitForResult } = signInUserWithCard(response, storedCard);
  expect(await waitForResult(deleteUserPayments(KIV, { subjectName: "Card" }))).toMatchObject({ state });
  // The check copies the platform's card into the session, so both must agree whatever the
  // outcome.
  expect(KIV.getLoggedUserData()?.user_payment).toEqual(storedCard);
});

it("sends a second card, even if the platform has stored the first one late and without a response", async () => {
  const { KIV, platform, waitForResult } = signInUserWithCard(noResponse, { user_paymentid: 3 });
  expect(await waitForResult(storePaymentCard(KIV, {}, { subjectName: "Card" }))).toMatchObject({ state: "notMade" });
  // Card 4 belongs to the first attempt. The second must compare with id 4, which `send` reads
  // again; compared with 3, the late card would pass for its own result and the state would be
  // "made".
  platform.stored = { user_paymentid: 4 };
  expect(await waitForResult(storePaymentCard(KIV, {}, { subjectName: "Card" }))).toMatchObject({ state: "notMade" });
  expect(platform.sentCount).toBe(2);
});

it("does not add the stored card to another user who has signed in in the meantime", async () => {
  const { KIV, platform } = signInUserWithCard({ result: "OK", return: { user_paymentid: 4 } }, null);
  const storeResult = storePaymentCard(KIV, {}, { subjectName: "Card" });
  // Runs before the awaited response can be handled, so the answer for the first user arrives in
  // the session of user 8.
  KIV.resetSession();
  KIV.setSession("s2", { userid: 8, user_payment: null });
  expect(await storeResult).toMatchObject({ state: "made" });
  expect([platform.sentCount, KIV.getLoggedUserData()?.user_payment]).toEqual([1, null]);
});
