import { beforeEach, describe, expect, it, vi } from "vitest";
import type { Kiv } from "../kiv.ts";
import { fakeKiv } from "../testing.ts";
import type { SharedValues, WindowValues } from "./remembered.ts";
import { StorageModel } from "./storage.ts";
import { StorageAdaptor } from "./storage-adaptor.ts";
import { storeMembers, takeVisitorStoreAlong } from "./stores.ts";

const RESPONSE_CACHE = "KIV.responseCache";
const storeOf = (type: "localStorage" | "sessionStorage", id: string) =>
  new StorageModel<WindowValues & SharedValues>({ id, type, responseCacheKey: RESPONSE_CACHE });
const stored = (storage: Storage, key: string) => JSON.parse(storage.getItem(key) ?? "null");

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

describe("a store", () => {
  it("writes each change through and finds it again", async () => {
    storeOf("sessionStorage", "a")
      .set("alert", { msg: "Booked" })
      .set({ lastPage: "search", anchorPage: "home" })
      .unset("anchorPage");
    const again = await storeOf("sessionStorage", "a").fetch();
    expect(again.attributes).toEqual({ alert: { msg: "Booked" }, lastPage: "search" });
    again.destroy();
    expect(sessionStorage.getItem("a")).toBeNull();
  });

  it("keeps what another tab has stored meanwhile", async () => {
    const [one, other] = [storeOf("localStorage", "a"), storeOf("localStorage", "a")];
    await Promise.all([one.fetch(), other.fetch()]);
    one.set("sessionid", "s1");
    other.set("timeouts", "{}");
    expect(stored(localStorage, "a")).toMatchObject({ sessionid: "s1", timeouts: "{}" });
    expect(one.get("timeouts")).toBe("{}");
  });

  it.each(["{broken", "null", "[1]", '"text"'])("starts empty over the broken entry %s", async (text) => {
    localStorage.setItem("a", text);
    const store = await storeOf("localStorage", "a").fetch();
    expect(store.attributes).toEqual({});
    expect(store.set("lastPage", "home").get("lastPage")).toBe("home");
  });

  it("gives the response cache up when the browser's storage is full", () => {
    localStorage.setItem(RESPONSE_CACHE, "large");
    const write = Storage.prototype.setItem;
    vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, value) {
      if (localStorage.getItem(RESPONSE_CACHE)) throw new DOMException("full", "QuotaExceededError");
      write.call(this, key, value);
    });
    storeOf("localStorage", "a").set("lastPage", "home");
    expect(stored(localStorage, "a")).toMatchObject({ lastPage: "home" });
  });

  it("lives on in memory where the browser stores nothing", async () => {
    const refuse = () => {
      throw new DOMException("denied", "SecurityError");
    };
    vi.spyOn(window, "localStorage", "get").mockImplementation(refuse);
    const store = await storeOf("localStorage", "a").fetch();
    store.set("lastPage", "home").set("forceMsg", "1").unset("lastPage");
    expect(store.attributes).toEqual({ forceMsg: "1" });
  });
});

describe("the stores of the app", () => {
  let sessionid: string | undefined;
  let KIV: Kiv;
  let isMobileApp: boolean;
  const credentials = new Map<string, string>();

  beforeEach(() => {
    sessionid = undefined;
    isMobileApp = false;
    credentials.clear();
    KIV = fakeKiv({
      querystring: {},
      getDbName: () => "clinic",
      getSessionid: () => sessionid,
      getLoggedUserId: () => undefined,
      config: { isMobileApp: () => isMobileApp, areCookiesEnabled: () => true, getInstanceConfig: () => undefined },
      bridge: {
        credentials: {
          get: async (name: string) => credentials.get(name),
          set: async (name: string, secret: string) => void credentials.set(name, secret),
          remove: async (name: string) => void credentials.delete(name),
        },
      },
      permanentLocalStorage: storeOf("localStorage", "KIV.permanent.clinic"),
      localStorage: storeOf("sessionStorage", "KIV.clinic.guest"),
    });
    Object.assign(KIV, storeMembers(KIV), {
      setSession(next?: string) {
        sessionid = next;
        KIV.moveSessionStore(next);
      },
    });
  });

  it("takes the session store along to a new session and leaves other clinics alone", () => {
    KIV.localStorage.set("anchorPage", "reservations");
    sessionStorage.setItem("KIV.clinic.old", "{}");
    sessionStorage.setItem("KIV.clinic_test.s1", "{}");
    KIV.setSession("s2");
    expect(Object.keys(sessionStorage).sort()).toEqual(["KIV.clinic.s2", "KIV.clinic_test.s1"]);
    expect(stored(sessionStorage, "KIV.clinic.s2")).toEqual({ anchorPage: "reservations" });
    expect(KIV.permanentLocalStorage.get("sessionid")).toBe("s2");
    KIV.setSession();
    expect(KIV.localStorage.get("anchorPage")).toBe("reservations");
    expect(KIV.permanentLocalStorage.has("sessionid")).toBe(false);
  });

  it("takes along what a visitor was doing when another window signed them in", () => {
    KIV.localStorage.set({ anchorPage: "availabilities", lastPage: "search" });
    takeVisitorStoreAlong(KIV);
    expect(KIV.localStorage.get("anchorPage")).toBe("availabilities");

    // The window is loaded again, and finds the session that all of them share.
    sessionid = "s1";
    KIV.localStorage = storeOf("sessionStorage", "KIV.clinic.s1").set("lastPage", "home");
    takeVisitorStoreAlong(KIV);
    const expected = { anchorPage: "availabilities", lastPage: "home" };
    expect(stored(sessionStorage, "KIV.clinic.s1")).toEqual(expected);
    expect(Object.keys(sessionStorage)).toEqual(["KIV.clinic.s1"]);
  });

  it("drops at the session's end what was marked disposable, and tells last", () => {
    KIV.setSession("s1");
    KIV.localStorage.set({ lastPage: "search", anchorPage: "home", anchorPageRoute: "" });
    for (const key of ["lastPage", "anchorPage", "lastPage"] as const) KIV.setLocalStorageDisposable(key);
    expect(KIV.localStorage.get("localStorageDisposableList")).toEqual(["lastPage", "anchorPage"]);
    KIV.permanentLocalStorage.set("dossierOTPVerification", 1);
    const attributesAtReset = vi.fn();
    KIV.vent.on("session:reset", () => attributesAtReset(KIV.localStorage.attributes));
    KIV.resetSession();
    expect(attributesAtReset).toHaveBeenCalledExactlyOnceWith({ anchorPageRoute: "" });
    expect(KIV.permanentLocalStorage.has("dossierOTPVerification")).toBe(false);
  });

  it("keeps login data in the phone app only, and the password never in web storage", async () => {
    const data = { user: "ana", password: "secret-1", sessionid: "s1" };
    expect(KIV.setLoginData(data)).toBe(false);
    expect(KIV.getLoginData()).toBeUndefined();
    isMobileApp = true;
    expect(KIV.setLoginData(data)).toBe(true);
    expect(KIV.getLoginData()).toEqual({ user: "ana", sessionid: "s1" });
    expect(JSON.stringify({ ...localStorage, ...sessionStorage })).not.toContain("secret-1");
    expect(await KIV.getLoginDataWithPassword()).toEqual(data);
    // An account at another clinic of the same app has a password of its own.
    const { getDbName } = KIV;
    KIV.getDbName = () => "other";
    KIV.setLoginData({ user: "ana", password: "secret-2" });
    KIV.resetLoginData();
    KIV.getDbName = getDbName;
    KIV.setLoginData({ user: "ana", sessionid: "s1" });
    expect(await KIV.getLoginDataWithPassword()).toEqual(data);
    // Somebody else, by a sign-on without a password
    KIV.moveSessionStore("s2", { sessionid: "s2" });
    expect(await KIV.getLoginDataWithPassword()).toEqual({ sessionid: "s2" });
    KIV.setLoginData(data);
    KIV.resetLoginData();
    expect(await KIV.getLoginDataWithPassword()).toBeUndefined();
    expect(credentials.size).toBe(0);
  });

  it("closes the newer health record at the session's end but keeps the count of wrong codes", () => {
    KIV.querystring.enableNewDossier = "1";
    const open = { otp_expiration: 99, biometrics_active: 1, force_otp_attempts: 2 };
    KIV.permanentLocalStorage.set("dossierAuth", JSON.stringify(open));
    KIV.cleanLocalStorage();
    expect(JSON.parse(KIV.permanentLocalStorage.get("dossierAuth") ?? "")).toMatchObject({
      otp: false,
      subsession: true,
      otp_expiration: null,
      biometrics_active: 0,
      force_otp_attempts: 2,
    });
  });
});

describe("the storage adaptor", () => {
  it("works on the window's own storage outside a frame", async () => {
    await StorageAdaptor.setItem("KIV.x", "1");
    sessionStorage.setItem("KIV.y", "2");
    localStorage.setItem("other", "3");
    expect(await StorageAdaptor.getItem("KIV.x")).toBe("1");
    await StorageAdaptor.removeItemByRegExp("^KIV.");
    expect([Object.keys(localStorage), Object.keys(sessionStorage)]).toEqual([["other"], []]);
  });

  it("asks the embedding page in a frame, and listens to that page only", async () => {
    const posted: { id: number; key: string; method: string }[] = [];
    const parent = { postMessage: vi.fn((text: string) => posted.push(JSON.parse(text))) };
    vi.spyOn(window, "parent", "get").mockReturnValue(parent as unknown as Window);
    history.replaceState(null, "", "?parent_location=https%3A%2F%2Fclinic.example%2Fbook");
    vi.resetModules();
    const { StorageAdaptor: framed } = await import("./storage-adaptor.ts");
    const answer = (origin: string, source: unknown, response: object) => {
      const event = new MessageEvent("message", { data: JSON.stringify({ id: posted.at(-1)?.id, response }), origin });
      window.dispatchEvent(Object.defineProperty(event, "source", { value: source }));
    };
    const found = framed.getItem("selectedInstance");
    expect(posted).toEqual([
      { fn: "localStorage", method: "getItem", key: "selectedInstance", id: expect.any(Number) },
    ]);
    expect(parent.postMessage.mock.calls[0]?.slice(1)).toEqual(["https://clinic.example"]);
    answer("https://evil.example", parent, { result: "OK", value: "forged" });
    answer("https://clinic.example", window, { result: "OK", value: "forged" });
    answer("https://clinic.example", parent, { result: "OK", value: "x" });
    expect(await found).toBe("x");

    const full = framed.setItem("a", "b");
    answer("https://clinic.example", parent, { result: "KO", value: { name: "QuotaExceededError" } });
    await expect(full).rejects.toEqual({ name: "QuotaExceededError", code: 22 });
    history.replaceState(null, "", location.pathname);
  });
});
