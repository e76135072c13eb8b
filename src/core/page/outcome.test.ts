/*
 * Checks whom the outcome of a change still reaches, and in which words, once the person may have
 * moved on. Each case builds a fake app around one sender, starts an outcome there, and only then
 * changes who is signed in or what is shown, so the order matters: the outcome has to exist before
 * the move. The alerts caught by a mock are the evidence, first for a direct `tell`, then for the
 * way through the request layer.
 */
import { expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { answerCheckMembers } from "../requests/answer-check.ts";
import { requestMembers } from "../requests/requests.ts";
import { fakeKiv } from "../testing.ts";
import { noteLeftPage } from "./left-page.ts";
import { awaitOutcome } from "./outcome.ts";

interface Since {
  leaves?: boolean;
  /** Who is signed in by then; 0 is nobody. */
  next?: number;
  isKiosk?: boolean;
}

/**
 * `next` falls back to `sender`, so an empty `Since` means that the same person stays. The fake's
 * methods read `userid` at each call, which lets `goOn` switch the person under an outcome that
 * already exists.
 */
function changing(sender: number, { leaves = false, next = sender, isKiosk = false }: Since) {
  let userid = sender;
  let isStillShown = true;
  const alerts = vi.fn();
  const KIV: Kiv = fakeKiv({
    // A visitor has the number 0 here, which the app sees as `undefined`.
    getLoggedUserId: () => userid || undefined,
    getSessionid: () => String(userid),
    isLoggedIn: () => userid > 0,
    isAdminLoggedIn: () => false,
    isKioskKiv: () => isKiosk,
    log: () => {},
    environment: "production",
    state: { networkReachability: true },
    TM: { unblockLoading: () => {} },
    config: {
      isMobileApp: () => false,
      getAjaxUrl: () => "http://localhost/",
      getAjaxCache: () => false,
      getAjaxExpires: () => false,
      getAjaxWithoutFilters: () => [],
      getAjaxDefaultParams: () => ({}),
      getAjaxServerCache: () => false,
    },
  });
  // The request layer's own members go on top of the fake, so that `ajaxRest` runs its real code.
  Object.assign(KIV, answerCheckMembers(KIV), requestMembers(KIV));
  KIV.commands.setHandlers({ "KIV:alert": alerts });
  const outcome = awaitOutcome(KIV, { about: "Visit <1>", isShown: () => isStillShown });
  return {
    KIV,
    outcome,
    heard: () => alerts.mock.calls.map(([{ msg }]) => msg),
    goOn() {
      // The count of left pages is shared by all cases and never reset; a watcher compares it with
      // the value at its own start, so earlier cases do no harm.
      if (leaves) noteLeftPage();
      userid = next;
    },
    showAnother() {
      isStillShown = false;
    },
  };
}

const NAMED = "Visit &lt;1&gt;: Done";

// Sender, what happens since, whether they are still here, and the messages heard. Sender 7 who
// leaves with no `next` is still 7, so the message comes with the escaped name in front.
it.each<[string, number, Since, boolean, string[]]>([
  ["stays", 7, {}, true, ["Done"]],
  ["has gone on", 7, { leaves: true }, false, [NAMED]],
  ["has signed out", 7, { leaves: true, next: 0 }, false, ["Done"]],
  ["has signed out at a kiosk", 7, { leaves: true, next: 0, isKiosk: true }, false, []],
  ["has made room for somebody else", 7, { leaves: true, next: 8 }, false, []],
  ["is a visitor who stays", 0, {}, true, ["Done"]],
  ["was a visitor before somebody signed in", 0, { next: 8 }, false, []],
])("an outcome finds a person who %s", (_, sender, since, isHere, told) => {
  const { outcome, heard, goOn } = changing(sender, since);
  goOn();
  outcome.tell({ type: "success", msg: "Done" });
  expect([outcome.isHere(), heard()]).toEqual([isHere, told]);
});

// Nobody leaves or signs out here: `isShown` turning false is enough to count as gone.
it("leads nobody on from another record on the same page", () => {
  const { outcome, heard, showAnother } = changing(7, {});
  showAnother();
  outcome.tell({ type: "danger", msg: "Done" });
  expect([outcome.isHere(), heard()]).toEqual([false, [NAMED]]);
});

it.each<[string, ResponseEnvelope | undefined, Since, string[]]>([
  ["an exception", { result: "EXCEPTION", exception: "TOO_LATE", msg: "Done" }, { leaves: true }, [NAMED]],
  ["a lost connection", undefined, { leaves: true }, ["Visit &lt;1&gt;: Service Not Reachable"]],
  ["an exception", { result: "EXCEPTION", exception: "TOO_LATE", msg: "Done" }, { next: 8 }, []],
])("the request layer tells of %s in the same way, of a change by GET too", async (_, answer, since, told) => {
  const { KIV, outcome, heard, goOn } = changing(7, since);
  const ajaxFunction = ({
    success,
    error,
  }: {
    success?: (answer: ResponseEnvelope) => void;
    error?: (f: object) => void;
  }) => {
    // The move comes while the request is under way, before either callback runs.
    goOn();
    if (answer) success?.(answer);
    else error?.({});
  };
  const ajax = { options: { method: "GET" as const } };
  // Only the alerts count here; a rejection left uncaught would make the test run fail.
  KIV.ajaxRest({ fetch_fn: "replace_reservation", ajax, outcome, ajaxFunction }).catch(() => {});
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect(heard()).toEqual(told);
});
