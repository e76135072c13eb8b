import { beforeEach, expect, test, vi } from "vitest";
import { fakeKiv, windowStore } from "../testing.ts";
import { frameScripts, parentFrameMembers } from "./parent-frame.ts";

const clinic = { postMessage: vi.fn() };

beforeEach(() => {
  vi.spyOn(window, "parent", "get").mockReturnValue(clinic as unknown as Window);
  clinic.postMessage.mockClear();
});

function framedKiv() {
  const KIV = fakeKiv({
    querystring: { parent_location: "https://clinic.example/book?lang=en" },
    localStorage: windowStore(),
  });
  return Object.assign(KIV, parentFrameMembers(KIV));
}

const deliver = (data: unknown, origin: string, source: unknown) => {
  const event = new MessageEvent("message", { data: JSON.stringify(data), origin });
  Object.defineProperty(event, "source", { value: source });
  window.dispatchEvent(event);
};

test("messages go to the embedding page's origin only, and nowhere without one", () => {
  const KIV = framedKiv();
  KIV.sendMessageToParentFrame({ fn: "closeKivLauncher" });
  expect(clinic.postMessage.mock.calls).toEqual([[`{"fn":"closeKivLauncher"}`, "https://clinic.example"]]);
  KIV.querystring = { parent_location: "no address" };
  KIV.sendMessageToParentFrame({ fn: "closeKivLauncher" });
  expect(clinic.postMessage).toHaveBeenCalledTimes(1);
});

test("an address cannot leave the text that it stands in", () => {
  const address = `https://idp.example/?a='";alert(1)//</script>\u2028\\`;
  const script = frameScripts.goTo(address);
  expect(script).not.toMatch(/[<\u2028]/);
  const target = { location: "" };
  new Function("window", script)(target);
  expect(target.location).toBe(address);
  expect(frameScripts.handleIdleExpiration("12;alert(1)")).toBe("window.handleIdleExpiration(12);");
});

test("a deferred request is taken from the embedding page alone, without the address to post to", () => {
  const KIV = framedKiv();
  KIV.getMessageFromParentFrame();
  const data = {
    activityid: 5,
    app_request_url: "https://evil.example",
    kivBookabilityOptions: { deferredTarget: "https://evil.example", mode: 1 },
  };
  deliver({ fn: "deferredFlow", data }, "https://evil.example", clinic);
  deliver({ fn: "deferredFlow", data }, "https://clinic.example", window);
  deliver({ fn: "other", data }, "https://clinic.example", clinic);
  expect(KIV.localStorage.has("deferredObject")).toBe(false);

  deliver({ fn: "deferredFlow", data }, "https://clinic.example", clinic);
  expect(KIV.localStorage.attributes).toMatchObject({
    deferredObject: { activityid: 5, kivBookabilityOptions: { mode: 1 } },
    anchorPage: "availabilities",
    anchorPageRoute: "deferred",
  });
  expect(JSON.stringify(KIV.localStorage.attributes)).not.toContain("evil");
});
