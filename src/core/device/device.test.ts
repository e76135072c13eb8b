import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { StorageModel } from "../memory/storage.ts";
import { backgroundModule } from "../start/background.ts";
import { pageGlobals } from "../start/globals.ts";
import { fakeKiv, windowStore } from "../testing.ts";
import { checkinMembers } from "./checkin.ts";
import { nearReservation } from "./checkin-banner.ts";
import { deviceModule } from "./device.ts";
import { pushTarget } from "./phone-app.ts";
import { countView } from "./rating-prompt.ts";

beforeEach(() => {
  vi.useFakeTimers({ now: new Date("2026-03-02T09:00:00Z") });
  sessionStorage.clear();
  localStorage.clear();
});
afterEach(() => {
  vi.useRealTimers();
  window.KIV_globals = undefined;
});

const stores = () => ({
  localStorage: windowStore(),
  permanentLocalStorage: new StorageModel({ id: "KIV.permanent.demo", type: "localStorage" }),
});

test.each([
  [{ custom_kiv_reason: 1, custom_kiv_forcePage: "delay", custom_kiv_forceRoute: "x" }, "delay", "x"],
  [{ custom_kiv_reason: 1, custom_kiv_forcePage: "", custom_kiv_forceRoute: "x" }, "notifications", ""],
  [{ custom: { kiv: { forcePage: "reservations" } } }, "reservations", ""],
  [undefined, "notifications", ""],
])("the notification %o opens %s", (additionalData, page, route) => {
  expect(pushTarget({ additionalData })).toEqual({ page, route });
});

test("a push token is stored and sent once a run", () => {
  const updateDeviceDatas = vi.fn();
  const KIV = fakeKiv({
    bridge: { device: { uuid: "u1" } },
    isLoggedIn: () => true,
    getLoggedUser: () => ({ updateDeviceDatas }),
  });
  const device = deviceModule(KIV);
  device._setDeviceAttribute("token", "first");
  expect(device._setDeviceAttribute("token", "second")).toBeNull();
  expect(device.getDeviceDatas(["uuid", "token", "model"])).toEqual({
    device_uuid: "u1",
    device_token: "first",
    device_model: null,
  });
  expect(updateDeviceDatas).toHaveBeenCalledTimes(1);
});

test("after a payment outside the app the person lands on the appointments as they are now, once", () => {
  const [changePage, refreshKIV] = [vi.fn(), vi.fn()];
  const KIV = fakeKiv({ ...stores(), getCurrentPage: () => "payment", changePage, refreshKIV });
  const device = deviceModule(KIV);
  device.resumeRedirect();
  KIV.localStorage.set("paymentAnchor", 1);
  device.resumeRedirect();
  device.resumeRedirect();
  expect(changePage.mock.calls).toEqual([["reservations"]]);
  KIV.localStorage.set("paymentAnchor", 1);
  KIV.getCurrentPage = () => "reservations";
  device.resumeRedirect();
  expect([changePage.mock.calls.length, refreshKIV.mock.calls.length]).toEqual([1, 1]);
});

test("a phone whose connection came back while it slept is not offline any more", async () => {
  window.KIV_globals = { fromMobileApp: true };
  const shell = new EventTarget();
  const on = (event: string, handler: () => void) => shell.addEventListener(event, handler);
  const KIV = fakeKiv({
    ...stores(),
    ajaxRest: async () => ({ result: "OK" }),
    bridge: { on, push: { register() {} }, inAppBrowser: {} },
    state: { networkReachability: true },
    getLoggedUserId: () => undefined,
    log: () => {},
  });
  KIV.MAM = deviceModule(KIV);
  const { open } = window;
  await KIV.MAM.init();
  window.open = open;
  shell.dispatchEvent(new Event("offline"));
  expect(KIV.state.networkReachability).toBe(false);
  shell.dispatchEvent(new Event("resume"));
  expect(KIV.state.networkReachability).toBe(true);
});

test("the offer to check in is not made to whoever has signed in while the position was sought", async () => {
  const near = { resid: 3, latitude: 45, longitude: 9 };
  let sessionid = "s1";
  const show = vi.fn();
  const loadCurrentCoordinates = vi.fn(async () => ({ coords: { latitude: 45, longitude: 9 } }));
  const KIV = fakeKiv({
    isLoggedIn: () => true,
    isAdminLoggedIn: () => false,
    getSessionid: () => sessionid,
    getLoggedUserId: () => 1,
    ajaxRest: async () => ({ result: "OK", return: { results: [near] } }),
    config: { getInstanceConfig: () => 1, geolocatorFactory: () => ({ loadCurrentCoordinates }) },
    log: (failure: unknown) => expect(failure).toBeUndefined(),
  });
  KIV.commands.setHandler("KIV:dialog:show", show);
  const offer = async () => {
    await deviceModule(KIV).initCheckinBanner();
    await vi.runAllTimersAsync();
    return show.mock.calls.length;
  };
  expect(await offer()).toBe(1);
  loadCurrentCoordinates.mockImplementation(async () => {
    sessionid = "s2";
    return { coords: { latitude: 45, longitude: 9 } };
  });
  expect(await offer()).toBe(1);
});

test("the rating prompt comes on the third view, again after 'later', and after 'never' with a new version", async () => {
  pageGlobals().customerConfig = { appRating_iOS: "1", appRating_Android: "a", appVersion: "2.0" };
  const answers = ["later", "never", "rate"];
  const ask = vi.fn(async () => answers.shift());
  const members = {
    bridge: { rating: { ask } },
    config: { getInstanceConfig: () => 1 },
    getCurrentRoute: () => "reservations/print/7",
  };
  let KIV = fakeKiv({ ...members, ...stores() });
  const view = async (times: number) => {
    for (let i = 0; i < times; i++) countView(KIV);
    await vi.runAllTimersAsync();
    return ask.mock.calls.length;
  };
  expect(await view(2)).toBe(0);
  expect(await view(1)).toBe(1);
  expect(await view(3)).toBe(2);
  // A restarted phone app has an empty session store.
  sessionStorage.clear();
  KIV = fakeKiv({ ...members, ...stores() });
  await KIV.permanentLocalStorage.fetch();
  expect(await view(9)).toBe(2);
  pageGlobals().customerConfig = { appRating_iOS: "1", appRating_Android: "a", appVersion: "2.1" };
  expect(await view(3)).toBe(3);
});

test("the check-in is offered for the first appointment within 250 m", () => {
  const myPosition = { latitude: 45, longitude: 9 };
  const reservations = [
    { resid: 1, latitude: "", longitude: null },
    { resid: 2, latitude: "45.003", longitude: "9" },
    { resid: 5, latitude: "45", longitude: "9", replaceable_resid: "3" },
    { resid: 3, latitude: "45.002", longitude: "9" },
    { resid: 4, latitude: 45, longitude: 9 },
  ];
  expect(nearReservation({ reservations, myPosition })?.resid).toBe(3);
  expect(nearReservation({ reservations: reservations.slice(0, 3), myPosition })).toBeUndefined();
});

const checkinKiv = () => {
  const localStorage = windowStore({}, "1");
  return { querystring: {}, log: () => {}, getLoggedUserId: () => "1", isLoggedIn: () => true, localStorage };
};

test("a refused check-in is a failure, an accepted one drops the kept lists", async () => {
  const clearResponseCacheItemsByJsonFn = vi.fn();
  const ajaxRest = vi
    .fn()
    .mockResolvedValue({ result: "OK", return: {} })
    .mockResolvedValueOnce({ result: "ERROR", msg: "Too early" });
  const KIV = fakeKiv({ ...checkinKiv(), ajaxRest, clearResponseCacheItemsByJsonFn });
  const { callCheckin } = checkinMembers(KIV);
  await expect(callCheckin({ resid: 1 })).rejects.toMatchObject({ msg: "Too early" });
  expect(clearResponseCacheItemsByJsonFn).not.toHaveBeenCalled();
  ajaxRest.mockResolvedValueOnce({ result: "OK" });
  await callCheckin({ resid: 1 });
  expect(clearResponseCacheItemsByJsonFn).toHaveBeenCalledWith("reservations");
});

test("a demonstration checks in without the platform, which has nothing to take back", async () => {
  const KIV = fakeKiv({ ...checkinKiv(), querystring: { checkin_demo: "1" } });
  const onCheckedIn = vi.fn();
  const fetchAnew = vi.fn();
  KIV.on("data:changed", fetchAnew);
  const answer = checkinMembers(KIV).callCheckin({ resid: 1 }, { about: "", show() {}, onCheckedIn });
  await vi.advanceTimersByTimeAsync(1000);
  expect(await answer).toMatchObject({ result: "OK" });
  expect([onCheckedIn.mock.calls.length, fetchAnew.mock.calls.length]).toEqual([1, 0]);
});

test("a check-in whose answer was lost counts once the appointment shows it", async () => {
  const lost = { result: "ERROR", exception: "NO_ANSWER" };
  const visit = (checked_in: unknown) => ({ result: "OK", return: { checked_in, checkin_info: { code: "A1" } } });
  const ajaxRest = vi.fn().mockResolvedValueOnce(lost).mockResolvedValueOnce(visit(0)).mockResolvedValue(visit("9:05"));
  const KIV = fakeKiv({ ...checkinKiv(), ajaxRest, clearResponseCacheItemsByJsonFn: () => {} });
  const answer = checkinMembers(KIV).callCheckin({ resid: 1 });
  await vi.advanceTimersByTimeAsync(5000);
  expect(await answer).toMatchObject({ result: "OK", checkin_info: { code: "A1" } });
  expect(ajaxRest).toHaveBeenCalledTimes(3);
});

test("the catalogue is dropped when its stamp changes; a failed question is asked again at the next tick", async () => {
  const clearResponseCacheItemsByJsonFn = vi.fn();
  const ajax = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue({ result: "OK", return: "77" });
  const KIV = fakeKiv({
    ...stores(),
    ajax,
    clearResponseCacheItemsByJsonFn,
    log: () => {},
    isLoggedIn: () => false,
    config: { getInstanceConfig: (name: string) => name === "wantsRecache", getAjaxPolling: () => 300 },
  });
  const background = backgroundModule(KIV);
  background.start();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(ajax).toHaveBeenCalledTimes(2);
  expect(clearResponseCacheItemsByJsonFn).toHaveBeenCalledTimes(7);
  await vi.advanceTimersByTimeAsync(360_000);
  background.stop();
  expect(ajax).toHaveBeenCalledTimes(3);
  expect(clearResponseCacheItemsByJsonFn).toHaveBeenCalledTimes(7);
});
