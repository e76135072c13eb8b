/*
 * Runs `showLateScreen` through failures of loading and of drawing, with the person staying or
 * leaving, and counts how often the failure page appears.
 */
import { expect, it, vi } from "vitest";
import * as pageProblem from "../core/navigation/page-problem.ts";
import { noteLeftPage } from "../core/page/left-page.ts";
import { fakeKiv } from "../core/testing.ts";
import { showLateScreen } from "./late-screen.ts";

const broken = () => Promise.reject(new Error("broken"));
const drawn = () => {};

it.each([
  ["whose code does not come", broken, drawn, false, 1],
  ["that cannot be shown", async () => {}, broken, false, 1],
  ["that arrives after its person has left", async () => {}, broken, true, 0],
  ["that fails after its person has left", broken, drawn, true, 0],
])("a screen %s never leaves its spinner, nor covers the next page", async (_what, load, draw, leaves, problems) => {
  // The spy is reset for each row, so that calls from earlier rows do not count.
  const failedPage = vi.spyOn(pageProblem, "showFailedPage").mockReset().mockImplementation(drawn);
  const KIV = fakeKiv({
    getCurrentPage: () => "reservations",
    getCurrentRoute: () => "reservations",
    TM: { blockLoading: drawn },
    retryLoad: (code: () => unknown) => code(),
    log: drawn,
  });
  const show = vi.fn(draw);
  const shown = showLateScreen(KIV, load, show);
  // The call above has run up to its first `await` by now, so its watch on the page has begun and
  // this leave falls between loading and showing.
  if (leaves) noteLeftPage();
  await shown;
  expect(failedPage).toHaveBeenCalledTimes(problems);
  if (leaves) expect(show).not.toHaveBeenCalled();
});
