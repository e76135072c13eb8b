/*
 * Runs `sendWaitingRequest` on a fake KIV whose store holds a request asked for just now, and
 * judges it by the calls of `changePage`. The first test ends before anything is sent; the second
 * goes through the sending and gets a refusal.
 */
import { expect, test, vi } from "vitest";
import { fakeKiv, windowStore } from "../../core/testing.ts";
import { sendWaitingRequest } from "./waiting-request.ts";

test("a request that somebody else may have left at a kiosk is shown, and not sent", async () => {
  const [changePage, ajaxRest] = [vi.fn(), vi.fn()];
  const localStorage = windowStore();
  localStorage.set({
    deferredObject: { activityid: "101" },
    deferredAutoRequestRoute: "search/query/abc",
    requestAskedAt: Date.now() / 1000,
  });
  // A truthy kiosk value is enough for `isAskedBySender` to be false, however fresh
  // `requestAskedAt` is.
  await sendWaitingRequest(fakeKiv({ changePage, ajaxRest, localStorage, isKioskKiv: () => "7" }));
  expect(changePage.mock.calls).toEqual([["availabilities", "deferred/query/abc", { replace: true }]]);
  // The request is shown before the visit is changed, so it is still stored for the page that
  // opens.
  expect([ajaxRest.mock.calls.length, localStorage.has("deferredObject")]).toEqual([0, true]);
});

test("a request that the platform refuses after the sign-in leads back to the search, which says why", async () => {
  const changePage = vi.fn();
  const localStorage = windowStore();
  localStorage.set({
    deferredObject: { activityid: "101" },
    deferredAutoRequestRoute: "search/query/abc",
    requestAskedAt: Date.now() / 1000,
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
    // The `msg` of this answer has to come back word for word in the alert below.
    ajaxRest: async () => ({ result: "EXCEPTION", exception: "VELQUIN_ANY", msg: "Our nurse is away." }),
  };
  await sendWaitingRequest(fakeKiv(members));
  const alert = { type: "danger", msg: "Our nurse is away." };
  expect(changePage.mock.calls).toEqual([["search", "search/query/abc", { alert, replace: true }]]);
});
