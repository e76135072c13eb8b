import { expect, it, vi } from "vitest";
import type { Kiv } from "../kiv.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { createRequestMembers } from "../requests/requests.ts";
import { createResponseCheckMembers } from "../requests/response-check.ts";
import { fakeKiv } from "../testing.ts";
import { markPageAsLeft } from "./page-left-check.ts";
import { createRequestContext } from "./request-context.ts";

interface ChangesBeforeResponse {
  leavesPage?: boolean;
  /** The user who is signed in when the response arrives; 0 for no one. */
  nextUserid?: number;
  isKiosk?: boolean;
}

function createAppWithContext(
  senderId: number,
  { leavesPage = false, nextUserid = senderId, isKiosk = false }: ChangesBeforeResponse,
) {
  let userid = senderId;
  let isStillShown = true;
  const showAlert = vi.fn();
  const KIV: Kiv = fakeKiv({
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
  Object.assign(KIV, createResponseCheckMembers(KIV), createRequestMembers(KIV));
  KIV.commands.setHandlers({ "KIV:alert": showAlert });
  const requestContext = createRequestContext(KIV, { subjectName: "Visit <1>", isShown: () => isStillShown });
  return {
    KIV,
    requestContext,
    getMessages: () => showAlert.mock.calls.map(([{ msg }]) => msg),
    applyChanges() {
      if (leavesPage) markPageAsLeft();
      userid = nextUserid;
    },
    showOtherRecord() {
      isStillShown = false;
    },
  };
}

const MESSAGE_WITH_NAME = "Visit &lt;1&gt;: Done";

it.each<[string, number, ChangesBeforeResponse, boolean, string[]]>([
  ["is still on the page", 7, {}, true, ["Done"]],
  ["has changed the page", 7, { leavesPage: true }, false, [MESSAGE_WITH_NAME]],
  ["has signed out", 7, { leavesPage: true, nextUserid: 0 }, false, ["Done"]],
  ["has signed out at a kiosk", 7, { leavesPage: true, nextUserid: 0, isKiosk: true }, false, []],
  ["was replaced by another user", 7, { leavesPage: true, nextUserid: 8 }, false, []],
  ["is not signed in and still on the page", 0, {}, true, ["Done"]],
  ["was not signed in before another user came", 0, { nextUserid: 8 }, false, []],
])("shows the right message if the sender %s", (_, senderId, changes, isStillOnPage, messages) => {
  const { requestContext, getMessages, applyChanges } = createAppWithContext(senderId, changes);
  applyChanges();
  requestContext.notify({ type: "success", msg: "Done" });
  expect([requestContext.isStillOnPage(), getMessages()]).toEqual([isStillOnPage, messages]);
});

it("does not redirect from another record on the same page", () => {
  const { requestContext, getMessages, showOtherRecord } = createAppWithContext(7, {});
  showOtherRecord();
  requestContext.notify({ type: "danger", msg: "Done" });
  expect([requestContext.isStillOnPage(), getMessages()]).toEqual([false, [MESSAGE_WITH_NAME]]);
});

it.each<[string, ResponseEnvelope | undefined, ChangesBeforeResponse, string[]]>([
  [
    "an exception",
    { result: "EXCEPTION", exception: "TOO_LATE", msg: "Done" },
    { leavesPage: true },
    [MESSAGE_WITH_NAME],
  ],
  ["a lost connection", undefined, { leavesPage: true }, ["Visit &lt;1&gt;: Service Not Reachable"]],
  ["an exception", { result: "EXCEPTION", exception: "TOO_LATE", msg: "Done" }, { nextUserid: 8 }, []],
])(
  "the request layer reports %s through the request context, also for GET requests",
  async (_, response, changes, messages) => {
    const { KIV, requestContext, getMessages, applyChanges } = createAppWithContext(7, changes);
    const ajaxFunction = ({
      success,
      error,
    }: {
      success?: (response: ResponseEnvelope) => void;
      error?: (f: object) => void;
    }) => {
      applyChanges();
      if (response) success?.(response);
      else error?.({});
    };
    const ajax = { options: { method: "GET" as const } };
    KIV.ajaxRest({ fetch_fn: "replace_reservation", ajax, requestContext, ajaxFunction }).catch(() => {});
    await new Promise((resolve) => setTimeout(resolve, 5));
    expect(getMessages()).toEqual(messages);
  },
);
