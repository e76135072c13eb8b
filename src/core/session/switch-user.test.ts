/*
 * Runs sign-ins, sign-outs and expiries on a fake Kiv and checks which values are left, and for
 * whom. `createAnnasDevice` fills the window's store, the shared store and the response cache for
 * user 7. The tables then list events, plain functions of KIV such as `signOut`, which a test runs
 * in order on one KIV, so each starts from what the one before left. Results are read through KIV
 * for the current user, and straight from the browser's storages for what stays stored or reaches
 * other windows.
 */
import Cookies from "js-cookie";
import { beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../kiv.ts";
import { responseCache } from "../requests/response-cache.ts";
import { loadDraft, saveDraft } from "../storage/drafts.ts";
import { fakeKivWithSession } from "./session-testing.ts";
import { expireSession, isStoreUpdatedByOtherWindow } from "./switch-user.ts";

/**
 * Reads `localStorage` itself and not `KIV.permanentLocalStorage`, because during a link's session
 * the latter is the link's own store.
 */
const getSharedValues = () => JSON.parse(localStorage.getItem("KIV.permanent.demo") ?? "{}");
/**
 * The three groups follow different rules in `updateSharedStore`: these stay even at a kiosk,
 * `sharedUserValues` stay for other users except at a kiosk, and `annasValues` go at the latest
 * when another user takes over the shared store.
 */
const deviceValues = { firstAccessApp: 1 };
const sharedUserValues = { payments_under_way: {} };
const annasValues = { notificationsRead: 3, dossierAuth: "open", dossierOTPVerification: 5 };

beforeEach(() => {
  window.history.replaceState(null, "", "#availabilities/summary/9");
});

/** Creates a device on which Anna (user 7) is signed in, has opened a slot and has values in every store. */
function createAnnasDevice(querystring: Record<string, string> = {}) {
  const session = fakeKivWithSession({ querystring });
  const { KIV } = session;
  Object.assign(KIV, { getCurrentPage: () => "availabilities", getCurrentRoute: () => "availabilities/summary/9" });
  // The sign-in has to come before the values, because a switch from no user to Anna would drop
  // `annasValues` from the shared store.
  session.signIn({ userid: 7 }, "s1");
  KIV.localStorage.set({ last_availability_summary: "My allergy" });
  KIV.permanentLocalStorage.set({ ...deviceValues, ...sharedUserValues, ...annasValues });
  responseCache.store("https://clinic.example/activities?userid=7 /activities", { result: "OK" });
  return session;
}

const signInAs = (userid: number) => (KIV: Kiv) => KIV.setSession("s2", { userid });
const signOut = (KIV: Kiv) => KIV.resetSession();

// The last column tells whether the user at the end is Anna. After a sign-out the shared store
// still holds her userid, so it is the next sign-in that compares 8 with 7 and drops her remaining
// values.
test.each([
  [
    "keeps Anna's values after her session was renewed",
    [signInAs(7)],
    { ...annasValues, userid: 7, sessionid: "s2" },
    true,
  ],
  ["deletes Anna's values after another user has opened a link", [signInAs(8)], { userid: 8, sessionid: "s2" }, false],
  [
    "deletes Anna's values after a sign-out and another user's sign-in",
    [signOut, signInAs(8)],
    { userid: 8, sessionid: "s2" },
    false,
  ],
  [
    "keeps Anna's values after an expired session and her next sign-in",
    [expireSession, signInAs(7)],
    { userid: 7, notificationsRead: 3 },
    true,
  ],
  [
    "deletes Anna's values after an expired session and another user's sign-in",
    [expireSession, signInAs(8)],
    { userid: 8 },
    false,
  ],
])("%s", (_, events, expected, isSameUser) => {
  const { KIV } = createAnnasDevice();
  for (const runEvent of events) runEvent(KIV);
  expect(getSharedValues()).toMatchObject({ ...deviceValues, ...sharedUserValues, ...expected });
  expect(KIV.localStorage.get("last_availability_summary")).toBe(isSameUser ? "My allergy" : undefined);
  if (isSameUser) return;
  // `toMatchObject` accepts extra names, so only the full list shows that nothing of Anna's is
  // left. Fields that `updateSharedStore` sets to undefined are missing, because JSON drops them.
  expect(Object.keys(getSharedValues()).sort()).toEqual([
    "firstAccessApp",
    "payments_under_way",
    "sessionid",
    "userid",
  ]);
  expect(JSON.stringify({ ...localStorage, ...sessionStorage })).not.toMatch(/allergy|userid=7/);
});

test("the user of an expired session returns to the page, and no one else sees its route", () => {
  const { KIV } = createAnnasDevice();
  expireSession(KIV);
  expect(KIV.localStorage.attributes).toEqual({});
  signInAs(7)(KIV);
  expect(KIV.localStorage.get("anchorPageRoute")).toBe("availabilities/summary/9");
});

test("writes the new user to the shared store at once, without an empty session or a missing login code in between", () => {
  const { KIV } = createAnnasDevice();
  const writtenStores: object[] = [];
  const originalSetItem = Storage.prototype.setItem;
  // Both storages inherit `setItem` from `Storage.prototype`, so the spy sits there, and needs a
  // `function` with its own `this` to pass the call on.
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, text) {
    originalSetItem.call(this, key, text);
    if (key === KIV.permanentLocalStorage.id) writtenStores.push(JSON.parse(text));
  });
  KIV.setSession("s2", { userid: 8 }, null, () => true);
  expect(writtenStores[0]).toMatchObject({ sessionid: "s2", userid: 8, loginCodePending: true });
  // A later write could still drop a field for a moment, so each is checked. `every` would accept
  // an empty list, but then the line above has already failed.
  expect(writtenStores.every((store) => "sessionid" in store && "loginCodePending" in store)).toBe(true);
});

const typedValues = { fname: "Vera" };
// The one-time user's draft is typed before the registration and goes along with the sign-in.
// `getUserSwitchInfo` does not treat the end of such a session as an expiry, so the draft is
// deleted, while the other one stays in `sessionStorage` for user 9, hidden from everybody else.
test.each([
  ["the registration of a one-time user", (KIV: Kiv) => KIV.setSession("s1", { userid: 9, onetime_user: 1 }), false],
  ["the form for a family member", undefined, true],
])("the next user does not see %s", (_, register, isStored) => {
  const { KIV, signIn } = fakeKivWithSession();
  if (!register) signIn({ userid: 9 });
  saveDraft(KIV, "form", typedValues);
  register?.(KIV);
  expireSession(KIV);
  expect(loadDraft(KIV, "form")).toEqual({});
  expect(JSON.stringify({ ...sessionStorage }).includes("Vera")).toBe(isStored);
  signInAs(8)(KIV);
  expect(loadDraft(KIV, "form")).toEqual({});
});

/**
 * The fourth argument says that a login code is still needed, so this session has Anna's userid
 * without proof that it is her.
 */
const signInWithPasswordOnly = (KIV: Kiv) => KIV.setSession("s3", { userid: 7 }, null, () => true);
const signInByLink = (KIV: Kiv) => KIV.setSession("s3", { userid: 7, auth_mode: "from_payment" });
const loadMessage = (KIV: Kiv) => loadDraft(KIV, "message").text;
// Only in the last row does Anna herself sign out with a verified account, which makes her the
// `signedOutOwner` whose free texts are deleted. The sign-out in the first row is that of user 8.
test.each<[string, ((KIV: Kiv) => void)[], boolean]>([
  ["during other users' sessions", [expireSession, signInAs(8), signOut, signInAs(9), expireSession], true],
  ["if somebody signs out who only has her password", [expireSession, signInWithPasswordOnly, signOut], true],
  ["if somebody signs out who only has her link", [expireSession, signInByLink, signOut], true],
  ["until she signs out", [signOut], false],
])("only Anna can see her unsent message, which is kept %s", (_, events, isKept) => {
  const { KIV, signIn } = fakeKivWithSession({ settings: { externalUserOTPValidation: { enabled: 1 } } });
  signIn();
  saveDraft(KIV, "message", { text: "It hurts" }, "7", { kind: "message", route: "talk_doctor/issue/5" });
  const messages = events.map((runEvent) => {
    runEvent(KIV);
    return loadMessage(KIV);
  });
  expect(messages).toEqual(events.map(() => undefined));
  // Searches the raw text, because `loadMessage` returns undefined for a hidden message as well as
  // for a deleted one.
  expect(JSON.stringify({ ...sessionStorage }).includes("hurts")).toBe(isKept);
  signInAs(7)(KIV);
  expect(loadMessage(KIV)).toBe(isKept ? "It hurts" : undefined);
});

test("a page can still save values for its user while the session ends", () => {
  const { KIV } = createAnnasDevice();
  // `closePage` fires this event before `switchOwner` runs, so the value is still stored as Anna's
  // and waits with the rest.
  KIV.vent.on("session:ending", () => void KIV.localStorage.set("last_availability_summary", "Typed last"));
  expireSession(KIV);
  signInAs(7)(KIV);
  expect(KIV.localStorage.get("last_availability_summary")).toBe("Typed last");
});

test.each([
  [
    "the parameters of a link for one patient are removed",
    { userid: "1002", activityid: "604", areaid: "2" },
    { areaid: "2" },
  ],
  ["a link without a patient is kept", { activityid: "604" }, { activityid: "604" }],
  ["a website request is removed", { booking_requestid: "9", areaid: "2", lang: "it" }, { lang: "it" }],
])("after a sign-out %s", (_, link, remainingParameters) => {
  const { KIV } = createAnnasDevice(link);
  signOut(KIV);
  expect(KIV.querystring).toEqual(remainingParameters);
});

test.each([
  ["the same user", 7, ["booking_requestid"]],
  ["no other user", 8, []],
])("keeps a website request after an expired session for %s", (_, userid, remainingParameters) => {
  const { KIV } = createAnnasDevice({ booking_requestid: "9" });
  expireSession(KIV);
  // The expired owner is 7, so a sign-in as 8 makes `replacesExpiredUser` true and removes the
  // request, while a sign-in as 7 leaves it.
  signInAs(userid)(KIV);
  expect(Object.keys(KIV.querystring)).toEqual(remainingParameters);
});

test("at a kiosk no values are kept, not even a visitor's", () => {
  const { KIV } = fakeKivWithSession({ querystring: { kiosk: "7" } });
  KIV.localStorage.set({ last_availability_summary: "My allergy", GoogleMapAPISessionToken: "maps" });
  KIV.permanentLocalStorage.set({ ...deviceValues, ...sharedUserValues, ...annasValues });
  // `getUserSwitchInfo` drops `isExpired` at a kiosk, so nothing waits for a return, although the
  // same call elsewhere would keep the values.
  KIV.resetSession({ isExpired: true });
  expect(KIV.localStorage.attributes).toEqual({ GoogleMapAPISessionToken: "maps", kioskSessionNumber: 1 });
  expect(getSharedValues()).toEqual(deviceValues);
});

// The parameters are the ended session, whether it expired, and the shared store. For `s1`, true
// and a store marked as expired, no session id is stored, so true is compared with true and the
// result is true. A sign-out compares true with false, so its own write still follows.
test.each<[string, Parameters<typeof isStoreUpdatedByOtherWindow>, boolean]>([
  ["the shared store contains the session that ends", ["s1", true, { sessionid: "s1" }], false],
  ["the shared store contains another session", ["s1", true, { sessionid: "s2" }], true],
  [
    "the session expires, and the shared store already contains an expired session",
    ["s1", true, { isSessionExpired: true }],
    true,
  ],
  [
    "the user signs out, and the shared store contains an expired session",
    ["s1", false, { isSessionExpired: true }],
    false,
  ],
  ["the user signs out, and the shared store contains no session", ["s1", false, {}], true],
  [
    "no user was signed in in this window, but the shared store contains a session",
    [undefined, true, { sessionid: "s2" }],
    true,
  ],
])("isStoreUpdatedByOtherWindow returns $2 if %s", (_, parameters, expected) => {
  expect(isStoreUpdatedByOtherWindow(...parameters)).toBe(expected);
});

const link = { userid: 8, auth_mode: "from_kez111" };
test.each<[string, (KIV: Kiv) => void, object]>([
  ["continues", () => {}, { userid: 8, sessionid: "of the link" }],
  ["is ended by the clinic", expireSession, { userid: 8, isSessionExpired: true }],
  ["is signed out", signOut, { userid: 8 }],
])("a link's session that %s only affects its own window", (_, runEvent, expected) => {
  const { KIV } = createAnnasDevice();
  Cookies.set("sessionid", "s1", { path: "/" });
  const previousValues = getSharedValues();
  // Without a replacement the spy lets the calls through. It also catches a write of unchanged
  // text, which comparing the values would miss.
  const setItem = vi.spyOn(Storage.prototype, "setItem");
  KIV.setSession("of the link", link);
  runEvent(KIV);
  KIV.resetSessionCookies();
  expect(KIV.permanentLocalStorage.attributes).toEqual(expected);
  expect([getSharedValues(), document.cookie]).toEqual([previousValues, "sessionid=s1"]);
  expect(setItem.mock.calls.map(([key]) => key)).not.toContain("KIV.permanent.demo");

  // A normal sign-in in the link's window applies to all windows.
  signInAs(9)(KIV);
  // Anna's values go only now, because user 9 replaces her in the shared store itself.
  expect(getSharedValues()).toEqual({ ...deviceValues, ...sharedUserValues, userid: 9, sessionid: "s2" });
  expect(Object.keys(sessionStorage).join()).not.toContain("link");
});

test("the browser's user gets the booking form back after a link has signed in another user in the window", () => {
  const { KIV } = createAnnasDevice();
  const getBookingNote = () => KIV.localStorage.get("last_availability_summary");
  KIV.setSession("of the link", link);
  expect(getBookingNote()).toBeUndefined();
  // This ends user 8's session only. Anna's values have waited since the link was opened, and must
  // be neither deleted nor shown.
  signOut(KIV);
  expect(getBookingNote()).toBeUndefined();
  signInAs(7)(KIV);
  expect(getBookingNote()).toBe("My allergy");
});

test("an expired session does not delete the cookie of a user who has signed in in another window", () => {
  const { KIV } = createAnnasDevice();
  const brunosValues = { ...getSharedValues(), sessionid: "s2", userid: 8 };
  localStorage.setItem("KIV.permanent.demo", JSON.stringify(brunosValues));
  // Imitates a platform that deletes the cookie along with `s1`. The stored `s2` differs from the
  // ended `s1`, so `updateSessionStores` leaves the store as it is and sets the cookie to `s2`
  // again.
  Cookies.remove("sessionid", { path: "/" });
  expireSession(KIV);
  KIV.resetSessionCookies();
  expect([getSharedValues(), document.cookie]).toEqual([brunosValues, "sessionid=s2"]);
  Cookies.remove("sessionid", { path: "/" });
});

test("at a kiosk a link's session ends with the kiosk session", () => {
  const { KIV } = fakeKivWithSession({ querystring: { kiosk: "7" } });
  KIV.setSession("of the link", link);
  // At a kiosk the end of the session already switches back from the link's store, which in an
  // ordinary window stays until the next sign-in.
  KIV.resetSession();
  expect([KIV.linkSession, getSharedValues()]).toEqual([undefined, {}]);
});
