/*
 * Checks that stored records survive reloads, concurrent tabs, unreadable text, full storage and
 * refused storage, and that the adaptor picks between the window's own storage and the parent
 * page's. Stores created with the same id share nothing but the stored text, so a second instance
 * plays a reloaded page or another tab. The adaptor chooses its mode once, while its module loads,
 * so the frame test changes the URL first and then imports a new copy.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { StorageModel } from "./key-value-store.ts";
import { StorageAdaptor } from "./storage-adaptor.ts";
import type { SharedValues, WindowValues } from "./stored-values.ts";

const RESPONSE_CACHE_KEY = "KIV.responseCache";
const createStore = (type: "localStorage" | "sessionStorage", id: string) =>
  new StorageModel<WindowValues & SharedValues>({ id, type, responseCacheKey: RESPONSE_CACHE_KEY });
const readStored = (storage: Storage, key: string) => JSON.parse(storage.getItem(key) ?? "null");

// The tests reuse the id "a", so a record left by one would be loaded by the next.
beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

describe("a store", () => {
  it("writes each change to the storage and loads it again", async () => {
    createStore("sessionStorage", "a")
      .set("alert", { msg: "Booked" })
      .set({ lastPage: "search", anchorPage: "home" })
      .unset("anchorPage");
    // A session store never rereads the storage by itself, so without `fetch()` the new instance
    // would stay empty.
    const reloadedStore = await createStore("sessionStorage", "a").fetch();
    expect(reloadedStore.attributes).toEqual({ alert: { msg: "Booked" }, lastPage: "search" });
    reloadedStore.destroy();
    expect(sessionStorage.getItem("a")).toBeNull();
  });

  it("keeps the changes that another tab has saved", async () => {
    const [firstTab, secondTab] = [createStore("localStorage", "a"), createStore("localStorage", "a")];
    await Promise.all([firstTab.fetch(), secondTab.fetch()]);
    firstTab.set("sessionid", "s1");
    // `set` reads `attributes` first. The stored text no longer equals the null that this store
    // remembers, so it loads `sessionid` before it adds `timeouts`.
    secondTab.set("timeouts", "{}");
    expect(readStored(localStorage, "a")).toMatchObject({ sessionid: "s1", timeouts: "{}" });
    expect(firstTab.get("timeouts")).toBe("{}");
  });

  it.each(["{broken", "null", "[1]", '"text"'])(
    "starts empty if the stored text is not a JSON object: %s",
    async (text) => {
      localStorage.setItem("a", text);
      const store = await createStore("localStorage", "a").fetch();
      expect(store.attributes).toEqual({});
      expect(store.set("lastPage", "home").get("lastPage")).toBe("home");
    },
  );

  it("deletes the response cache when the browser's storage is full", () => {
    localStorage.setItem(RESPONSE_CACHE_KEY, "large");
    // Saved before the spy replaces it, because the mock would otherwise call itself.
    const originalSetItem = Storage.prototype.setItem;
    vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, value) {
      // Fails as long as the cache exists: the first write throws, the store removes the cache
      // key, and its second attempt succeeds.
      if (localStorage.getItem(RESPONSE_CACHE_KEY)) throw new DOMException("full", "QuotaExceededError");
      originalSetItem.call(this, key, value);
    });
    createStore("localStorage", "a").set("lastPage", "home");
    expect(readStored(localStorage, "a")).toMatchObject({ lastPage: "home" });
  });

  it("keeps values in memory if the browser refuses storage", async () => {
    const throwSecurityError = () => {
      throw new DOMException("denied", "SecurityError");
    };
    // The property itself throws here, so even reaching for the storage object fails, not just a
    // call on it.
    vi.spyOn(window, "localStorage", "get").mockImplementation(throwSecurityError);
    const store = await createStore("localStorage", "a").fetch();
    store.set("lastPage", "home").set("forceMsg", "1").unset("lastPage");
    expect(store.attributes).toEqual({ forceMsg: "1" });
  });
});

describe("the storage adaptor", () => {
  it("uses the window's own storage outside a frame", async () => {
    await StorageAdaptor.setItem("KIV.x", "1");
    sessionStorage.setItem("KIV.y", "2");
    localStorage.setItem("other", "3");
    expect(await StorageAdaptor.getItem("KIV.x")).toBe("1");
    await StorageAdaptor.removeItemByRegExp("^KIV.");
    expect([Object.keys(localStorage), Object.keys(sessionStorage)]).toEqual([["other"], []]);
  });

  it("uses the parent page's storage in a frame, and ignores messages from other pages", async () => {
    const sentMessages: { id: number; key: string; method: string }[] = [];
    // Must be a different object from `window`, because the adaptor sends nothing when the window
    // is its own parent.
    const parent = { postMessage: vi.fn((text: string) => sentMessages.push(JSON.parse(text))) };
    vi.spyOn(window, "parent", "get").mockReturnValue(parent as unknown as Window);
    history.replaceState(null, "", "?parent_location=https%3A%2F%2Fclinic.example%2Fbook");
    vi.resetModules();
    const { StorageAdaptor: framedAdaptor } = await import("./storage-adaptor.ts");
    const sendResponse = (origin: string, source: unknown, response: object) => {
      // The constructor accepts only real windows, ports or workers as `source`, so the fake
      // parent is defined on the finished event.
      const event = new MessageEvent("message", {
        data: JSON.stringify({ id: sentMessages.at(-1)?.id, response }),
        origin,
      });
      window.dispatchEvent(Object.defineProperty(event, "source", { value: source }));
    };
    // Not awaited yet, since the promise settles only after a response is dispatched below.
    const valuePromise = framedAdaptor.getItem("selectedInstance");
    expect(sentMessages).toEqual([
      { fn: "localStorage", method: "getItem", key: "selectedInstance", id: expect.any(Number) },
    ]);
    expect(parent.postMessage.mock.calls[0]?.slice(1)).toEqual(["https://clinic.example"]);
    // Both forged responses carry the right id, so only the origin check rejects this one and only
    // the source check the next. The request stays pending for the third.
    sendResponse("https://evil.example", parent, { result: "OK", value: "forged" });
    sendResponse("https://clinic.example", window, { result: "OK", value: "forged" });
    sendResponse("https://clinic.example", parent, { result: "OK", value: "x" });
    expect(await valuePromise).toBe("x");

    const savePromise = framedAdaptor.setItem("a", "b");
    // Any result but "OK" rejects. The adaptor copies the fields of `value` and adds the code 22
    // itself.
    sendResponse("https://clinic.example", parent, { result: "KO", value: { name: "QuotaExceededError" } });
    await expect(savePromise).rejects.toEqual({ name: "QuotaExceededError", code: 22 });
    history.replaceState(null, "", location.pathname);
  });
});
