/*
 * Tests the device module and its neighbours: notification targets, push token, return from a
 * payment, connection state, check-in, rating prompt and cache refresh. Each test builds a fake
 * KIV with just the members its path needs and observes the effects through mocks. Time is faked
 * throughout, so a delayed step runs only when a test advances the timers. Browser storage and the
 * page globals are shared by the tests and therefore reset around each one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCacheRefresh } from "../start/cache-refresh.ts";
import { getPageGlobals } from "../start/globals.ts";
import { StorageModel } from "../storage/key-value-store.ts";
import { createTestWindowStore, fakeKiv } from "../testing.ts";
import { createCheckinMembers } from "./checkin.ts";
import { createDeviceModule } from "./device.ts";
import { findNearbyReservation } from "./nearby-checkin.ts";
import { getNotificationTarget } from "./phone-app.ts";
import { countViewAndAskForRating } from "./rating-prompt.ts";

// The stores write to the browser's real storage, so a view count or a "never" from one test would
// otherwise change the next.
beforeEach(() => {
  vi.useFakeTimers({ now: new Date("2026-03-02T09:00:00Z") });
  sessionStorage.clear();
  localStorage.clear();
});
afterEach(() => {
  vi.useRealTimers();
  window.KIV_globals = undefined;
});

/**
 * The permanent store has a fixed id, so a second set of stores finds what the first has saved.
 * The rating test relies on this to imitate a restart.
 */
const createStores = () => ({
  localStorage: createTestWindowStore(),
  permanentLocalStorage: new StorageModel({ id: "KIV.permanent.demo", type: "localStorage" }),
});

// The data may be flat or nested under `custom.kiv`. In the second case the page is empty, so the
// default page opens and the route "x" is dropped, because it belongs to no page.
test.each([
  [{ custom_kiv_reason: 1, custom_kiv_forcePage: "delay", custom_kiv_forceRoute: "x" }, "delay", "x"],
  [{ custom_kiv_reason: 1, custom_kiv_forcePage: "", custom_kiv_forceRoute: "x" }, "notifications", ""],
  [{ custom: { kiv: { forcePage: "reservations" } } }, "reservations", ""],
  [undefined, "notifications", ""],
])("a notification with the data %o opens the page %s", (additionalData, page, route) => {
  expect(getNotificationTarget({ additionalData })).toEqual({ page, route });
});

test("only the first push token is stored and sent", () => {
  const updateDeviceDatas = vi.fn();
  const KIV = fakeKiv({
    bridge: { device: { uuid: "u1" } },
    isLoggedIn: () => true,
    getLoggedUser: () => ({ updateDeviceDatas }),
  });
  const device = createDeviceModule(KIV);
  device._setDeviceAttribute("token", "first");
  // A property that already has a value is left alone, and null tells the caller that nothing was
  // stored or sent.
  expect(device._setDeviceAttribute("token", "second")).toBeNull();
  // The model is missing from the fake device, so it is reported as null rather than left out.
  expect(device.getDeviceDatas(["uuid", "token", "model"])).toEqual({
    device_uuid: "u1",
    device_token: "first",
    device_model: null,
  });
  expect(updateDeviceDatas).toHaveBeenCalledTimes(1);
});

test("after a payment outside the app, the appointments are opened or refreshed once", () => {
  const [changePage, refreshKIV] = [vi.fn(), vi.fn()];
  const KIV = fakeKiv({ ...createStores(), getCurrentPage: () => "payment", changePage, refreshKIV });
  const device = createDeviceModule(KIV);
  // Without the stored anchor this first call must do nothing.
  device.resumeRedirect();
  KIV.localStorage.set("paymentAnchor", 1);
  device.resumeRedirect();
  // The call before has removed the anchor, so this one must not open the page again.
  device.resumeRedirect();
  expect(changePage.mock.calls).toEqual([["reservations"]]);
  KIV.localStorage.set("paymentAnchor", 1);
  // On the appointments page itself there is nowhere to go, so the data is refreshed instead. The
  // count of page changes stays at 1.
  KIV.getCurrentPage = () => "reservations";
  device.resumeRedirect();
  expect([changePage.mock.calls.length, refreshKIV.mock.calls.length]).toEqual([1, 1]);
});

test("a phone whose connection has returned during sleep is online again", async () => {
  // Without this flag `init` would not start the phone app, and nothing would listen to the events
  // below.
  window.KIV_globals = { fromMobileApp: true };
  const phoneEvents = new EventTarget();
  const on = (event: string, handler: () => void) => phoneEvents.addEventListener(event, handler);
  const KIV = fakeKiv({
    ...createStores(),
    ajaxRest: async () => ({ result: "OK" }),
    bridge: { on, push: { register() {} }, inAppBrowser: {} },
    state: { networkReachability: true },
    getLoggedUserId: () => undefined,
    log: () => {},
  });
  // Phone app code such as sendPhoneAppEvent reads the device through `KIV.MAM`, so the module is
  // in place before `init`.
  KIV.MAM = createDeviceModule(KIV);
  // Kept and put back after `init`, so that anything the start of the app assigns to window.open
  // does not reach later tests.
  const { open } = window;
  await KIV.MAM.init();
  window.open = open;
  phoneEvents.dispatchEvent(new Event("offline"));
  expect(KIV.state.networkReachability).toBe(false);
  // No "online" event is sent, so the return to the app alone has to correct the state.
  phoneEvents.dispatchEvent(new Event("resume"));
  expect(KIV.state.networkReachability).toBe(true);
});

test("does not offer the check-in to a user who has signed in while the position was requested", async () => {
  const nearbyReservation = { resid: 3, latitude: 45, longitude: 9 };
  let sessionid = "s1";
  const showDialog = vi.fn();
  const loadCurrentCoordinates = vi.fn(async () => ({ coords: { latitude: 45, longitude: 9 } }));
  const KIV = fakeKiv({
    isLoggedIn: () => true,
    isAdminLoggedIn: () => false,
    getSessionid: () => sessionid,
    getLoggedUserId: () => 1,
    ajaxRest: async () => ({ result: "OK", return: { results: [nearbyReservation] } }),
    config: { getInstanceConfig: () => 1, geolocatorFactory: () => ({ loadCurrentCoordinates }) },
    // initCheckinBanner catches its errors and only logs them. This expectation throws from within
    // the log, so a hidden error fails the test instead of looking like a missing offer.
    log: (failure: unknown) => expect(failure).toBeUndefined(),
  });
  KIV.commands.setHandler("KIV:dialog:show", showDialog);
  // The dialog opens in a timer, so the timers have to run before counting. The count is a running
  // total over both calls.
  const offerCheckinAndCountDialogs = async () => {
    await createDeviceModule(KIV).initCheckinBanner();
    await vi.runAllTimersAsync();
    return showDialog.mock.calls.length;
  };
  expect(await offerCheckinAndCountDialogs()).toBe(1);
  // The session changes while the position is being found, which is between the two session reads
  // in initCheckinBanner.
  loadCurrentCoordinates.mockImplementation(async () => {
    sessionid = "s2";
    return { coords: { latitude: 45, longitude: 9 } };
  });
  // Still 1, the dialog of the first call: the second call has added none.
  expect(await offerCheckinAndCountDialogs()).toBe(1);
});

test("asks for a rating when an appointment is shown for the third time, again after the answer 'later', and after 'never' only in a new version of the app", async () => {
  getPageGlobals().customerConfig = { appRating_iOS: "1", appRating_Android: "a", appVersion: "2.0" };
  // Used up in this order, one for each prompt.
  const ratingAnswers = ["later", "never", "rate"];
  const ask = vi.fn(async () => ratingAnswers.shift());
  const members = {
    bridge: { rating: { ask } },
    config: { getInstanceConfig: () => 1 },
    getCurrentRoute: () => "reservations/print/7",
  };
  let KIV = fakeKiv({ ...members, ...createStores() });
  // Returns the total number of prompts so far, not those caused by this call.
  const viewAndCountPrompts = async (count: number) => {
    for (let i = 0; i < count; i++) countViewAndAskForRating(KIV);
    await vi.runAllTimersAsync();
    return ask.mock.calls.length;
  };
  expect(await viewAndCountPrompts(2)).toBe(0);
  expect(await viewAndCountPrompts(1)).toBe(1);
  // "Later" starts a new count: views 4 to 6 lead to the second prompt, which is answered with
  // "never".
  expect(await viewAndCountPrompts(3)).toBe(2);
  // Session storage is empty after a restart of the phone app.
  sessionStorage.clear();
  KIV = fakeKiv({ ...members, ...createStores() });
  // Loads what the earlier store with the same id has saved, before the views are counted.
  await KIV.permanentLocalStorage.fetch();
  // Nine views would be enough for three more prompts, so the unchanged total shows that "never"
  // outlasts the restart.
  expect(await viewAndCountPrompts(9)).toBe(2);
  getPageGlobals().customerConfig = { appRating_iOS: "1", appRating_Android: "a", appVersion: "2.1" };
  // The new version 2.1 lifts the "never", and again three views are needed.
  expect(await viewAndCountPrompts(3)).toBe(3);
});

// One degree of latitude is about 111 km, so appointment 2 is about 333 m away and 3 about 222 m.
// Appointment 1 has no place, and 5 is on the spot but has a `replaceable_resid`.
test("offers the check-in for the first appointment within 250 m", () => {
  const myPosition = { latitude: 45, longitude: 9 };
  const reservations = [
    { resid: 1, latitude: "", longitude: null },
    { resid: 2, latitude: "45.003", longitude: "9" },
    { resid: 5, latitude: "45", longitude: "9", replaceable_resid: "3" },
    { resid: 3, latitude: "45.002", longitude: "9" },
    { resid: 4, latitude: 45, longitude: 9 },
  ];
  // Appointment 4 is at the exact position, but 3 comes earlier in the list and wins.
  expect(findNearbyReservation({ reservations, myPosition })?.resid).toBe(3);
  expect(findNearbyReservation({ reservations: reservations.slice(0, 3), myPosition })).toBeUndefined();
});

/**
 * A signed-in patient for the check-in tests. Members spread or written after these replace them,
 * as the demonstration does with the empty querystring.
 */
const createCheckinKivMembers = () => {
  const localStorage = createTestWindowStore({}, "1");
  const user = { getLoggedUserId: () => "1", isLoggedIn: () => true, isAdminLoggedIn: () => false };
  return { ...user, querystring: {}, log: () => {}, localStorage };
};

test("a refused check-in rejects, a successful one clears the cached lists", async () => {
  const clearResponseCacheItemsByJsonFn = vi.fn();
  // Answers queued with "Once" are used first, so the first request is refused. The default then
  // serves whatever else is requested.
  const ajaxRest = vi
    .fn()
    .mockResolvedValue({ result: "OK", return: {} })
    .mockResolvedValueOnce({ result: "ERROR", msg: "Too early" });
  const KIV = fakeKiv({ ...createCheckinKivMembers(), ajaxRest, clearResponseCacheItemsByJsonFn });
  const { callCheckin } = createCheckinMembers(KIV);
  await expect(callCheckin({ resid: 1 })).rejects.toMatchObject({ msg: "Too early" });
  // A refusal has changed nothing on the platform, so the cached lists stay.
  expect(clearResponseCacheItemsByJsonFn).not.toHaveBeenCalled();
  ajaxRest.mockResolvedValueOnce({ result: "OK" });
  await callCheckin({ resid: 1 });
  expect(clearResponseCacheItemsByJsonFn).toHaveBeenCalledWith("reservations");
});

test("a demonstration of the check-in sends no request, and refreshes no data", async () => {
  const KIV = fakeKiv({ ...createCheckinKivMembers(), querystring: { checkin_demo: "1" } });
  const onCheckedIn = vi.fn();
  const onDataChanged = vi.fn();
  KIV.on("data:changed", onDataChanged);
  const checkinPromise = createCheckinMembers(KIV).callCheckin(
    { resid: 1 },
    { subjectName: "", show() {}, onCheckedIn },
  );
  // Exactly the delay of the demonstration. The promise is awaited only afterwards, because under
  // fake timers it would not settle by itself.
  await vi.advanceTimersByTimeAsync(1000);
  expect(await checkinPromise).toMatchObject({ result: "OK" });
  // The page hears of the success as with a real check-in, but no data change is announced.
  expect([onCheckedIn.mock.calls.length, onDataChanged.mock.calls.length]).toEqual([1, 0]);
});

test("a check-in without a response succeeds if the platform later shows the patient as checked in", async () => {
  const noResponse = { result: "ERROR", exception: "NO_ANSWER" };
  const createStatusResponse = (checked_in: unknown) => ({
    result: "OK",
    return: [{ resid: "1", checked_in, checkin_info: { code: "A1" } }],
  });
  // The check-in gets no response, the first status check finds 0, which counts as not checked in,
  // and the second finds a time, which counts as checked in.
  const ajaxRest = vi
    .fn()
    .mockResolvedValueOnce(noResponse)
    .mockResolvedValueOnce(createStatusResponse(0))
    .mockResolvedValue(createStatusResponse("9:05"));
  const KIV = fakeKiv({ ...createCheckinKivMembers(), ajaxRest, clearResponseCacheItemsByJsonFn: () => {} });
  const checkinPromise = createCheckinMembers(KIV).callCheckin({ resid: 1 });
  await vi.advanceTimersByTimeAsync(5000);
  // The place to wait comes from the status record, since the check-in itself brought no answer.
  expect(await checkinPromise).toMatchObject({ result: "OK", checkin_info: { code: "A1" } });
  expect(ajaxRest).toHaveBeenCalledTimes(3);
});

test("clears the cached catalogue when its timestamp changes, and retries a failed check at the next interval", async () => {
  const clearResponseCacheItemsByJsonFn = vi.fn();
  // The first check fails, and all later ones return the same timestamp.
  const ajax = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue({ result: "OK", return: "77" });
  const KIV = fakeKiv({
    ...createStores(),
    ajax,
    clearResponseCacheItemsByJsonFn,
    log: () => {},
    isLoggedIn: () => false,
    config: { getInstanceConfig: (name: string) => name === "wantsRecache", getAjaxPolling: () => 300 },
  });
  const background = createCacheRefresh(KIV);
  background.start();
  await vi.advanceTimersByTimeAsync(60_000);
  // The failed check and its repetition both fall within the first minute.
  expect(ajax).toHaveBeenCalledTimes(2);
  // All seven clearings belong to the one successful check, as the failed one clears nothing.
  expect(clearResponseCacheItemsByJsonFn).toHaveBeenCalledTimes(7);
  await vi.advanceTimersByTimeAsync(360_000);
  background.stop();
  expect(ajax).toHaveBeenCalledTimes(3);
  // The third check has found "77" again, so nothing more is cleared.
  expect(clearResponseCacheItemsByJsonFn).toHaveBeenCalledTimes(7);
});
