import { beforeEach, expect, it, vi } from "vitest";
import { constants } from "../../core/constants.ts";
import { t } from "../../phrases/translator.ts";
import type { View } from "../../screen/index.ts";
import { shellKiv } from "../../shell/testing.ts";
import { unsentWords } from "../../shell/unsent.ts";
import { showIssuesForResource, startTalk } from "./controller.ts";
import { showIssue } from "./conversation/controller.ts";
import { conversationMessages } from "./conversation/messages.ts";
import type { TalkDoctorApp } from "./index.ts";

const lost = { result: "ERROR", exception: "NO_ANSWER", msg: "The service cannot be reached" };
const ok = (value: unknown = null) => ({ result: "OK", return: value });

let answers: object[] = [];
let sent: string[] = [];
let shown: View | undefined;
const alert = vi.fn();
const { KIV } = shellKiv({
  members: {
    constants,
    isLoggedIn: () => true,
    isResourceLoggedIn: () => false,
    isAdminLoggedIn: () => false,
    getLoggedUserId: () => "1",
    getCurrentPage: () => "talk_doctor",
    checkAjaxResponse: (answer: object) => answer,
    mainRegion: {
      get currentView() {
        return shown;
      },
      show: (view: View) => {
        shown = view;
      },
    },
    ajaxRest: async ({ searchPath, ajax }: { searchPath: string; ajax: { options: { method: string } } }) => {
      sent.push(`${ajax.options.method} ${searchPath}`);
      return answers.shift();
    },
    request: () => ({ fetch: async () => answers.shift(), toJSON: () => [{ machid: "7" }] }),
  },
});
KIV.TM.blockLoading = KIV.TM.unblockLoading = () => {};
KIV.commands.setHandlers({ "KIV:alert": alert, "KIV:clearAlert": () => {} });
const app = (): TalkDoctorApp => ({
  name: "TalkDoctorApp",
  page: "talk_doctor",
  title: "",
  resources: null,
  question: unsentWords(KIV, "first-message"),
});
const writes = () => sent.filter((call) => !call.startsWith("GET")).length;

beforeEach(() => {
  [answers, sent, shown] = [[], [], undefined];
  alert.mockClear();
});

it("sends a message again only when it is known not to have arrived", async () => {
  const issue = { id: "5", status: 1, resource_name: "", notes: [] };
  const messages = conversationMessages(KIV, issue, () => {});
  const note = () => messages.notes[0];
  const arrived = ok({ ...issue, notes: [{ text: "Thank you", senderid: 1, created: "" }] });
  answers = [lost, lost];
  await messages.send("Thank you");
  expect([note()?.status, note()?.isUnsure, writes()]).toEqual([2, true, 1]);
  answers = [lost];
  await messages.sendAgain(note()?.fake_id ?? "");
  expect([note()?.status, writes()]).toEqual([2, 1]);
  answers = [ok(issue), { result: "ERROR", msg: "This conversation is closed." }];
  await messages.sendAgain(note()?.fake_id ?? "");
  expect([note()?.status, writes(), alert.mock.calls.length]).toEqual([2, 2, 1]);
  answers = [arrived];
  await messages.sendAgain(note()?.fake_id ?? "");
  expect([note()?.status, writes()]).toEqual([0, 2]);

  const other = conversationMessages(KIV, issue, () => {});
  answers = [lost, arrived];
  await other.send("Thank you");
  expect([other.notes[0]?.status, writes()]).toEqual([0, 3]);

  // Written once more in place of "Try again".
  const third = conversationMessages(KIV, issue, () => {});
  answers = [{ result: "ERROR", msg: "Not now" }];
  await third.send("Thank you");
  answers = [ok(issue), lost, arrived];
  await third.send("Thank you");
  expect([third.notes.map(({ status }) => status), writes()]).toEqual([[2, 0], 5]);
});

it("asks a question again only when it is known not to have arrived", async () => {
  const isTold = vi.fn();
  KIV.on("talk_doctor:show", isTold);
  startTalk(KIV, app(), { resourceid: "7", resourceName: "" });
  const ask = async (...next: object[]) => {
    answers = next;
    shown?.trigger("send:issue", { resourceid: "7", subject: "Tablets", note: "When?" });
    await vi.waitFor(() => expect(answers).toEqual([]));
    await new Promise((resolve) => setTimeout(resolve));
    return [writes(), isTold.mock.calls.length];
  };
  expect(await ask(lost, lost)).toEqual([1, 0]);
  expect(await ask(lost)).toEqual([1, 0]);
  const arrived = { id: "9", resourceid: "7", subject: "Tablets", status: 1 };
  expect(await ask(ok({ results: [arrived] }))).toEqual([1, 1]);
});

it("keeps no list that arrives after its page was left", async () => {
  const left = app();
  answers = [ok({ results: [{ id: "9", resourceid: "7", status: 1 }] }), ok()];
  const reading = showIssuesForResource(KIV, left, "7");
  shown = {} as View;
  await reading;
  expect(left.resources).toBeNull();
});

it("names the patient to the doctor who writes the answer, and says who wrote what", async () => {
  vi.spyOn(KIV, "isResourceLoggedIn").mockReturnValueOnce(true);
  const notes = [
    { text: "Half a tablet?", senderid: "9", created: "" },
    { text: "A whole one.", senderid: KIV.getLoggedUserId(), created: "" },
  ];
  answers = [
    ok({ id: "5", status: 1, resource_name: "Dr. Marchetti", notes }),
    ok({ results: [4, 5].map((id) => ({ id, user_name: `Patient ${id}` })) }),
  ];
  await showIssue(KIV, "5");
  const page = shown?.render().el;
  expect(page?.querySelector("h1")?.textContent).toBe("Patient 5");
  const messages = [...(page?.querySelectorAll(".qv-chat__message") ?? [])];
  const read = messages.map(({ textContent }) => textContent.replace(/\s+/g, " ").trim());
  expect(read).toEqual([
    expect.stringMatching(/^Patient 5: Half a tablet\?/),
    expect.stringMatching(`^${t("Talk Doctor Own Message")}: A whole one\\.`),
  ]);
});
