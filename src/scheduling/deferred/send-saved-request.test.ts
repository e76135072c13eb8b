/*
 * Runs the sending of a saved request against a fake KIV whose storage already holds the request,
 * its search route and the time it was made. Mocked page changes show where the user ends up, and
 * the call count and the storage show what happened to the request at a kiosk.
 */
import { expect, test, vi } from "vitest";
import { createTestWindowStore, fakeKiv } from "../../core/testing.ts";
import { sendSavedDeferredRequest } from "./send-saved-request.ts";

test("shows a request at a kiosk instead of sending it, because another person may have made it", async () => {
  const [changePage, ajaxRest] = [vi.fn(), vi.fn()];
  const localStorage = createTestWindowStore();
  localStorage.set({
    deferredObject: { activityid: "101" },
    deferredAutoRequestRoute: "search/query/abc",
    deferredRequestedAt: Date.now() / 1000,
  });
  await sendSavedDeferredRequest(fakeKiv({ changePage, ajaxRest, localStorage, isKioskKiv: () => "7" }));
  // The search route is turned into the route of the request page, so `search/query/abc` becomes
  // `deferred/query/abc`.
  expect(changePage.mock.calls).toEqual([["availabilities", "deferred/query/abc", { replace: true }]]);
  expect([ajaxRest.mock.calls.length, localStorage.has("deferredObject")]).toEqual([0, true]);
});

test("returns to the search with an error if the platform refuses the request after the sign-in", async () => {
  const changePage = vi.fn();
  const localStorage = createTestWindowStore();
  localStorage.set({
    deferredObject: { activityid: "101" },
    deferredAutoRequestRoute: "search/query/abc",
    deferredRequestedAt: Date.now() / 1000,
  });
  const members = {
    changePage,
    localStorage,
    log: () => {},
    isKioskKiv: () => false,
    isLoggedIn: () => true,
    isAdminLoggedIn: () => false,
    getLoggedUserId: () => "5",
    getLoggedUserData: () => undefined,
    // The refusal carries its own text, which has to reach the alert on the search page unchanged.
    ajaxRest: async () => ({ result: "EXCEPTION", exception: "VELQUIN_ANY", msg: "Our nurse is away." }),
  };
  await sendSavedDeferredRequest(fakeKiv(members));
  const alert = { type: "danger", msg: "Our nurse is away." };
  expect(changePage.mock.calls).toEqual([["search", "search/query/abc", { alert, replace: true }]]);
});
