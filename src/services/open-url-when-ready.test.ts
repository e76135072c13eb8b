/*
 * Checks where a URL ends up that is known only after the click: in the window opened in advance,
 * in place of the app, or in the phone's browser. The fake `window.open` succeeds only while
 * `runDuringClick` runs and new windows are allowed, so the tests fail if the window is opened too
 * late.
 */
import { beforeEach, expect, test, vi } from "vitest";
import * as leavePageModule from "../core/navigation/leave-page.ts";
import { fakeKiv } from "../core/testing.ts";
import { openUrlWhenReady } from "./open-url-when-ready.ts";

const DOCUMENT_URL = "https://clinic.example/letter.pdf";
let isDuringClick = false;
let allowsNewWindows = true;
const openInSystem = vi.fn();
const KIV = fakeKiv({ bridge: { openInSystem } });
const openedWindow = { document: { body: {} }, location: { replace: vi.fn() }, close: vi.fn() };

/** Runs the action as during a click, because browsers only allow new windows then. */
function runDuringClick<Result>(action: () => Result): Result {
  isDuringClick = true;
  try {
    // An async action returns its promise at its first `await`, so the click is over before the
    // URL arrives.
    return action();
  } finally {
    isDuringClick = false;
  }
}

beforeEach(() => {
  allowsNewWindows = true;
  // The phone case sets this global, which would otherwise carry over into the next test.
  window.KIV_globals = undefined;
  vi.clearAllMocks();
  vi.spyOn(leavePageModule, "openUrlInThisWindow").mockReturnValue();
  vi.spyOn(window, "open").mockImplementation(() =>
    isDuringClick && allowsNewWindows ? (openedWindow as never) : null,
  );
});

const resolveLater = async (url?: string) => {
  await new Promise((resolve) => setTimeout(resolve));
  return url;
};

test.each([
  ["opens in the window that the click has opened", () => {}, "window"],
  ["opens in place of the app if the browser blocks new windows", () => (allowsNewWindows = false), "place"],
  ["opens in the phone's browser", () => (window.KIV_globals = { fromMobileApp: true }), "phone"],
])("a URL that is loaded after the click %s", async (_case, prepare, expected) => {
  prepare();
  expect(await runDuringClick(() => openUrlWhenReady(KIV, () => resolveLater(DOCUMENT_URL)))).toBe(true);
  const mocks = {
    window: openedWindow.location.replace,
    place: vi.mocked(leavePageModule.openUrlInThisWindow),
    phone: openInSystem,
  };
  // Pairs each call with its target, so one comparison proves both that the right target got the
  // URL and that no other was used.
  const calls = Object.entries(mocks).flatMap(([target, { mock }]) => mock.calls.map(([url]) => [target, url]));
  expect(calls).toEqual([[expected, DOCUMENT_URL]]);
});

test("closes the empty window if there is no URL", async () => {
  expect(await runDuringClick(() => openUrlWhenReady(KIV, () => resolveLater()))).toBe(false);
  await expect(runDuringClick(() => openUrlWhenReady(KIV, () => Promise.reject(new Error("offline"))))).rejects.toThrow(
    "offline",
  );
  // One close for the missing URL and one for the rejected request.
  expect(openedWindow.close).toHaveBeenCalledTimes(2);
  expect(openedWindow.location.replace).not.toHaveBeenCalled();
});
