import Cookies from "js-cookie";
import { beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../kiv.ts";
import { responseCache } from "../requests/response-cache.ts";
import { keepDraft, readDraft } from "./drafts.ts";
import { endSession, sharedStoreAfter } from "./hand-over.ts";
import { sessionKiv } from "./session-testing.ts";

const shared = () => JSON.parse(localStorage.getItem("KIV.permanent.demo") ?? "{}");
const ofDevice = { firstAccessApp: 1 };
const ofAnna = { notificationsRead: 3, payments_under_way: {}, dossierAuth: "open", dossierOTPVerification: 5 };

beforeEach(() => {
  window.history.replaceState(null, "", "#availabilities/summary/9");
});

/** Anna (7) is signed in, has a time open and has left something in every store. */
function annasDevice(querystring: Record<string, string> = {}) {
  const made = sessionKiv({ querystring });
  const { KIV } = made;
  Object.assign(KIV, { getCurrentPage: () => "availabilities", getCurrentRoute: () => "availabilities/summary/9" });
  made.signIn({ userid: 7 }, "s1");
  KIV.localStorage.set({ last_availability_summary: "My allergy" });
  KIV.permanentLocalStorage.set({ ...ofDevice, ...ofAnna });
  responseCache.store("https://clinic.example/activities?userid=7 /activities", { result: "OK" });
  return made;
}

const comes = (userid: number) => (KIV: Kiv) => KIV.setSession("s2", { userid });
const signsOut = (KIV: Kiv) => KIV.resetSession();

test.each([
  ["her session is renewed", [comes(7)], { ...ofAnna, userid: 7, sessionid: "s2" }, true],
  ["somebody else comes by a link", [comes(8)], { userid: 8, sessionid: "s2" }, false],
  ["she signs out, and somebody else comes", [signsOut, comes(8)], { userid: 8, sessionid: "s2" }, false],
  [
    "the clinic ends her session, and she comes back",
    [endSession, comes(7)],
    { userid: 7, notificationsRead: 3 },
    true,
  ],
  ["the clinic ends her session, and somebody else comes", [endSession, comes(8)], { userid: 8 }, false],
])("what Anna has left once %s", (_, events, expected, isHers) => {
  const { KIV } = annasDevice();
  for (const happen of events) happen(KIV);
  expect(shared()).toMatchObject({ ...ofDevice, ...expected });
  expect(KIV.localStorage.get("last_availability_summary")).toBe(isHers ? "My allergy" : undefined);
  if (isHers) return;
  expect(Object.keys(shared()).sort()).toEqual(["firstAccessApp", "sessionid", "userid"]);
  expect(JSON.stringify({ ...localStorage, ...sessionStorage })).not.toMatch(/allergy|userid=7/);
});

test("whoever is awaited comes back to the page, of which nobody else hears", () => {
  const { KIV } = annasDevice();
  endSession(KIV);
  expect(KIV.localStorage.attributes).toEqual({});
  comes(7)(KIV);
  expect(KIV.localStorage.get("anchorPageRoute")).toBe("availabilities/summary/9");
});

test("the other windows see one person after the other, and never an empty session or one without its code", () => {
  const { KIV } = annasDevice();
  const seen: object[] = [];
  const write = Storage.prototype.setItem;
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, text) {
    write.call(this, key, text);
    if (key === KIV.permanentLocalStorage.id) seen.push(JSON.parse(text));
  });
  KIV.setSession("s2", { userid: 8 }, null, () => true);
  expect(seen[0]).toMatchObject({ sessionid: "s2", userid: 8, loginCodePending: true });
  expect(seen.every((store) => "sessionid" in store && "loginCodePending" in store)).toBe(true);
});

const typed = { fname: "Vera" };
test.each([
  ["a registration for one visit", (KIV: Kiv) => KIV.setSession("s1", { userid: 9, onetime_user: 1 }), false],
  ["a relative's form", undefined, true],
])("%s is gone with its session for whoever comes next", (_, register, isAwaited) => {
  const { KIV, signIn } = sessionKiv();
  if (!register) signIn({ userid: 9 });
  keepDraft(KIV, "form", typed);
  register?.(KIV);
  endSession(KIV);
  expect(readDraft(KIV, "form")).toEqual({});
  expect(JSON.stringify({ ...sessionStorage }).includes("Vera")).toBe(isAwaited);
  comes(8)(KIV);
  expect(readDraft(KIV, "form")).toEqual({});
});

test("a page keeps what is typed for its own person while they go", () => {
  const { KIV } = annasDevice();
  KIV.vent.on("session:ending", () => void KIV.localStorage.set("last_availability_summary", "Typed last"));
  endSession(KIV);
  comes(7)(KIV);
  expect(KIV.localStorage.get("last_availability_summary")).toBe("Typed last");
});

test.each([
  ["a link for one patient ends with its service", { userid: "1002", activityid: "604", areaid: "2" }, { areaid: "2" }],
  ["one that calls nobody stays", { activityid: "604" }, { activityid: "604" }],
  ["a request to the clinic ends", { booking_requestid: "9", lang: "it" }, { lang: "it" }],
])("after a sign-out %s", (_, link, left) => {
  const { KIV } = annasDevice(link);
  signsOut(KIV);
  expect(KIV.querystring).toEqual(left);
});

test("at a kiosk nothing waits, not even of a visitor", () => {
  const { KIV } = sessionKiv({ querystring: { kiosk: "7" } });
  KIV.localStorage.set({ last_availability_summary: "My allergy", GoogleMapAPISessionToken: "maps" });
  KIV.permanentLocalStorage.set({ ...ofDevice, ...ofAnna });
  KIV.resetSession({ isAwaited: true });
  expect(KIV.localStorage.attributes).toEqual({ GoogleMapAPISessionToken: "maps", turn: 1 });
  expect(shared()).toEqual(ofDevice);
});

test.each([
  ["who has signed out", {}, undefined],
  ["whose session the clinic has ended", { isAwaited: true }, "of the link"],
  ["who never signed in", {}, "of the link", ""],
])("what a link has opened beside somebody %s", (_, departure, expected, own = "s1") => {
  const { KIV } = annasDevice();
  KIV.permanentLocalStorage.set({ sessionid: "of the link", sessionBehindLink: own || undefined });
  if (!own) KIV.state.loggedUser.clear();
  Cookies.remove("sessionid", { path: "/" });
  KIV.resetSession(departure);
  expect(shared().sessionid).toBe(expected);
  // Nobody's session has ended where there was none, and the cookie is as it was.
  expect(document.cookie).toBe(own && expected ? "sessionid=of%20the%20link" : "");
});

const [ended, forgotten, signedOut] = [
  { hasSignedOut: false, isAwaited: true },
  { hasSignedOut: false, isAwaited: false },
  { hasSignedOut: true, isAwaited: false },
];
test.each<[string, typeof ended, Parameters<typeof sharedStoreAfter>[1], string]>([
  ["its person signs out", signedOut, { sessionid: "s1" }, "goes"],
  ["its session ends", ended, { sessionid: "s1" }, "goes"],
  ["it hears late of that, and somebody has signed in", ended, { sessionid: "s2" }, "left"],
  ["it hears late of that, and somebody is signing in", ended, { isAwaited: true }, "left"],
  ["it hears late of that, and nobody may find anything", forgotten, { isAwaited: true }, "goes"],
  ["it hears late of a sign-out", signedOut, {}, "left"],
  ["its link's session ends, or had ended", ended, { sessionid: "s1", sessionBehindLink: "s0" }, "goesBack"],
  ["its link's session ends at a kiosk", forgotten, { sessionid: "s1", sessionBehindLink: "s0" }, "goes"],
  ["its person signs out of their link's session", signedOut, { sessionid: "s1", sessionBehindLink: "s0" }, "goes"],
  ["its person signs out beside their link", signedOut, { sessionid: "s2", sessionBehindLink: "s1" }, "goes"],
  ["its session ends beside their link's", ended, { sessionid: "s2", sessionBehindLink: "s1" }, "left"],
])("what all windows share when %s", (_, how, store, expected) => {
  expect(sharedStoreAfter({ sessionid: "s1", ...how }, store)).toBe(expected);
});

test("once a link's session has ended, its person is signed in as before it", () => {
  const { KIV } = annasDevice();
  KIV.permanentLocalStorage.set({ sessionBehindLink: "own" });
  endSession(KIV);
  expect(KIV.isLoggedIn()).toBe(false);
  expect(shared()).toEqual({ ...ofDevice, ...ofAnna, userid: 7, sessionid: "own" });
  expect(document.cookie).toContain("sessionid=own");
});
