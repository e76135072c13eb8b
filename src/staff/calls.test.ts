import { expect, test, vi } from "vitest";
import type { Kiv } from "../core/kiv.ts";
import type { WindowValues } from "../core/memory/remembered.ts";
import { fakeKiv, windowStore } from "../core/testing.ts";
import { prepareForStaff } from "./calls.ts";

const prescription = { user_idnumber: "A", prescription_code: "RX" };
const files = [{ id: "f1" }] as never;

vi.mock("./booked-for.tsx", () => ({ nameBookedPatient: () => {} }));

/** The windows of earlier tests hear of steps, too. */
let latest: Kiv;

function staffKiv(querystring: Record<string, string> = {}, values: Partial<WindowValues> = {}): Kiv {
  window.history.replaceState(null, "", `?${new URLSearchParams(querystring)}#search`);
  const KIV = fakeKiv({
    querystring: { ...querystring },
    localStorage: windowStore(values, "201"),
    isAdminLoggedIn: () => KIV === latest,
    isKioskKiv: () => false,
    config: { isSettingOn: () => false },
    startSubApp: () => {},
    // The page that stands there keeps its form as it goes.
    mainRegion: { reset: () => void KIV.localStorage.memory.set("bookingFiles", files) },
  });
  latest = KIV;
  prepareForStaff(KIV);
  return KIV;
}

/** As a page change does, with a new step of the browser's history. */
function nextCall(KIV: Kiv): void {
  KIV.trigger("call:begins");
  window.history.pushState(null, "");
  window.dispatchEvent(new Event("popstate"));
  KIV.trigger("route:action");
}

test("a call that the next one interrupts is there again for whoever goes back to it, and nowhere else", () => {
  const KIV = staffKiv();
  const { localStorage } = KIV;
  const first = window.history.state.call;
  localStorage.set({ searchByPrescription: prescription, drafts: {} });
  nextCall(KIV);
  const second = window.history.state.call;
  expect([localStorage.get("searchByPrescription"), localStorage.memory.get("bookingFiles")]).toEqual([
    undefined,
    undefined,
  ]);
  expect(localStorage.has("drafts")).toBe(true);

  // A further step of the same call.
  window.history.pushState(null, "");
  window.dispatchEvent(new Event("popstate"));
  expect(window.history.state.call).toBe(second);
  window.history.replaceState({ call: first }, "");
  window.dispatchEvent(new Event("popstate"));
  expect([localStorage.get("searchByPrescription"), localStorage.memory.get("bookingFiles")]).toEqual([
    prescription,
    files,
  ]);
});

const link = { booking_requestid: "9", activityid: "1", insuranceid: "2", areaid: "3", reservation_tags: "spring" };

test("a request from the clinic's website waits for its patient, and goes into no other caller's booking", () => {
  const KIV = staffKiv(link);
  // The front desk looks for the patient first.
  nextCall(KIV);
  expect(KIV.querystring).toEqual(link);
  const address = window.location.search;
  KIV.localStorage.set("searchByPrescription", prescription);
  nextCall(KIV);
  expect(KIV.querystring).toEqual({ areaid: "3", reservation_tags: "spring" });
  expect([address, window.location.search]).toEqual([
    `?${new URLSearchParams(link)}`,
    "?areaid=3&reservation_tags=spring",
  ]);
});

test.each([
  ["stays for the same person when the session ends by itself", true, link],
  ["ends with the sign-out", false, { areaid: "3", reservation_tags: "spring" }],
])("what a request asks for %s", (_, isAwaited, expected) => {
  const KIV = staffKiv(link);
  Object.assign(KIV, { permanentLocalStorage: { has: () => isAwaited } });
  KIV.vent.trigger("session:ending");
  KIV.vent.trigger("session:reset");
  KIV.vent.trigger("session:set");
  expect(KIV.querystring).toEqual(expected);
});

test.each([
  ["another request from the website begins a call", { booking_requestid: "10" }, false],
  ["the app that starts anew with the same one, as for another language, does not", link, true],
  ["nor does one without a request", {}, true],
])("%s", (_, querystring, isSame) => {
  const KIV = staffKiv(querystring, { call: "7", linkedRequest: "9", searchByPrescription: prescription });
  expect([KIV.localStorage.get("call") === "7", KIV.localStorage.has("searchByPrescription")]).toEqual([
    isSame,
    isSame,
  ]);
});

test("the clinic's own system opens the app for one patient, and only the latest ten calls are kept", () => {
  const KIV = staffKiv({ userid: "5" }, { call: "7", searchByPrescription: prescription });
  nextCall(KIV);
  expect(KIV.localStorage.get("call")).toBe("7");
  KIV.querystring = {};
  for (let calls = 1; calls <= 12; calls++) {
    vi.spyOn(Date, "now").mockReturnValue(Date.parse("2026-02-04") + calls);
    KIV.localStorage.set("searchByPrescription", prescription);
    nextCall(KIV);
  }
  expect(Object.keys(KIV.localStorage.get("calls") ?? {})).toHaveLength(10);
});
