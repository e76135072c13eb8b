import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { tellMissingPage, waitForPage } from "../../shell/waiting.ts";
import { type DoctorContact, isOpen, loadDoctorContacts, loadOwnIssues } from "./contacts.ts";
import type { TalkDoctorApp } from "./index.ts";
import { closeIssue, type Question, startIssue, type TalkIssue } from "./requests.ts";
import { TalkDoctor } from "./views/contacts-view.ts";
import { IssuesForResource } from "./views/issues-view.ts";
import { StartTalk } from "./views/start-view.ts";

export interface Doctor {
  resourceid: Id;
  resourceName: string;
}

/** The platform's reason may be a text or the key of one. */
export const tellRefused = (KIV: Kiv, answer: ResponseEnvelope | undefined): void => {
  if (answer) KIV.execute("KIV:alert", { type: "danger", msg: answer.msg && t(answer.msg) });
};

/** A missing answer comes with a text of its own, which nobody has shown yet. */
const tellMissing = (KIV: Kiv, refusal?: ResponseEnvelope) =>
  refusal && tellMissingPage(KIV, { ...refusal, exception: "" });

export async function showContacts(KIV: Kiv, app: TalkDoctorApp): Promise<void> {
  const isWaiting = waitForPage(KIV);
  const read = await loadDoctorContacts(KIV);
  if (!isWaiting()) return;
  if (!("value" in read)) {
    tellMissing(KIV, read.refusal);
    return;
  }
  app.resources = read.value;
  KIV.mainRegion.show(new TalkDoctor(KIV, app.title, read.value));
}

const idsOf = (contacts: readonly DoctorContact[]) =>
  new Set(contacts.flatMap(({ issues }) => issues.map(({ id }) => String(id))));

/** Whether a question whose answer was lost has reached the clinic all the same. */
async function hasArrived(KIV: Kiv, app: TalkDoctorApp, { resourceid, subject }: Question): Promise<boolean> {
  const known = idsOf(app.resources ?? []);
  const read = await loadOwnIssues(KIV, resourceid);
  return "value" in read && read.value.some((issue) => issue.subject === subject && !known.has(String(issue.id)));
}

export function startTalk(KIV: Kiv, app: TalkDoctorApp, doctor?: Doctor): void {
  if (!doctor) {
    KIV.changePage("talk_doctor");
    return;
  }
  const view = new StartTalk(KIV, doctor);
  let isUnsure = false;
  view.on("send:issue", async (question: Question) => {
    KIV.TM.blockLoading();
    // A try without an answer may have arrived since.
    let isSent = isUnsure && (await hasArrived(KIV, app, question));
    const answer = isSent ? undefined : await startIssue(KIV, question);
    isUnsure = answer?.exception === NO_ANSWER;
    isSent ||= answer?.result === "OK" || (isUnsure && (await hasArrived(KIV, app, question)));
    if (view.isDestroyed) return;
    KIV.TM.unblockLoading();
    // What was typed still stands on the page.
    if (isSent) KIV.trigger("talk_doctor:show");
    else tellRefused(KIV, answer);
  });
  KIV.mainRegion.show(view);
}

type Conversations = DoctorContact | { issues: TalkIssue[] };

async function readIssues(KIV: Kiv, app: TalkDoctorApp, resourceid: Id) {
  if (KIV.isResourceLoggedIn()) {
    const read = await loadOwnIssues(KIV, resourceid);
    return "value" in read ? { value: { issues: read.value } } : read;
  }
  const read = app.resources?.length ? { value: app.resources } : await loadDoctorContacts(KIV);
  if (!("value" in read)) return read;
  app.resources = read.value;
  return { value: read.value.find(({ machid }) => String(machid) === String(resourceid)) };
}

/** The list as the platform has it now; where it cannot be read, the one at hand with the conversation closed. */
async function readAfterClosing(KIV: Kiv, app: TalkDoctorApp, resourceid: Id, id: Id, record: Conversations) {
  const issues = record.issues.map((issue) => (String(issue.id) === String(id) ? { ...issue, status: 0 } : issue));
  const closed = { ...record, issues, status: issues.some(isOpen) };
  const known = (app.resources ?? []).map((one) => (one === record ? { ...one, ...closed } : one));
  app.resources = null;
  const read = await readIssues(KIV, app, resourceid);
  if ("value" in read && read.value) return read.value;
  app.resources = known;
  return closed;
}

export async function showIssuesForResource(KIV: Kiv, app: TalkDoctorApp, resourceid: Id): Promise<void> {
  const isWaiting = waitForPage(KIV);
  const read = await readIssues(KIV, app, resourceid);
  if (!isWaiting()) return;
  if (!("value" in read)) tellMissing(KIV, read.refusal);
  else if (read.value) drawIssues(KIV, app, resourceid, read.value);
  else KIV.changePage("talk_doctor");
}

function drawIssues(KIV: Kiv, app: TalkDoctorApp, resourceid: Id, record: Conversations): void {
  const view = new IssuesForResource(KIV, record);
  view.on("delete:issue", async (id: Id) => {
    KIV.TM.blockLoading();
    const answer = await closeIssue(KIV, id, resourceid);
    const next = answer?.result === "OK" ? await readAfterClosing(KIV, app, resourceid, id, record) : undefined;
    if (view.isDestroyed) return;
    KIV.TM.unblockLoading();
    if (next) drawIssues(KIV, app, resourceid, next);
    else tellRefused(KIV, answer);
  });
  KIV.mainRegion.show(view);
}
