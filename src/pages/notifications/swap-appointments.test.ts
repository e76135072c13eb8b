/*
 * Tests swapAppointments against a fake platform, from the response to the swap request up to what
 * the patient sees. A table gives the swap response and the appointment states that later checks
 * find. runSwap plays them back and returns the opened appointment or the alert type, together
 * with the function's own result.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { createTestWindowStore, fakeKiv } from "../../core/testing.ts";
import { swapAppointments } from "./swap-appointments.ts";

// Ends the wait after a lost response at once, so that cases with two checks run without a delay.
// The module's other exports stay real.
vi.mock("../../utilities/promises.ts", async (original) => ({
  ...(await original<object>()),
  waitAfterLostResponse: async () => {},
}));

const ACTIVE_STATUS = 0;
const CANCELLED_STATUS = 3;
const offer = { resid: "2", replaceable_resid: "1" };

const alert = vi.fn();
const goToPrintReservation = vi.fn();
// The mocks are shared and runSwap reads their first call, which could otherwise come from an
// earlier case.
beforeEach(() => {
  alert.mockClear();
  goToPrintReservation.mockClear();
});

type CheckedStates = ([offeredStatus: number, replacedStatus: number] | "nothing")[];

/**
 * Runs a swap. `checkedStates` contains the states of both appointments for each check of the change tracker, or
 * "nothing" if the platform does not respond.
 */
async function runSwap(swapResponse: object | "exception" | undefined, checkedStates: CheckedStates = []) {
  let requestCount = 0;
  const KIV = fakeKiv({
    TM: { blockLoading: () => {}, unblockLoading: () => {} },
    getLoggedUserId: () => "1",
    isAdminLoggedIn: () => false,
    checkAjaxResponse: (response: object) => response,
    clearResponseCacheItemsByJsonFn: () => true,
    goToPrintReservation,
    isLoggedIn: () => true,
    localStorage: createTestWindowStore({}, "1"),
    ajaxRest: async ({ searchPath }: { searchPath?: string }) => {
      // A request without searchPath is treated as the swap itself, the others as checks of the
      // appointments.
      if (!searchPath && swapResponse === "exception") throw undefined;
      if (!searchPath) return swapResponse ?? { result: "ERROR", exception: "NO_ANSWER" };
      // One request covers both appointments, so a check uses up one entry. When the entries run
      // out, the platform gives no answer.
      const states = checkedStates[requestCount++];
      if (!states || states === "nothing") return { result: "ERROR", exception: "NO_ANSWER" };
      const resids = [offer.resid, offer.replaceable_resid];
      // For [0, 3], appointment "2" gets is_pending 0 and appointment "1" gets 3, which is the
      // picture after a successful swap.
      return { result: "OK", return: states.map((is_pending, position) => ({ resid: resids[position], is_pending })) };
    },
  });
  KIV.commands.setHandlers({ "KIV:alert": alert });
  const isStillOffered = await swapAppointments(KIV, offer);
  // An opened appointment takes precedence over an alert. The first item is undefined if neither
  // was called or the alert has no type.
  return [goToPrintReservation.mock.calls[0]?.[0] ?? alert.mock.calls[0]?.[0].type, isStillOffered];
}

it.each<[string, object | "exception" | undefined, CheckedStates, string | undefined, boolean?]>([
  ["opens the earlier appointment", { result: "OK", return: "2" }, [], "2"],
  [
    "keeps the old appointment if the slot is no longer available",
    { result: "ERROR" },
    [[CANCELLED_STATUS, ACTIVE_STATUS]],
    "danger",
    false,
  ],
  ["keeps the offer after a temporary error", "exception", [[ACTIVE_STATUS, ACTIVE_STATUS]], undefined],
  [
    "recognizes that an earlier tap has already swapped the appointments",
    { result: "ERROR" },
    [[ACTIVE_STATUS, CANCELLED_STATUS]],
    "2",
  ],
  [
    "detects that the swap was successful although the response was lost",
    undefined,
    [
      [ACTIVE_STATUS, ACTIVE_STATUS],
      [ACTIVE_STATUS, CANCELLED_STATUS],
    ],
    "2",
  ],
  [
    "shows a warning if the request has not arrived",
    undefined,
    [
      [ACTIVE_STATUS, ACTIVE_STATUS],
      [ACTIVE_STATUS, ACTIVE_STATUS],
    ],
    "warning",
  ],
  ["shows a warning if the result stays unknown", undefined, ["nothing", "nothing"], "warning"],
])("%s", async (_name, swapResponse, checkedStates, expectedResult, isStillOffered = true) => {
  expect(await runSwap(swapResponse, checkedStates)).toEqual([expectedResult, isStillOffered]);
});
