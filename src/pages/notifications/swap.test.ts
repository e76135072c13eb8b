/*
 * Tests swapAppointments with a fake platform that answers the swap request and the later reads of
 * the two appointments from a table. The helper turns a case into a pair: the opened appointment
 * or the type of the alert, and whether the offer is still open. Cases with two looks cover a lost
 * answer, where the result has to be found out afterwards.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { fakeKiv, windowStore } from "../../core/testing.ts";
import { swapAppointments } from "./swap.ts";

// Replaces the wait for late requests with one that ends at once, and keeps the module's other
// exports.
vi.mock("../../utilities/pending.ts", async (original) => ({
  ...(await original<object>()),
  lateRequestsArrive: async () => {},
}));

const ACTIVE = 0;
const CANCELLED = 3;
const swap = { resid: "2", replaceable_resid: "1" };

const alert = vi.fn();
const goToPrintReservation = vi.fn();
// Clears the shared mocks, because the helper reads the first recorded call of a case.
beforeEach(() => {
  alert.mockClear();
  goToPrintReservation.mockClear();
});

type Looks = ([kept: number, given: number] | "nothing")[];

/** `looks`: the states of both appointments, each time that they are looked at. */
async function run(answer: object | "exception" | undefined, looks: Looks = []) {
  let reads = 0;
  const KIV = fakeKiv({
    TM: { blockLoading: () => {}, unblockLoading: () => {} },
    getLoggedUserId: () => "1",
    checkAjaxResponse: (checked: object) => checked,
    clearResponseCacheItemsByJsonFn: () => true,
    goToPrintReservation,
    isLoggedIn: () => true,
    localStorage: windowStore({}, "1"),
    ajaxRest: async ({ searchPath }: { searchPath?: string }) => {
      if (!searchPath && answer === "exception") throw undefined;
      if (!searchPath) return answer ?? { result: "ERROR", exception: "NO_ANSWER" };
      // The appointments are read in separate requests, so two reads share one look: reads 0 and 1
      // use the first, reads 2 and 3 the second.
      const look = looks[Math.floor(reads++ / 2)];
      if (!look || look === "nothing") return { result: "ERROR", exception: "NO_ANSWER" };
      // The path tells which appointment is read: one ending in "/2" gets the first number, the
      // other the second. With [0, 3], the offered one is active and the old one cancelled.
      return { result: "OK", return: { is_pending: look[searchPath.endsWith("/2") ? 0 : 1] } };
    },
  });
  KIV.commands.setHandlers({ "KIV:alert": alert });
  const isOnOffer = await swapAppointments(KIV, swap);
  // Opening an appointment outranks an alert, and undefined means that there was no call or no
  // alert type.
  return [goToPrintReservation.mock.calls[0]?.[0] ?? alert.mock.calls[0]?.[0].type, isOnOffer];
}

it.each<[string, object | "exception" | undefined, Looks, string | undefined, boolean?]>([
  ["opens the earlier appointment", { result: "OK", return: "2" }, [], "2"],
  [
    "keeps the old one when the time is taken or no longer kept",
    { result: "ERROR" },
    [[CANCELLED, ACTIVE]],
    "danger",
    false,
  ],
  ["leaves the offer open after a passing failure", "exception", [[ACTIVE, ACTIVE]], undefined],
  ["knows a swap that was made by the tap before", { result: "ERROR" }, [[ACTIVE, CANCELLED]], "2"],
  [
    "finds out that a lost answer was a yes",
    undefined,
    [
      [ACTIVE, ACTIVE],
      [ACTIVE, CANCELLED],
    ],
    "2",
  ],
  [
    "finds out that a request never arrived",
    undefined,
    [
      [ACTIVE, ACTIVE],
      [ACTIVE, ACTIVE],
    ],
    "warning",
  ],
  ["claims nothing when nobody can tell", undefined, ["nothing", "nothing"], "warning"],
])("%s", async (_name, answer, looks, outcome, isOnOffer = true) => {
  expect(await run(answer, looks)).toEqual([outcome, isOnOffer]);
});
