import { expect, test, vi } from "vitest";
import type { Kiv } from "../core/kiv.ts";
import type { WindowValues } from "../core/memory/remembered.ts";
import type { DialogOptions } from "../core/page/commands.ts";
import { fakeKiv, windowStore } from "../core/testing.ts";
import type { View } from "../screen/index.ts";
import { prepareForStaff } from "./calls.ts";
import { endRequest, keepRequestFor, linkedRequest } from "./linked-request.ts";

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

/** As a page change does, in a new step of the browser's history. Answers with whom the visit is for. */
function beginVisit(KIV: Kiv, patient?: string, isNextCaller = true): unknown {
  let booked: unknown;
  KIV.beginVisit?.({
    patient,
    isNextCaller,
    open(onOpening, userid = patient) {
      window.history.pushState(null, "");
      onOpening?.();
      window.dispatchEvent(new Event("popstate"));
      booked = userid;
    },
  });
  return booked;
}

test("a call that the next one interrupts is there again for whoever goes back to it, and nowhere else", () => {
  const KIV = staffKiv();
  const { localStorage } = KIV;
  const first = window.history.state.call;
  localStorage.set({ searchByPrescription: prescription, drafts: {} });
  beginVisit(KIV);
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

const link = { booking_requestid: "9", activityid: "1", insuranceid: "2", areaid: "3" };

/** Opened with the request; `answer` is what staff say when they are asked about it, if they say anything. */
function requestKiv(answer?: "yes" | "no", caller = {}) {
  const KIV = staffKiv({ ...link, ...caller, reservation_tags: "spring" });
  const asked = vi.fn((content: View | DialogOptions) => {
    const { events = {} } = content as DialogOptions;
    if (answer)
      events[answer === "yes" ? "click #request-visit" : "click #other-visit"]?.(new Event("click"), document.body);
  });
  KIV.commands.setHandlers({ "KIV:dialog:show": asked, "KIV:dialog:destroy": () => {} });
  return { KIV, asked };
}

test("a request from the website waits for whoever has sent it, and goes into no other caller's booking", () => {
  const { KIV, asked } = requestKiv("no");
  const before = window.location.search;
  beginVisit(KIV, "5");
  expect([KIV.querystring, window.location.search]).toEqual([
    { reservation_tags: "spring" },
    "?reservation_tags=spring",
  ]);
  beginVisit(KIV, "5");
  expect(asked).toHaveBeenCalledOnce();
  expect(before).toContain("booking_requestid=9");
});

test("once it has its patient, that one goes on with the request, from whatever call, until it is booked", () => {
  const { KIV, asked } = requestKiv("yes");
  beginVisit(KIV, "5");
  const { call } = window.history.state;
  expect(KIV.querystring).toMatchObject(link);
  // Nobody is named in the menu.
  expect(beginVisit(KIV)).toBe("5");
  beginVisit(KIV, "6");
  expect(KIV.querystring).toEqual({ reservation_tags: "spring" });
  beginVisit(KIV, "5");
  expect([KIV.querystring, window.history.state.call]).toEqual([{ ...link, reservation_tags: "spring" }, call]);
  expect(asked).toHaveBeenCalledTimes(2);

  // Booked late, when the next one has called.
  beginVisit(KIV, "6");
  endRequest(KIV, "5", { booking_requestid: "9" });
  beginVisit(KIV, "5");
  expect(KIV.querystring).toEqual({ reservation_tags: "spring" });
});

test("a request keeps its patient whatever its number, which one of another kind may have too", () => {
  const KIV = staffKiv();
  const patientOf = (querystring: Record<string, string>) => linkedRequest(KIV, { querystring })?.userid;
  for (const lead_id of [...Array.from({ length: 10 }, (_, at) => String(100 + at)), "9"]) {
    KIV.querystring = { lead_id };
    keepRequestFor(KIV, `the patient of ${lead_id}`);
  }
  expect([patientOf({ lead_id: "9" }), patientOf({ booking_requestid: "9" })]).toEqual(["the patient of 9", undefined]);
});

test.each([
  ["whoever closes the question begins nothing", {}, undefined, 1],
  ["the one who has called is not asked about", { lead_contact_id: "5" }, "5", 0],
])("%s", (_, caller, booked, questions) => {
  const { KIV, asked } = requestKiv(undefined, caller);
  expect(beginVisit(KIV, "5")).toBe(booked);
  expect(asked).toHaveBeenCalledTimes(questions);
  expect(KIV.querystring).toMatchObject(link);
});

test.each<[string, Record<string, string>, string, boolean]>([
  ["another request from the website begins a call", { booking_requestid: "10" }, "request booking_requestid 9", false],
  [
    "the app that starts anew with the same one, as for another language, does not",
    link,
    "request booking_requestid 9",
    true,
  ],
  ["another patient of the clinic's system begins a call", { userid: "6" }, "patient 5", false],
  ["the app that is opened for nobody begins one after a patient's", {}, "patient 5", false],
  ["it goes on with any other", {}, "7", true],
])("%s", (_, querystring, call, isSame) => {
  const KIV = staffKiv(querystring, { call, searchByPrescription: prescription });
  expect([KIV.localStorage.get("call") === call, KIV.localStorage.has("searchByPrescription")]).toEqual([
    isSame,
    isSame,
  ]);
});

test("the clinic's own system opens the app for one patient, and only the latest ten calls are kept", () => {
  const KIV = staffKiv({ userid: "5" });
  beginVisit(KIV);
  expect(KIV.localStorage.get("call")).toBe("patient 5");
  KIV.querystring = {};
  for (let calls = 1; calls <= 12; calls++) {
    vi.spyOn(Date, "now").mockReturnValue(Date.parse("2026-02-04") + calls);
    KIV.localStorage.set("searchByPrescription", prescription);
    beginVisit(KIV);
  }
  expect(Object.keys(KIV.localStorage.get("calls") ?? {})).toHaveLength(10);
});
