/*
 * Checks the record store and the deferred storage adaptor through the browser's own storages,
 * which are emptied before each test. Store tests open several stores on one id, so that what one
 * wrote reaches another only through the stored text. Failures are staged by replacing the
 * browser's storage methods or getters. The framed adaptor is imported afresh behind a fake parent
 * window, whose answers the test dispatches by hand.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { SharedValues, WindowValues } from "./remembered.ts";
import { StorageModel } from "./storage.ts";
import { StorageAdaptor } from "./storage-adaptor.ts";

const RESPONSE_CACHE = "KIV.responseCache";
const storeOf = (type: "localStorage" | "sessionStorage", id: string) =>
  new StorageModel<WindowValues & SharedValues>({ id, type, responseCacheKey: RESPONSE_CACHE });
/**
 * A missing key gives null here, since the text "null" is parsed in its place.
 */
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
    // A session store doesn't reread its entry by itself, so a second one sees these values only
    // after `fetch`.
    const again = await storeOf("sessionStorage", "a").fetch();
    expect(again.attributes).toEqual({ alert: { msg: "Booked" }, lastPage: "search" });
    again.destroy();
    expect(sessionStorage.getItem("a")).toBeNull();
  });

  it("keeps what another tab has stored meanwhile", async () => {
    const [one, other] = [storeOf("localStorage", "a"), storeOf("localStorage", "a")];
    await Promise.all([one.fetch(), other.fetch()]);
    one.set("sessionid", "s1");
    // `other` still holds the empty copy from its `fetch`. Before merging, `set` finds that the
    // stored text has changed and loads it, so `sessionid` survives this write.
    other.set("timeouts", "{}");
    expect(stored(localStorage, "a")).toMatchObject({ sessionid: "s1", timeouts: "{}" });
    expect(one.get("timeouts")).toBe("{}");
  });

  // The first text fails to parse; the other three parse, but to null, an array and a string, none
  // of which counts as a record.
  it.each(["{broken", "null", "[1]", '"text"'])("starts empty over the broken entry %s", async (text) => {
    localStorage.setItem("a", text);
    const store = await storeOf("localStorage", "a").fetch();
    expect(store.attributes).toEqual({});
    expect(store.set("lastPage", "home").get("lastPage")).toBe("home");
  });

  it("gives the response cache up when the browser's storage is full", () => {
    localStorage.setItem(RESPONSE_CACHE, "large");
    // Taken before the spy is set, because the mock needs the real method to store anything.
    const write = Storage.prototype.setItem;
    vi.spyOn(Storage.prototype, "setItem").mockImplementation(function (this: Storage, key, value) {
      // The first write fails while the cache entry exists. The store then removes that entry and
      // writes once more, which succeeds.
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
    // Each read yields null and no write succeeds, so the remembered text stays null too. The two
    // match, and the values in memory are never reloaded over.
    store.set("lastPage", "home").set("forceMsg", "1").unset("lastPage");
    expect(store.attributes).toEqual({ forceMsg: "1" });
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
    // Whether an embedding page keeps the values is decided once, when the module loads. The
    // address must therefore be set first and the module loaded again.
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
    // Neither a foreign origin nor a foreign source may use up the pending request, or the genuine
    // third answer would find nothing to settle.
    answer("https://evil.example", parent, { result: "OK", value: "forged" });
    answer("https://clinic.example", window, { result: "OK", value: "forged" });
    answer("https://clinic.example", parent, { result: "OK", value: "x" });
    expect(await found).toBe("x");

    const full = framed.setItem("a", "b");
    // Any result but "OK" rejects, with the answered value's fields and the code 22 added.
    answer("https://clinic.example", parent, { result: "KO", value: { name: "QuotaExceededError" } });
    await expect(full).rejects.toEqual({ name: "QuotaExceededError", code: 22 });
    history.replaceState(null, "", location.pathname);
  });
});
