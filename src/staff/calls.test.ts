import { expect, test, vi } from "vitest";
import type { Kiv } from "../core/kiv.ts";
import type { WindowValues } from "../core/memory/remembered.ts";
import type { DialogOptions } from "../core/page/commands.ts";
import { fakeKiv, windowStore } from "../core/testing.ts";
import { notePrescribed } from "../records/prescribed.ts";
import { keepFoundPrescription } from "../records/prescription-search.ts";
import { typedPrescription } from "../records/typed-prescription.ts";
import type { View } from "../screen/index.ts";
import { prepareForStaff } from "./calls.ts";
import { endRequest, linkedRequest, noteRequestedFor } from "./linked-request.ts";
import { chooseRequest, putRequest, requestOfBooking } from "./open-requests.ts";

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
    getLoggedUserId: () => "201",
    getLoggedUserDataField: () => undefined,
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
async function beginVisit(KIV: Kiv, patient?: string, isNextCaller = true): Promise<unknown> {
  const { patient: booked = patient, changeCall } = (await KIV.beginVisit?.({ patient, isNextCaller })) ?? {};
  window.history.pushState(null, "");
  changeCall?.();
  window.dispatchEvent(new Event("popstate"));
  return booked;
}

test("a call that the next one interrupts is there again for whoever goes back to it, and nowhere else", async () => {
  const KIV = staffKiv();
  const { localStorage } = KIV;
  const first = window.history.state.call;
  localStorage.set({ searchByPrescription: prescription, drafts: {} });
  await beginVisit(KIV);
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

test.each([
  ["there again for their patient, whichever way staff go back", 0, ["RX", "", ""]],
  ["over once all of it is booked", 1, ["", "", ""]],
])("a prescription's codes are %s", async (_, booked, expected) => {
  const KIV = staffKiv();
  typedPrescription(KIV, "5").settle("RX");
  keepFoundPrescription(KIV, { ...prescription, activities: [{ activityid: "1" }] });
  notePrescribed(KIV, ["1"], { userid: "5", idnumber: "A" }, booked as 0 | 1);
  for (const patient of ["6", "5"]) await beginVisit(KIV, patient);
  const read = (patient: string) => typedPrescription(KIV, patient).read().code;
  expect(["5", "6", ""].map(read)).toEqual(expected);
  // Theirs is another one now.
  for (const name of ["code", "idnumber"]) typedPrescription(KIV, "5").keep({ [name]: "" });
  expect(read("5")).toBe("");
});

const link = { booking_requestid: "9", activityid: "1", insuranceid: "2", areaid: "3" };
const clean = { reservation_tags: "spring" };

/** Opened with the request. `say` answers the question from then on; whoever is to say nothing closes it. */
function requestKiv(caller = {}) {
  const KIV = staffKiv({ ...link, ...caller, ...clean });
  let said: "yes" | "no" | undefined;
  const asked = vi.fn((content: View | DialogOptions) => {
    const answer = said === "yes" ? "click #request-visit" : "click #other-visit";
    if (said) (content as DialogOptions).events?.[answer]?.(new Event("click"), document.body);
  });
  KIV.commands.setHandlers({ "KIV:dialog:show": asked, "KIV:dialog:destroy": () => {} });
  const say = (answer: typeof said) => {
    said = answer;
    asked.mockClear();
  };
  return { KIV, asked, say };
}
const goBackTo = (state: unknown, address: string) => {
  window.history.replaceState(state, "", address);
  window.dispatchEvent(new Event("popstate"));
};

test("a request that was booked for the wrong patient by mistake is free again for whoever has sent it", async () => {
  const { KIV, asked, say } = requestKiv();
  const opened = [window.history.state, window.location.href] as const;
  say("yes");
  expect([await beginVisit(KIV, "5"), KIV.querystring]).toEqual(["5", { ...link, ...clean }]);
  // Nobody is named in the menu.
  expect(await beginVisit(KIV)).toBe("5");
  expect(asked).toHaveBeenCalledTimes(2);

  say("no");
  await beginVisit(KIV, "6");
  expect(asked).not.toHaveBeenCalled();
  await beginVisit(KIV, "5");
  expect([KIV.querystring, window.location.search]).toEqual([clean, "?reservation_tags=spring"]);
  expect(asked).toHaveBeenCalledOnce();

  goBackTo(...opened);
  Object.assign(KIV.querystring, link);
  say("yes");
  await beginVisit(KIV, "6");
  expect(asked).toHaveBeenCalledOnce();
  // Booked late, when the next one has called.
  await beginVisit(KIV, "5");
  endRequest(KIV, "6", { booking_requestid: "9" });
  say("yes");
  await beginVisit(KIV, "6");
  expect([KIV.querystring, asked.mock.calls]).toEqual([clean, []]);
});

test("of two requests staff are asked about that of the address, unless it is another patient's", async () => {
  const { KIV, say } = requestKiv();
  const second = { lead_id: "10", activityid: "7" };
  say("yes");
  await beginVisit(KIV, "5");
  putRequest(KIV, second);
  await beginVisit(KIV, "6");
  expect(KIV.querystring).toEqual({ ...second, ...clean });
  await beginVisit(KIV, "5");
  expect(KIV.querystring).toEqual({ ...link, ...clean });
});

test("a request keeps its patient whatever its number, which one of another kind may have too", () => {
  const KIV = staffKiv();
  const patientOf = (querystring: Record<string, string>) => linkedRequest(KIV, { querystring })?.userid;
  for (const lead_id of [...Array.from({ length: 10 }, (_, at) => String(100 + at)), "9"]) {
    KIV.querystring = { lead_id };
    noteRequestedFor(KIV, `the patient of ${lead_id}`);
  }
  expect([patientOf({ lead_id: "9" }), patientOf({ booking_requestid: "9" })]).toEqual(["the patient of 9", undefined]);
});

test("whoever closes the question begins nothing, and the one who has called is not asked", async () => {
  const { KIV, asked } = requestKiv({ lead_contact_id: "6" });
  const begun = vi.fn();
  KIV.beginVisit?.({ patient: "5", isNextCaller: true }).then(begun);
  await new Promise((resolve) => setTimeout(resolve));
  expect(begun).not.toHaveBeenCalled();
  expect(await beginVisit(KIV, "6")).toBe("6");
  expect(asked).toHaveBeenCalledOnce();
  expect(KIV.querystring).toMatchObject(link);
  // It was for something else.
  chooseRequest(KIV, "6", undefined);
  await beginVisit(KIV, "6");
  expect([KIV.querystring, asked.mock.calls.length]).toEqual([clean, 1]);
});

test("on the summary staff choose the request that they answer, also for another time of the same visit", async () => {
  const { KIV, say } = requestKiv();
  const offered = (patient: string) => {
    const { request, isAnswered } = requestOfBooking(KIV, patient, false) ?? {};
    return [request?.asks.booking_requestid, isAnswered];
  };
  const choose = (patient: string, isAnswered = true) =>
    chooseRequest(KIV, patient, isAnswered ? requestOfBooking(KIV, patient, false)?.request : undefined);
  say("yes");
  await beginVisit(KIV, "5");
  putRequest(KIV, { booking_requestid: "10" });
  noteRequestedFor(KIV, "6");
  expect([offered("6"), offered("5"), offered("7")]).toEqual([
    ["10", true],
    ["9", false],
    ["10", false],
  ]);
  const times = [window.history.state, `${window.location.search}#availabilities`] as const;
  // One after the other is offered to whoever has said no.
  choose("6", false);
  expect([offered("6"), KIV.querystring]).toEqual([["10", false], clean]);
  choose("6");
  expect([offered("6"), KIV.querystring]).toEqual([["10", true], { booking_requestid: "10", ...clean }]);
  choose("6", false);
  goBackTo(...times);
  expect(window.location.search).toBe("?reservation_tags=spring");
  choose("5");
  goBackTo(...times);
  expect(window.location.search).toBe("?reservation_tags=spring&booking_requestid=9");
  // Several that are booked together do not tell the clinic.
  expect(requestOfBooking(KIV, "5", true)).toBeUndefined();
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

test("the clinic's own system opens the app for one patient, and only the latest ten calls are kept", async () => {
  const KIV = staffKiv({ userid: "5" });
  await beginVisit(KIV);
  expect(KIV.localStorage.get("call")).toBe("patient 5");
  KIV.querystring = {};
  for (let calls = 1; calls <= 12; calls++) {
    vi.spyOn(Date, "now").mockReturnValue(Date.parse("2026-02-04") + calls);
    KIV.localStorage.set("searchByPrescription", prescription);
    await beginVisit(KIV);
  }
  expect(Object.keys(KIV.localStorage.get("calls") ?? {})).toHaveLength(10);
});
