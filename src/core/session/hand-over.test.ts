/*
 * Checks what stays on a device, and who finds it, when a session is renewed, ended, signed out or
 * replaced. Most cases sign somebody in, run small event functions in order on the same KIV, and
 * then compare the shared store, the window's own store, the cookie or the address parameters. The
 * order of the events matters, because each one starts from what the one before has left in
 * storage.
 */
import Cookies from "js-cookie";
import { beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../kiv.ts";
import { keepDraft, readDraft } from "../memory/drafts.ts";
import { responseCache } from "../requests/response-cache.ts";
import { endSession, isToldByOther } from "./hand-over.ts";
import { sessionKiv } from "./session-testing.ts";

/**
 * Parses the raw text instead of asking a KIV, so it shows what another window would read.
 */
const shared = () => JSON.parse(localStorage.getItem("KIV.permanent.demo") ?? "{}");
const ofDevice = { firstAccessApp: 1 };
const ofSeveral = { payments_under_way: {} };
/**
 * Belongs to one person: all of it stays when her session is renewed, and none of it may reach
 * somebody else.
 */
const ofAnna = { notificationsRead: 3, dossierAuth: "open", dossierOTPVerification: 5 };

beforeEach(() => {
  window.history.replaceState(null, "", "#availabilities/summary/9");
});

/** Anna (7) is signed in, has a time open and has left something in every store. */
function annasDevice(querystring: Record<string, string> = {}) {
  const made = sessionKiv({ querystring });
  const { KIV } = made;
  // Gives `endSession` a place to come back to: it takes "availabilities" from the start of the
  // route as the page.
  Object.assign(KIV, { getCurrentPage: () => "availabilities", getCurrentRoute: () => "availabilities/summary/9" });
  made.signIn({ userid: 7 }, "s1");
  KIV.localStorage.set({ last_availability_summary: "My allergy" });
  KIV.permanentLocalStorage.set({ ...ofDevice, ...ofSeveral, ...ofAnna });
  // The key contains `userid=7`, which the search through both storages looks for once somebody
  // else has come.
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
  expect(shared()).toMatchObject({ ...ofDevice, ...ofSeveral, ...expected });
  expect(KIV.localStorage.get("last_availability_summary")).toBe(isHers ? "My allergy" : undefined);
  if (isHers) return;
  // `toMatchObject` above tolerates additional keys, so for a stranger the whole list is compared.
  // Fields that were set to undefined are missing from it, because JSON leaves them out.
  expect(Object.keys(shared()).sort()).toEqual(["firstAccessApp", "payments_under_way", "sessionid", "userid"]);
  expect(JSON.stringify({ ...localStorage, ...sessionStorage })).not.toMatch(/allergy|userid=7/);
});

test("whoever is awaited comes back to the page, of which nobody else hears", () => {
  const { KIV } = annasDevice();
  endSession(KIV);
  // The way back is stored by now, but under Anna's name: the window itself shows nothing until
  // user 7 comes.
  expect(KIV.localStorage.attributes).toEqual({});
  comes(7)(KIV);
  expect(KIV.localStorage.get("anchorPageRoute")).toBe("availabilities/summary/9");
});

test("the other windows see one person after the other, and never an empty session or one without its code", () => {
  const { KIV } = annasDevice();
  const seen: object[] = [];
  // Taken before the spy replaces it, so that the replacement can still store the text and then
  // record it.
  const write = Storage.prototype.setItem;
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, text) {
    write.call(this, key, text);
    if (key === KIV.permanentLocalStorage.id) seen.push(JSON.parse(text));
  });
  KIV.setSession("s2", { userid: 8 }, null, () => true);
  // The first write must already name the new person, the session and the owed code together.
  // Writing them one after the other would let another window see a state in between.
  expect(seen[0]).toMatchObject({ sessionid: "s2", userid: 8, loginCodePending: true });
  expect(seen.every((store) => "sessionid" in store && "loginCodePending" in store)).toBe(true);
});

const typed = { fname: "Vera" };
// In the first row a visitor types and then registers for one visit, so the form passes to a
// one-time user, who is never awaited, and it is deleted. In the second row user 9 has an account:
// the form stays in storage, but hidden.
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

/**
 * Both of these arrive with Anna's user id but without full proof that they are Anna: one still
 * owes the code, the other came by a link. Neither may read her message, and their sign-out may
 * not delete it.
 */
const withPasswordOnly = (KIV: Kiv) => KIV.setSession("s3", { userid: 7 }, null, () => true);
const byLink = (KIV: Kiv) => KIV.setSession("s3", { userid: 7, auth_mode: "from_payment" });
const read = (KIV: Kiv) => readDraft(KIV, "message").text;
test.each<[string, ((KIV: Kiv) => void)[], boolean]>([
  ["through other people's sessions", [endSession, comes(8), signsOut, comes(9), endSession], true],
  ["while somebody signs out who has her password only", [endSession, withPasswordOnly, signsOut], true],
  ["while somebody signs out who has her link only", [endSession, byLink, signsOut], true],
  ["until she signs out", [signsOut], false],
])("a message waits for Anna, and for nobody else, %s", (_, events, waits) => {
  const { KIV, signIn } = sessionKiv({ settings: { externalUserOTPValidation: { enabled: 1 } } });
  signIn();
  keepDraft(KIV, "message", { text: "It hurts" }, "7", { kind: "message", route: "talk_doctor/issue/5" });
  // Reads after every event and not just at the end, so that a message shown for a moment to the
  // wrong person fails the test.
  const found = events.map((happen) => {
    happen(KIV);
    return read(KIV);
  });
  expect(found).toEqual(events.map(() => undefined));
  expect(JSON.stringify({ ...sessionStorage }).includes("hurts")).toBe(waits);
  comes(7)(KIV);
  expect(read(KIV)).toBe(waits ? "It hurts" : undefined);
});

test("a page keeps what is typed for its own person while they go", () => {
  const { KIV } = annasDevice();
  // The event comes before the window's store passes on, so what a page writes now still goes to
  // the person who leaves. In the opposite order it would be lost to her.
  KIV.vent.on("session:ending", () => void KIV.localStorage.set("last_availability_summary", "Typed last"));
  endSession(KIV);
  comes(7)(KIV);
  expect(KIV.localStorage.get("last_availability_summary")).toBe("Typed last");
});

// A `userid` or a `booking_requestid` makes the link personal. In the first row `activityid` goes
// with the patient while `areaid` stays, but in the last row `areaid` goes with the request.
test.each([
  ["a link for one patient ends with its service", { userid: "1002", activityid: "604", areaid: "2" }, { areaid: "2" }],
  ["one that calls nobody stays", { activityid: "604" }, { activityid: "604" }],
  ["a request to the clinic ends", { booking_requestid: "9", areaid: "2", lang: "it" }, { lang: "it" }],
])("after a sign-out %s", (_, link, left) => {
  const { KIV } = annasDevice(link);
  signsOut(KIV);
  expect(KIV.querystring).toEqual(left);
});

// Ending the session leaves the address alone because its person is awaited. Only the next arrival
// decides: user 7 keeps the request, and user 8 replaces the awaited person and loses it.
test.each([
  ["its person", 7, ["booking_requestid"]],
  ["nobody else", 8, []],
])("a request waits through an ended session for %s", (_, userid, left) => {
  const { KIV } = annasDevice({ booking_requestid: "9" });
  endSession(KIV);
  comes(userid)(KIV);
  expect(Object.keys(KIV.querystring)).toEqual(left);
});

test("at a kiosk nothing waits, not even of a visitor", () => {
  const { KIV } = sessionKiv({ querystring: { kiosk: "7" } });
  KIV.localStorage.set({ last_availability_summary: "My allergy", GoogleMapAPISessionToken: "maps" });
  KIV.permanentLocalStorage.set({ ...ofDevice, ...ofSeveral, ...ofAnna });
  // Asks for the visitor to be awaited, which a kiosk overrules. Even the values that otherwise
  // survive a change of person go, and only those of the device stay.
  KIV.resetSession({ isAwaited: true });
  expect(KIV.localStorage.attributes).toEqual({ GoogleMapAPISessionToken: "maps", turn: 1 });
  expect(shared()).toEqual(ofDevice);
});

// The arguments are the session that ended in this window, whether its person is awaited, and the
// shared store as it is now. In the fourth row the store says awaited but this window does not, so
// nobody has told it yet and this window must still write.
test.each<[string, Parameters<typeof isToldByOther>, boolean]>([
  ["its session ends", ["s1", true, { sessionid: "s1" }], false],
  ["it hears late of that, and somebody has signed in", ["s1", true, { sessionid: "s2" }], true],
  ["it hears late of that, and somebody is signing in", ["s1", true, { isAwaited: true }], true],
  ["it hears late of that, and nobody may find anything", ["s1", false, { isAwaited: true }], false],
  ["it hears late of a sign-out", ["s1", false, {}], true],
  ["nobody was signed in there", [undefined, true, { sessionid: "s2" }], true],
])("whether another window has told what becomes of a session when %s", (_, situation, expected) => {
  expect(isToldByOther(...situation)).toBe(expected);
});

const link = { userid: 8, auth_mode: "from_kez111" };
test.each<[string, (KIV: Kiv) => void, object]>([
  ["goes on", () => {}, { userid: 8, sessionid: "of the link" }],
  ["is ended by the clinic", endSession, { userid: 8, isAwaited: true }],
  ["is signed out", signsOut, { userid: 8 }],
])("a link's session that %s is its window's, and the other windows hear nothing of it", (_, happen, expected) => {
  const { KIV } = annasDevice();
  Cookies.set("sessionid", "s1", { path: "/" });
  const before = shared();
  // Watches the writes themselves, because comparing the store before and after would miss a
  // change that was undone in between.
  const write = vi.spyOn(Storage.prototype, "setItem");
  KIV.setSession("of the link", link);
  happen(KIV);
  KIV.resetSessionCookies();
  // While the link has the window this is the link's own store, so it can differ from what
  // `shared` reads.
  expect(KIV.permanentLocalStorage.attributes).toEqual(expected);
  expect([shared(), document.cookie]).toEqual([before, "sessionid=s1"]);
  expect(write.mock.calls.map(([key]) => key)).not.toContain("KIV.permanent.demo");

  // Whoever signs in there is signed in everywhere.
  comes(9)(KIV);
  expect(shared()).toEqual({ ...ofDevice, ...ofSeveral, userid: 9, sessionid: "s2" });
  expect(Object.keys(sessionStorage).join()).not.toContain("link");
});

// A link takes over only this window, so Anna's form is set aside as if she were awaited. The link
// user's sign-out neither shows nor deletes it.
test("a booking form waits for the browser's user while somebody else's link has the window", () => {
  const { KIV } = annasDevice();
  const found = () => KIV.localStorage.get("last_availability_summary");
  KIV.setSession("of the link", link);
  expect(found()).toBeUndefined();
  signsOut(KIV);
  expect(found()).toBeUndefined();
  comes(7)(KIV);
  expect(found()).toBe("My allergy");
});

test("whoever has signed in beside a window whose session was ending keeps their cookie", () => {
  const { KIV } = annasDevice();
  // Puts Bruno's sign-in straight into storage, as another window would, while this KIV still
  // holds "s1". The shared store then names "s2", so this window must not write to it, and has to
  // set the cookie for "s2" again.
  const bruno = { ...shared(), sessionid: "s2", userid: 8 };
  localStorage.setItem("KIV.permanent.demo", JSON.stringify(bruno));
  Cookies.remove("sessionid", { path: "/" });
  endSession(KIV);
  KIV.resetSessionCookies();
  expect([shared(), document.cookie]).toEqual([bruno, "sessionid=s2"]);
  // The cookie belongs to the document and would otherwise still be there for the next test.
  Cookies.remove("sessionid", { path: "/" });
});

test("at a kiosk a link's session ends with its person", () => {
  const { KIV } = sessionKiv({ querystring: { kiosk: "7" } });
  KIV.setSession("of the link", link);
  // At a kiosk the sign-out also gives up the link's store, since there is no browser user to
  // return to and the next visitor must start with the shared one.
  KIV.resetSession();
  expect([KIV.linkSession, shared()]).toEqual([undefined, {}]);
});
