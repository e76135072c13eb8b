/*
 * Checks that an early answer is handed out at most once, and only while it is fresh and nobody
 * has signed in. It is kept in a module variable that the tests share, so each test takes what it
 * asked for.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../testing.ts";
import { askEarly, takeEarlyAnswer } from "./early-answer.ts";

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

const visitor = fakeKiv({ getSessionid: () => undefined });

it("gives an early answer to the same request, once", async () => {
  askEarly(visitor, address);
  // Another address gets nothing, but leaves the stored answer for the next call.
  expect(await takeEarlyAnswer(`${address}1`, undefined)).toBeUndefined();
  expect(await takeEarlyAnswer(address, undefined)).toEqual({ ok: true, text: "{}" });
  expect(await takeEarlyAnswer(address, undefined)).toBeUndefined();
});

it.each([
  ["to whoever has signed in since", 0, "s1"],
  ["when it is old", 31_000, undefined],
])("does not give it %s, nor later", async (_, wait, sessionid) => {
  askEarly(visitor, address);
  vi.advanceTimersByTime(wait);
  expect(await takeEarlyAnswer(address, sessionid)).toBeUndefined();
  // The first call has already dropped the answer, so it stays lost without a session too.
  expect(await takeEarlyAnswer(address, undefined)).toBeUndefined();
});

it("leaves a lost answer, and whoever is signed in, to the page's own request", async () => {
  send.mockRejectedValueOnce(new TypeError("Failed to fetch"));
  askEarly(visitor, address);
  expect(await takeEarlyAnswer(address, undefined)).toBeUndefined();
  askEarly(fakeKiv({ getSessionid: () => "s1" }), address);
  // Still the one failed call: a session stops `askEarly` before it fetches.
  expect(send).toHaveBeenCalledTimes(1);
});
