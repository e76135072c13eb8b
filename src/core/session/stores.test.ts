/*
 * Checks what is kept in the browser: records of values, the login data with a password held
 * apart, and the adaptor that uses the window's storage or asks an embedding page. Stores are made
 * anew under the same key to play another tab or a later visit, since they share nothing but the
 * browser's storage. Mocks play a full or forbidden storage and the embedding page. Raw storage is
 * read beside the stores to see what was really written.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { followContact } from "./login-name.ts";
import type { SharedValues, WindowValues } from "./remembered.ts";
import { sessionKiv } from "./session-testing.ts";
import { StorageModel } from "./storage.ts";
import { StorageAdaptor } from "./storage-adaptor.ts";

const RESPONSE_CACHE = "KIV.responseCache";
/**
 * Each call gives an independent store, so two with the same id behave like two tabs. The cache
 * key matters only once a write has failed.
 */
const storeOf = (type: "localStorage" | "sessionStorage", id: string) =>
  new StorageModel<WindowValues & SharedValues>({ id, type, responseCacheKey: RESPONSE_CACHE });
const stored = (storage: Storage, key: string) => JSON.parse(storage.getItem(key) ?? "null");

// Several tests use the key "a", and a record left by one would be found by the next.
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
    // The second store knows only what was written, so it shows that each call of the chain has
    // reached the storage.
    const again = await storeOf("sessionStorage", "a").fetch();
    expect(again.attributes).toEqual({ alert: { msg: "Booked" }, lastPage: "search" });
    again.destroy();
    expect(sessionStorage.getItem("a")).toBeNull();
  });

  it("keeps what another tab has stored meanwhile", async () => {
    const [one, other] = [storeOf("localStorage", "a"), storeOf("localStorage", "a")];
    await Promise.all([one.fetch(), other.fetch()]);
    one.set("sessionid", "s1");
    // This store still holds the empty record that it fetched. Its set reads the storage again
    // first, because the text there has changed, and so adds to the session id instead of writing
    // over it.
    other.set("timeouts", "{}");
    expect(stored(localStorage, "a")).toMatchObject({ sessionid: "s1", timeouts: "{}" });
    expect(one.get("timeouts")).toBe("{}");
  });

  // The first text does not parse; the others are valid JSON but not records of named values. None
  // may make fetch fail, and the store must stay usable.
  it.each(["{broken", "null", "[1]", '"text"'])("starts empty over the broken entry %s", async (text) => {
    localStorage.setItem("a", text);
    const store = await storeOf("localStorage", "a").fetch();
    expect(store.attributes).toEqual({});
    expect(store.set("lastPage", "home").get("lastPage")).toBe("home");
  });

  it("gives the response cache up when the browser's storage is full", () => {
    localStorage.setItem(RESPONSE_CACHE, "large");
    // Taken before the spy replaces it, so that the mock can still write for real.
    const write = Storage.prototype.setItem;
    vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, value) {
      // Writing fails for as long as the cache entry exists. The store's first attempt fails, it
      // removes the entry, and its second attempt succeeds.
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
    // The getter itself throws, so the storage cannot even be reached. Each set and unset reads
    // the storage first, and a failed read must leave the values in memory alone.
    vi.spyOn(window, "localStorage", "get").mockImplementation(refuse);
    const store = await storeOf("localStorage", "a").fetch();
    store.set("lastPage", "home").set("forceMsg", "1").unset("lastPage");
    expect(store.attributes).toEqual({ forceMsg: "1" });
  });
});

describe("login data", () => {
  const data = { user: "ana", password: "secret-1", sessionid: "s1" };

  it("is kept in the phone app only", () => {
    const { KIV } = sessionKiv();
    expect(KIV.setLoginData(data)).toBe(false);
    expect(KIV.getLoginData()).toBeUndefined();
  });

  it("never leaves the password in web storage, nor with somebody else", async () => {
    const { KIV } = sessionKiv({ isPhoneApp: true });
    expect(KIV.setLoginData(data)).toBe(true);
    // The immediate answer leaves the password out; only the asynchronous one below adds it.
    expect(KIV.getLoginData()).toEqual({ user: "ana", sessionid: "s1" });
    expect(JSON.stringify({ ...localStorage, ...sessionStorage })).not.toContain("secret-1");
    expect(await KIV.getLoginDataWithPassword()).toEqual(data);
    // An account at another clinic of the same app has a password of its own.
    const { getDbName } = KIV;
    // What is set and reset under this name may touch secret-2 only. With one common place for
    // passwords, secret-1 would be gone once the first name is back.
    KIV.getDbName = () => "other";
    KIV.setLoginData({ user: "ana", password: "secret-2" });
    KIV.resetLoginData();
    KIV.getDbName = getDbName;
    // Login data without a password leave the stored one in place, so secret-1 is found again.
    KIV.setLoginData({ user: "ana", sessionid: "s1" });
    expect(await KIV.getLoginDataWithPassword()).toEqual(data);
    // Somebody else, by a sign-on without a password
    KIV.setSession("s2", { userid: 8 }, { sessionid: "s2" });
    // Here the password is gone, because setSession calls resetLoginData before it stores login
    // data that have none. Otherwise user 8 would be paired with secret-1.
    expect(await KIV.getLoginDataWithPassword()).toEqual({ sessionid: "s2" });
    KIV.setLoginData(data);
    KIV.resetLoginData();
    expect(await KIV.getLoginDataWithPassword()).toBeUndefined();
  });

  // The login name follows a contact only if it is that contact, whatever its spaces, country
  // prefix or capitals. A name of another kind, as in the third row, stays.
  it.each([
    ["320 555 1001", "+393205551001", "+39320", "+39320"],
    ["Ana@x.example", "ana@x.example", "new@x.example", "new@x.example"],
    ["RNLNNA84", "+393205551001", "+39320", "RNLNNA84"],
    ["ana@x.example", "ana@x.example", "", "ana@x.example"],
  ])("of %s, after %s became %s, signs in %s", async (user, before, now, name) => {
    const { KIV } = sessionKiv({ isPhoneApp: true });
    KIV.setLoginData({ ...data, user });
    followContact(KIV, before, now);
    expect(await KIV.getLoginDataWithPassword()).toEqual({ ...data, user: name });
  });
});

describe("the storage adaptor", () => {
  it("works on the window's own storage outside a frame", async () => {
    await StorageAdaptor.setItem("KIV.x", "1");
    sessionStorage.setItem("KIV.y", "2");
    localStorage.setItem("other", "3");
    expect(await StorageAdaptor.getItem("KIV.x")).toBe("1");
    // The pattern has to clear both storages: one key was written through the adaptor, the other
    // straight to the session storage.
    await StorageAdaptor.removeItemByRegExp("^KIV.");
    expect([Object.keys(localStorage), Object.keys(sessionStorage)]).toEqual([["other"], []]);
  });

  it("asks the embedding page in a frame, and listens to that page only", async () => {
    const posted: { id: number; key: string; method: string }[] = [];
    const parent = { postMessage: vi.fn((text: string) => posted.push(JSON.parse(text))) };
    vi.spyOn(window, "parent", "get").mockReturnValue(parent as unknown as Window);
    history.replaceState(null, "", "?parent_location=https%3A%2F%2Fclinic.example%2Fbook");
    // The adaptor imported at the top was loaded before the parent and the address were changed.
    // The reset makes the import below run the module again under both.
    vi.resetModules();
    const { StorageAdaptor: framed } = await import("./storage-adaptor.ts");
    const answer = (origin: string, source: unknown, response: object) => {
      const event = new MessageEvent("message", { data: JSON.stringify({ id: posted.at(-1)?.id, response }), origin });
      // The source is defined on the finished event, because the constructor accepts only real
      // windows and ports, not this plain object.
      window.dispatchEvent(Object.defineProperty(event, "source", { value: source }));
    };
    const found = framed.getItem("selectedInstance");
    expect(posted).toEqual([
      { fn: "localStorage", method: "getItem", key: "selectedInstance", id: expect.any(Number) },
    ]);
    expect(parent.postMessage.mock.calls[0]?.slice(1)).toEqual(["https://clinic.example"]);
    // All three answers carry the right id. The first has the wrong origin and the second the
    // wrong source; had either been accepted, the promise would have settled on "forged".
    answer("https://evil.example", parent, { result: "OK", value: "forged" });
    answer("https://clinic.example", window, { result: "OK", value: "forged" });
    answer("https://clinic.example", parent, { result: "OK", value: "x" });
    expect(await found).toBe("x");

    const full = framed.setItem("a", "b");
    answer("https://clinic.example", parent, { result: "KO", value: { name: "QuotaExceededError" } });
    // The page sends only the name of the error. The adaptor adds 22, the old DOMException code
    // for an exceeded quota.
    await expect(full).rejects.toEqual({ name: "QuotaExceededError", code: 22 });
    // Takes parent_location out of the address again, so that it does not outlast this test.
    history.replaceState(null, "", location.pathname);
  });
});
