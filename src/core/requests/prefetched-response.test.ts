/*
 * Checks when a response requested ahead of time may still be used: for the same URL, without a
 * session and within 30 seconds. Fake timers also control `Date.now`, from which the age is
 * computed.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../testing.ts";
import { prefetchResponse, takePrefetchedResponse } from "./prefetched-response.ts";

const url = "https://clinic.example/api/availabilities?activityid=201";
const fetchMock = vi.fn(async () => new Response("{}"));

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("fetch", fetchMock);
  // Clears the counted calls but keeps the mock's response; the last test needs a count that
  // starts at zero.
  fetchMock.mockClear();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const visitorKiv = fakeKiv({ getSessionid: () => undefined });

it("returns a prefetched response to the same request, once", async () => {
  prefetchResponse(visitorKiv, url);
  expect(await takePrefetchedResponse(`${url}1`, undefined)).toBeUndefined();
  expect(await takePrefetchedResponse(url, undefined)).toEqual({ ok: true, text: "{}" });
  expect(await takePrefetchedResponse(url, undefined)).toBeUndefined();
});

it.each([
  ["after a sign-in", 0, "s1"],
  ["when it is too old", 31_000, undefined],
])("discards the response %s", async (_, ageMs, sessionid) => {
  prefetchResponse(visitorKiv, url);
  // In the second row the age becomes 31,000 ms, just over the limit of 30,000.
  vi.advanceTimersByTime(ageMs);
  expect(await takePrefetchedResponse(url, sessionid)).toBeUndefined();
  expect(await takePrefetchedResponse(url, undefined)).toBeUndefined();
});

it("returns nothing after a failed request, and prefetches nothing for signed-in users", async () => {
  fetchMock.mockRejectedValueOnce(new TypeError("Failed to fetch"));
  prefetchResponse(visitorKiv, url);
  // The failed request gives undefined here instead of throwing, so the caller needs no error
  // handling.
  expect(await takePrefetchedResponse(url, undefined)).toBeUndefined();
  prefetchResponse(fakeKiv({ getSessionid: () => "s1" }), url);
  expect(fetchMock).toHaveBeenCalledTimes(1);
});
