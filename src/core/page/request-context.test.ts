/*
 * Tests what a person is told about a request after the user, the page or the shown record has
 * changed. `createAppWithContext` takes the request context first, and `applyChanges` then alters
 * the state that the fake app reports, so the order of these two calls is what each case depends
 * on. One table calls `notify` directly, the other sends a request through `ajaxRest` and checks
 * that its error messages follow the same rules.
 */
import { expect, it, vi } from "vitest";
import type { Kiv } from "../kiv.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { createRequestMembers } from "../requests/requests.ts";
import { createResponseCheckMembers } from "../requests/response-check.ts";
import { fakeKiv } from "../testing.ts";
import { markPageAsLeft } from "./page-left-check.ts";
import { createRequestContext } from "./request-context.ts";

/**
 * Omitted fields leave things as they were at sending: same page, same user, no kiosk. `isKiosk`
 * holds from the start and does not change later.
 */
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
  // The fake app's methods read these variables at each call, so a later assignment acts like a
  // sign-in, a sign-out or a change of record.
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
  // Adds the real request and response-check methods to the fake app, so that `ajaxRest` runs its
  // own error handling.
  Object.assign(KIV, createResponseCheckMembers(KIV), createRequestMembers(KIV));
  KIV.commands.setHandlers({ "KIV:alert": showAlert });
  // The angle brackets show whether the name is escaped before it is put in front of a message.
  const requestContext = createRequestContext(KIV, { subjectName: "Visit <1>", isShown: () => isStillShown });
  return {
    KIV,
    requestContext,
    getMessages: () => showAlert.mock.calls.map(([{ msg }]) => msg),
    applyChanges() {
      // The count behind this is never set back, but a check created later starts from the raised
      // count, so one case does not affect the next.
      if (leavesPage) markPageAsLeft();
      userid = nextUserid;
    },
    showOtherRecord() {
      isStillShown = false;
    },
  };
}

const MESSAGE_WITH_NAME = "Visit &lt;1&gt;: Done";

// The columns are the title, the sender's id (0 for a visitor), the changes, the expected
// `isStillOnPage()` and the expected messages. In the last row nobody leaves the page, yet the
// result is false, because user 8 has replaced the visitor.
it.each<[string, number, ChangesBeforeResponse, boolean, string[]]>([
  ["shows the message if the sender is still on the page", 7, {}, true, ["Done"]],
  ["adds the subject's name if the sender has changed the page", 7, { leavesPage: true }, false, [MESSAGE_WITH_NAME]],
  [
    "shows the message without the name if the sender has signed out",
    7,
    { leavesPage: true, nextUserid: 0 },
    false,
    ["Done"],
  ],
  [
    "shows no message if the sender has signed out at a kiosk",
    7,
    { leavesPage: true, nextUserid: 0, isKiosk: true },
    false,
    [],
  ],
  ["shows no message to another user", 7, { leavesPage: true, nextUserid: 8 }, false, []],
  ["shows the message to a visitor who is still on the page", 0, {}, true, ["Done"]],
  ["does not show a visitor's message to a user who has signed in since", 0, { nextUserid: 8 }, false, []],
])("%s", (_, senderId, changes, isStillOnPage, messages) => {
  const { requestContext, getMessages, applyChanges } = createAppWithContext(senderId, changes);
  applyChanges();
  requestContext.notify({ type: "success", msg: "Done" });
  expect([requestContext.isStillOnPage(), getMessages()]).toEqual([isStillOnPage, messages]);
});

it("treats another record on the same page like another page", () => {
  const { requestContext, getMessages, showOtherRecord } = createAppWithContext(7, {});
  showOtherRecord();
  requestContext.notify({ type: "danger", msg: "Done" });
  expect([requestContext.isStillOnPage(), getMessages()]).toEqual([false, [MESSAGE_WITH_NAME]]);
});

// An undefined response stands for a lost connection: the fake transport then calls `error`
// instead of `success`.
it.each<[string, ResponseEnvelope | undefined, ChangesBeforeResponse, string[]]>([
  [
    "an exception with the subject's name",
    { result: "EXCEPTION", exception: "TOO_LATE", msg: "Done" },
    { leavesPage: true },
    [MESSAGE_WITH_NAME],
  ],
  [
    "a lost connection with the subject's name",
    undefined,
    { leavesPage: true },
    ["Visit &lt;1&gt;: Service Not Reachable"],
  ],
  ["no exception to another user", { result: "EXCEPTION", exception: "TOO_LATE", msg: "Done" }, { nextUserid: 8 }, []],
])("a GET request with a request context reports %s", async (_, response, changes, messages) => {
  const { KIV, requestContext, getMessages, applyChanges } = createAppWithContext(7, changes);
  const ajaxFunction = ({
    success,
    error,
  }: {
    success?: (response: ResponseEnvelope) => void;
    error?: (f: object) => void;
  }) => {
    // Runs after the request was sent and before its answer is delivered, which is the moment
    // these cases are about.
    applyChanges();
    if (response) success?.(response);
    else error?.({});
  };
  const ajax = { options: { method: "GET" as const } };
  // Only the messages matter here, and an unhandled rejection would make Vitest fail the run.
  KIV.ajaxRest({ fetch_fn: "replace_reservation", ajax, requestContext, ajaxFunction }).catch(() => {});
  // Gives the promise callbacks of the request time to finish before the messages are read.
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect(getMessages()).toEqual(messages);
});
