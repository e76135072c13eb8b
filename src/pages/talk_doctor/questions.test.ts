/*
 * Checks that a message or question whose response was lost is not sent twice, and that lists and
 * conversations are shown correctly. No network is used: each request takes the next entry from
 * `responses`, so a test lists its answers in the exact order in which the code asks for them.
 * `sentRequests` records what was sent through `ajaxRest`, which lets a test tell a mere check
 * (GET) from a real change. `shownView` stands for the page on screen.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { constants } from "../../core/constants.ts";
import type { View } from "../../framework/index.ts";
import { createFreeTextDraft } from "../../shell/free-text-draft.ts";
import { fakeKivWithPageHelpers } from "../../shell/testing.ts";
import { t } from "../../translations/translator.ts";
import { createMessageController } from "./conversation/conversation-messages.ts";
import { showIssue } from "./conversation/show-issue.ts";
import type { TalkDoctorApp } from "./index.ts";
import { showIssuesForResource, startTalk } from "./show-pages.ts";

/**
 * Leaves open whether the request has arrived, unlike an error without `exception`, which the
 * tests use as a clear refusal.
 */
const LOST_RESPONSE = { result: "ERROR", exception: "NO_ANSWER", msg: "The service cannot be reached" };
const createOkResponse = (value: unknown = null) => ({ result: "OK", return: value });

let responses: object[] = [];
let sentRequests: string[] = [];
let shownView: View | undefined;
const alert = vi.fn();
const { KIV } = fakeKivWithPageHelpers({
  members: {
    constants,
    isLoggedIn: () => true,
    isResourceLoggedIn: () => false,
    isAdminLoggedIn: () => false,
    getLoggedUserId: () => "1",
    getCurrentPage: () => "talk_doctor",
    checkAjaxResponse: (response: object) => response,
    mainRegion: {
      // A getter, so that code asking for the current view sees it change when a test assigns
      // `shownView`.
      get currentView() {
        return shownView;
      },
      show: (view: View) => {
        shownView = view;
      },
    },
    ajaxRest: async ({ searchPath, ajax }: { searchPath: string; ajax: { options: { method: string } } }) => {
      sentRequests.push(`${ajax.options.method} ${searchPath}`);
      return responses.shift();
    },
    // Fetching the reservations also uses up one of the `responses`, but is not recorded in
    // `sentRequests`. The list holds one appointment with doctor 7, whatever the response says.
    request: () => ({ fetch: async () => responses.shift(), toJSON: () => [{ machid: "7" }] }),
  },
});
KIV.TM.blockLoading = KIV.TM.unblockLoading = () => {};
KIV.commands.setHandlers({ "KIV:alert": alert, "KIV:clearAlert": () => {} });
const createApp = (): TalkDoctorApp => ({
  name: "TalkDoctorApp",
  page: "talk_doctor",
  title: "",
  resources: null,
  question: createFreeTextDraft(KIV, "first-message"),
});
const countChangeRequests = () => sentRequests.filter((request) => !request.startsWith("GET")).length;

// The tests share one `KIV`, so answers, recorded requests and the view left by one test must not
// reach the next.
beforeEach(() => {
  [responses, sentRequests, shownView] = [[], [], undefined];
  alert.mockClear();
});

it("resends a message only after a check that it has not arrived", async () => {
  const issue = { id: "5", status: 1, resource_name: "", notes: [] };
  const messages = createMessageController(KIV, issue, () => {});
  const getFirstMessage = () => messages.notes[0];
  const arrivedResponse = createOkResponse({ ...issue, notes: [{ text: "Thank you", senderid: 1, created: "" }] });
  // The first answer is for the message itself, the second for the check that follows. With both
  // lost, the message counts as failed and unsure after one change request.
  responses = [LOST_RESPONSE, LOST_RESPONSE];
  await messages.send("Thank you");
  expect([getFirstMessage()?.status, getFirstMessage()?.isUnsure, countChangeRequests()]).toEqual([2, true, 1]);
  // Trying again starts with the check. As long as that gets no answer, nothing is sent and the
  // count stays at 1.
  responses = [LOST_RESPONSE];
  await messages.resend(getFirstMessage()?.fake_id ?? "");
  expect([getFirstMessage()?.status, countChangeRequests()]).toEqual([2, 1]);
  // Now the check shows a conversation without the message, so it is sent a second time. The
  // refusal is final and its reason is shown once.
  responses = [createOkResponse(issue), { result: "ERROR", msg: "This conversation is closed." }];
  await messages.resend(getFirstMessage()?.fake_id ?? "");
  expect([getFirstMessage()?.status, countChangeRequests(), alert.mock.calls.length]).toEqual([2, 2, 1]);
  // The check finds the message, so it becomes delivered without a third change request.
  responses = [arrivedResponse];
  await messages.resend(getFirstMessage()?.fake_id ?? "");
  expect([getFirstMessage()?.status, countChangeRequests()]).toEqual([0, 2]);

  // A new page sends at once. Its response is lost, but the check that follows finds the message,
  // so the user never has to try again.
  const secondPage = createMessageController(KIV, issue, () => {});
  responses = [LOST_RESPONSE, arrivedResponse];
  await secondPage.send("Thank you");
  expect([secondPage.notes[0]?.status, countChangeRequests()]).toEqual([0, 3]);

  // The user types the same text again instead of tapping "Try again".
  const thirdPage = createMessageController(KIV, issue, () => {});
  responses = [{ result: "ERROR", msg: "Not now" }];
  await thirdPage.send("Thank you");
  // After the refusal, the same text is checked for first, then sent, then found by the second
  // check. The refused message stays in the list as failed, hence 2 and 0.
  responses = [createOkResponse(issue), LOST_RESPONSE, arrivedResponse];
  await thirdPage.send("Thank you");
  expect([thirdPage.notes.map(({ status }) => status), countChangeRequests()]).toEqual([[2, 0], 5]);
});

it("resends a question only after a check that it has not arrived", async () => {
  const onListShown = vi.fn();
  // The list of conversations is opened only once the question is known to have arrived, so these
  // calls stand for success.
  KIV.on("talk_doctor:show", onListShown);
  startTalk(KIV, createApp(), { resourceid: "7", resourceName: "" });
  const sendQuestion = async (...nextResponses: object[]) => {
    responses = nextResponses;
    shownView?.trigger("send:issue", { resourceid: "7", subject: "Tablets", note: "When?" });
    // `trigger` returns no promise to wait for. An empty queue shows that the last answer was
    // taken, and the timeout lets the code that handles it finish.
    await vi.waitFor(() => expect(responses).toEqual([]));
    await new Promise((resolve) => setTimeout(resolve));
    return [countChangeRequests(), onListShown.mock.calls.length];
  };
  expect(await sendQuestion(LOST_RESPONSE, LOST_RESPONSE)).toEqual([1, 0]);
  expect(await sendQuestion(LOST_RESPONSE)).toEqual([1, 0]);
  const arrivedIssue = { id: "9", resourceid: "7", subject: "Tablets", status: 1 };
  // The check finds a conversation with the same doctor and subject. The list opens, and the count
  // of change requests stays at 1.
  expect(await sendQuestion(createOkResponse({ results: [arrivedIssue] }))).toEqual([1, 1]);
});

it("does not store a list that arrives after the user has left the page", async () => {
  const leftApp = createApp();
  responses = [createOkResponse({ results: [{ id: "9", resourceid: "7", status: 1 }] }), createOkResponse()];
  const isLoaded = showIssuesForResource(KIV, leftApp, "7");
  // Puts another view on screen while the requests are still running, as if the user had gone
  // elsewhere.
  shownView = {} as View;
  await isLoaded;
  expect(leftApp.resources).toBeNull();
});

it("shows a doctor the patient's name and the writer of each message", async () => {
  // Only the first call answers true. Later calls see a patient again.
  vi.spyOn(KIV, "isResourceLoggedIn").mockReturnValueOnce(true);
  const notes = [
    { text: "Half a tablet?", senderid: "9", created: "" },
    { text: "A whole one.", senderid: KIV.getLoggedUserId(), created: "" },
  ];
  // Both requests start together, the conversation first, so its answer must come first in the
  // queue. The list has the ids as numbers, and 5 must still match "5".
  responses = [
    createOkResponse({ id: "5", status: 1, resource_name: "Dr. Marchetti", notes }),
    createOkResponse({ results: [4, 5].map((id) => ({ id, user_name: `Patient ${id}` })) }),
  ];
  await showIssue(KIV, "5");
  const page = shownView?.render().el;
  expect(page?.querySelector("h1")?.textContent).toBe("Patient 5");
  const messages = [...(page?.querySelectorAll(".qv-chat__message") ?? [])];
  const texts = messages.map(({ textContent }) => textContent.replace(/\s+/g, " ").trim());
  expect(texts).toEqual([
    expect.stringMatching(/^Patient 5: Half a tablet\?/),
    expect.stringMatching(`^${t("Talk Doctor Own Message")}: A whole one\\.`),
  ]);
});
