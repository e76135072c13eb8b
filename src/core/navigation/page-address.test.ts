/*
 * Checks how the query in the URL and `KIV.querystring` stay in step when a link's parameters end
 * and the user moves through the history. The first test builds three history entries with ever
 * fewer parameters and walks them back and forth; the second uses two KIV objects as a kiosk
 * before and after a reload.
 */
import { expect, test, vi } from "vitest";
import { fakeKiv, windowStore } from "../testing.ts";
import { endedBefore, endOfLink, endOfRequest, followHistory, readAddressAs } from "./page-address.ts";

test("what the link asked for is in force again for whoever goes back to before its end, and only there", async () => {
  const link = { activityid: "1", areaid: "2", lang: "it" };
  const KIV = fakeKiv({ querystring: { ...link, booking_requestid: "9" }, isKioskKiv: () => false });
  const routed = vi.fn();
  window.addEventListener("hashchange", routed);
  const step = async (by: number, asked: object) => {
    window.history.go(by);
    await vi.waitFor(() => expect(KIV.querystring).toEqual(asked));
  };
  followHistory(KIV);
  window.history.replaceState(null, "", "?activityid=1&areaid=2&lang=it&booking_requestid=9");
  // Copies the address into a new entry, so that the following `endOfLink` changes this entry and
  // leaves the earlier one complete.
  window.history.pushState(null, "", "");
  endOfLink(KIV, ["activityid"]);
  window.history.pushState(null, "", "");
  endOfLink(KIV, ["activityid", "areaid"]);
  // What an appointment has answered does not come back.
  endOfRequest(KIV);
  expect(window.location.search).toBe("?lang=it");

  await step(-1, { areaid: "2", lang: "it" });
  // What a parameter stands for is no other thing there.
  readAddressAs(KIV, "areaid", "22");
  await step(-1, { ...link, areaid: "22" });
  await step(2, { lang: "it" });
  // One event for each of the three steps, since the query differed each time.
  expect(routed).toHaveBeenCalledTimes(3);
});

test("at a kiosk a link that has ended stays so through a reload, and begins again for the next person", () => {
  const link = { resourceid: "1", activityid: "2", kiosk: "7" };
  const localStorage = windowStore();
  const kiosk = () => fakeKiv({ querystring: { ...link }, isKioskKiv: () => true, localStorage });
  // Both share one local storage, where the first notes the ended names for the second.
  const [before, reloaded] = [kiosk(), kiosk()];
  endOfLink(before, ["resourceid"]);
  endOfLink(before, ["activityid"]);
  endOfLink(reloaded, endedBefore(reloaded));
  expect(reloaded.querystring).toEqual({ kiosk: "7" });
  reloaded.vent.trigger("session:reset");
  expect(reloaded.querystring).toEqual(link);
});
