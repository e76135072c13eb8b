import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../testing.ts";
import { prefetchResponse, takePrefetchedResponse } from "./prefetched-response.ts";

const address = "https://clinic.example/api/availabilities?activityid=201";
const send = vi.fn(async () => new Response("{}"));

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("fetch", send);
  send.mockClear();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const visitorKiv = fakeKiv({ getSessionid: () => undefined });

it("returns a prefetched response to the same request, once", async () => {
  prefetchResponse(visitorKiv, address);
  expect(await takePrefetchedResponse(`${address}1`, undefined)).toBeUndefined();
  expect(await takePrefetchedResponse(address, undefined)).toEqual({ ok: true, text: "{}" });
  expect(await takePrefetchedResponse(address, undefined)).toBeUndefined();
});

it.each([
  ["after a sign-in", 0, "s1"],
  ["when it is too old", 31_000, undefined],
])("discards the response %s", async (_, ageMs, sessionid) => {
  prefetchResponse(visitorKiv, address);
  vi.advanceTimersByTime(ageMs);
  expect(await takePrefetchedResponse(address, sessionid)).toBeUndefined();
  expect(await takePrefetchedResponse(address, undefined)).toBeUndefined();
});

it("returns nothing after a failed request, and prefetches nothing for signed-in users", async () => {
  send.mockRejectedValueOnce(new TypeError("Failed to fetch"));
  prefetchResponse(visitorKiv, address);
  expect(await takePrefetchedResponse(address, undefined)).toBeUndefined();
  prefetchResponse(fakeKiv({ getSessionid: () => "s1" }), address);
  expect(send).toHaveBeenCalledTimes(1);
});
