import { afterEach, expect, it, vi } from "vitest";
import { fakeKiv } from "../testing.ts";
import { watchReturns } from "./returns.ts";

afterEach(() => void vi.useRealTimers());

it("tells of each return once, and after a while also that what stands there has aged", () => {
  vi.useFakeTimers();
  const KIV = fakeKiv({ clearResponseCacheItemsByJsonFn: () => true });
  const told: string[] = [];
  KIV.on("app:seen", () => told.push("seen")).on("data:aged", () => told.push("aged"));
  watchReturns(KIV);
  const turn = (state: DocumentVisibilityState) => {
    vi.spyOn(document, "visibilityState", "get").mockReturnValue(state);
    document.dispatchEvent(new Event("visibilitychange"));
  };
  const returnAfter = (seconds: number, beside = 0) => {
    told.length = 0;
    window.dispatchEvent(new Event("blur"));
    vi.advanceTimersByTime(beside * 1000);
    turn("hidden");
    vi.advanceTimersByTime(seconds * 1000);
    turn("visible");
    window.dispatchEvent(new Event("focus"));
    vi.advanceTimersByTime(1000);
    return told.join();
  };
  const times = [returnAfter(5), returnAfter(300), returnAfter(5), returnAfter(5, 300), returnAfter(5)];
  expect(times).toEqual(["seen", "seen,aged", "seen", "seen,aged", "seen"]);
});
