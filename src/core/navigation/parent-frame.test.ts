/*
 * Puts a stub in place of `window.parent`, so that the app believes it is in a frame, and checks
 * what crosses the border in both directions. Outgoing messages are read from the stub's
 * `postMessage`, incoming ones are dispatched as `message` events, and their effect is read from
 * the test store.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createTestWindowStore, fakeKiv } from "../testing.ts";
import { createParentFrameMembers, parentPageScripts } from "./parent-frame.ts";

const parentWindow = { postMessage: vi.fn() };

beforeEach(() => {
  vi.spyOn(window, "parent", "get").mockReturnValue(parentWindow as unknown as Window);
  // The stub is shared by the tests, so calls counted in one would otherwise show up in the next.
  parentWindow.postMessage.mockClear();
});

function createFramedKiv() {
  const KIV = fakeKiv({
    querystring: { parent_location: "https://clinic.example/book?lang=en" },
    localStorage: createTestWindowStore(),
  });
  return Object.assign(KIV, createParentFrameMembers(KIV));
}

const sendMessage = (data: unknown, origin: string, source: unknown) => {
  const event = new MessageEvent("message", { data: JSON.stringify(data), origin });
  // The event's constructor does not accept a plain object such as `parentWindow` as `source`, so
  // the property is defined afterwards.
  Object.defineProperty(event, "source", { value: source });
  window.dispatchEvent(event);
};

test("sends messages only to the parent page's origin", () => {
  const KIV = createFramedKiv();
  KIV.sendMessageToParentFrame({ fn: "closeKivLauncher" });
  expect(parentWindow.postMessage.mock.calls).toEqual([[`{"fn":"closeKivLauncher"}`, "https://clinic.example"]]);
  // The origin is worked out again for each message. Without one, nothing is sent, and the count
  // stays at 1.
  KIV.querystring = { parent_location: "no address" };
  KIV.sendMessageToParentFrame({ fn: "closeKivLauncher" });
  expect(parentWindow.postMessage).toHaveBeenCalledTimes(1);
});

test("escapes a URL in a script", () => {
  const url = `https://idp.example/?a='";alert(1)//</script>\u2028\\`;
  const script = parentPageScripts.goTo(url);
  expect(script).not.toMatch(/[<\u2028]/);
  const target = { location: "" };
  // Runs the script with `target` as its `window`. The URL must come back unchanged, which shows
  // that escaping altered only its spelling in the script.
  new Function("window", script)(target);
  expect(target.location).toBe(url);
  expect(parentPageScripts.handleIdleExpiration("12;alert(1)")).toBe("window.handleIdleExpiration(12);");
});

test("accepts a deferred request only from the parent page, and removes its target URLs", () => {
  const KIV = createFramedKiv();
  KIV.getMessageFromParentFrame();
  const data = {
    activityid: 5,
    app_request_url: "https://evil.example",
    kivBookabilityOptions: { deferredTarget: "https://evil.example", mode: 1 },
  };
  // Each of these three messages breaks one condition: the origin, the source window, then the
  // function name.
  sendMessage({ fn: "deferredFlow", data }, "https://evil.example", parentWindow);
  sendMessage({ fn: "deferredFlow", data }, "https://clinic.example", window);
  sendMessage({ fn: "other", data }, "https://clinic.example", parentWindow);
  expect(KIV.localStorage.has("deferredObject")).toBe(false);

  sendMessage({ fn: "deferredFlow", data }, "https://clinic.example", parentWindow);
  expect(KIV.localStorage.attributes).toMatchObject({
    deferredObject: { activityid: 5, kivBookabilityOptions: { mode: 1 } },
    anchorPage: "availabilities",
    anchorPageRoute: "deferred",
  });
  expect(JSON.stringify(KIV.localStorage.attributes)).not.toContain("evil");
});
