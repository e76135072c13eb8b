/*
 * Checks how a failed page and the alert of its failed request combine into one explanation.
 * explainProblem keeps the alert's text in a module variable until the next timer turn, and
 * showFailedPage prefers that text to its general one. That variable outlives a test, whereas the
 * regions, the alert spy's calls and KIV start afresh each time.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { Region, View } from "../../screen/index.ts";
import type { AlertOptions } from "../page/commands.ts";
import { fakeKiv } from "../testing.ts";
import { explainProblem, showFailedPage } from "./page-problem.ts";

const clearAlert = vi.fn();
let KIV = fakeKiv();

beforeEach(() => {
  clearAlert.mockClear();
  document.body.innerHTML = "<main id='main-region'></main><div id='alert-region'></div>";
  window.KIV_globals = {};
  KIV = fakeKiv({
    TM: { unblockLoading: () => {} },
    mainRegion: new Region("#main-region"),
    alertRegion: new Region("#alert-region"),
    // The same page that fail() passes, so the problem page offers only the retry and no way to
    // the start page.
    getFirstActivePage: () => ({ page: "reservations", route: "" }),
  });
  KIV.commands.setHandler("KIV:clearAlert", clearAlert);
  KIV.mainRegion.show(new View(), "never ages");
});

const fail = () => showFailedPage(KIV, "reservations", "reservations");
const why = () => document.querySelector("[data-e2eid='page-problem'] p")?.textContent;
const alert: AlertOptions = { type: "danger", msg: "It&#39;s <b>late</b>" };

test("a page that fails says why itself, whether its request speaks before it or after", async () => {
  expect(explainProblem(KIV, alert)).toBe(false);
  fail();
  expect([why(), clearAlert.mock.calls.length]).toEqual(["It's late", 1]);
  expect(explainProblem(KIV, { ...alert, msg: "Closed" })).toBe(true);
  expect(why()).toBe("Closed");
  // Whoever has sent the request gives up, too.
  fail();
  expect(why()).toBe("Closed");
  // Timers run in order, so this one ends after those that empty the kept text; otherwise "Closed"
  // would reach the next test.
  await new Promise((resolve) => setTimeout(resolve));
});

test("nobody is told to look at a connection that is back", () => {
  const online = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false);
  fail();
  expect(why()).toBe("Network Down");
  online.mockRestore();
  // The listener compares the shown text with the "Network Down" phrase and does not read
  // navigator.onLine.
  window.dispatchEvent(new Event("online"));
  expect(why()).toBe("Page Failed Text");
});

test.each<[string, AlertOptions]>([
  ["has a link", { ...alert, msg: "<a href='#x'>Call</a>" }],
  ["is about another page", { ...alert, isOfLeftPage: true }],
  ["is good news", { ...alert, type: "success" }],
  ["stood there before", alert],
])("leaves alone what %s", async (what, told) => {
  explainProblem(KIV, told);
  // Lets the timer empty the kept text, so the alert no longer counts as the reason.
  if (what === "stood there before") await new Promise((resolve) => setTimeout(resolve));
  fail();
  expect([why(), clearAlert.mock.calls.length]).toEqual(["Page Failed Text", 0]);
});
