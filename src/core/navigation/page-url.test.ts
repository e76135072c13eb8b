/*
 * Runs the URL functions against the test window's real history, then against two fake kiosk
 * sessions. The first test builds three history entries with ever fewer parameters and walks
 * through them, so its steps depend on their order. The kiosk test never touches the URL: there
 * the removed names pass through the stored list.
 */
import { expect, test, vi } from "vitest";
import { createTestWindowStore, fakeKiv } from "../testing.ts";
import {
  applyQueryOnHistoryChange,
  getRemovedLinkParameterNames,
  overrideParameter,
  removeLinkParameters,
  removeWebsiteRequestParameters,
} from "./page-url.ts";

test("going back in the history restores the link parameters of that entry", async () => {
  const link = { activityid: "1", areaid: "2", lang: "it" };
  const KIV = fakeKiv({ querystring: { ...link, booking_requestid: "9" }, isKioskKiv: () => false });
  const onHashChange = vi.fn();
  window.addEventListener("hashchange", onHashChange);
  const goInHistory = async (steps: number, expectedQuery: object) => {
    window.history.go(steps);
    // `history.go` returns before the move has happened, so this waits until the `popstate`
    // listener has updated `KIV.querystring`.
    await vi.waitFor(() => expect(KIV.querystring).toEqual(expectedQuery));
  };
  applyQueryOnHistoryChange(KIV);
  window.history.replaceState(null, "", "?activityid=1&areaid=2&lang=it&booking_requestid=9");
  // An empty URL keeps the current query. The new entry starts as a copy, and the removal that
  // follows changes only this copy.
  window.history.pushState(null, "", "");
  removeLinkParameters(KIV, ["activityid"]);
  window.history.pushState(null, "", "");
  removeLinkParameters(KIV, ["activityid", "areaid"]);
  // Going back does not restore the parameters of a website request for which an appointment was booked.
  removeWebsiteRequestParameters(KIV);
  expect(window.location.search).toBe("?lang=it");

  await goInHistory(-1, { areaid: "2", lang: "it" });
  // Going back does not restore the old value of a parameter that was replaced.
  overrideParameter(KIV, "areaid", "22");
  await goInHistory(-1, { ...link, areaid: "22" });
  await goInHistory(2, { lang: "it" });
  // One event for each move: the route stays the same, so the listener has to fire them itself.
  expect(onHashChange).toHaveBeenCalledTimes(3);
});

test("at a kiosk removed link parameters stay removed after a reload, and are restored for the next visitor", () => {
  const link = { resourceid: "1", activityid: "2", kiosk: "7" };
  const localStorage = createTestWindowStore();
  const createKioskKiv = () => fakeKiv({ querystring: { ...link }, isKioskKiv: () => true, localStorage });
  // Both objects share one `localStorage`, so the second behaves like the same kiosk after a
  // reload.
  const [firstKiv, reloadedKiv] = [createKioskKiv(), createKioskKiv()];
  removeLinkParameters(firstKiv, ["resourceid"]);
  removeLinkParameters(firstKiv, ["activityid"]);
  removeLinkParameters(reloadedKiv, getRemovedLinkParameterNames(reloadedKiv));
  expect(reloadedKiv.querystring).toEqual({ kiosk: "7" });
  reloadedKiv.vent.trigger("session:reset");
  expect(reloadedKiv.querystring).toEqual(link);
});
