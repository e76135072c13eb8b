import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { announceChange, awaitOutcome, type Outcome } from "../../core/page/outcome.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { history } from "../../screen/index.ts";
import { tellMissingPage, waitForPage } from "../../shell/waiting.ts";
import { type DoctorContact, isClosed, isOpen, loadDoctorContacts, loadOwnIssues, type Read } from "./contacts.ts";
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
export const tellRefused = (outcome: Outcome, answer: ResponseEnvelope | undefined): void => {
  if (answer) outcome.tell({ type: "danger", msg: answer.msg && t(answer.msg) });
};

/** Nobody has asked for what is read again behind the page, so nobody hears why it does not come. */
export const unasked: Outcome = { isHere: () => false, isOurs: () => true, tell() {} };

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
  drawContacts(KIV, app, read.value);
}

function drawContacts(KIV: Kiv, app: TalkDoctorApp, contacts: DoctorContact[]): void {
  const view = new TalkDoctor(KIV, app.title, contacts);
  KIV.mainRegion.show(view);
  app.resources = contacts;
  app.showAgain = async () => {
    const read = await loadDoctorContacts(KIV, unasked);
    if ("value" in read && !view.isDestroyed) drawContacts(KIV, app, read.value);
  };
}

const idsOf = (contacts: readonly DoctorContact[]) =>
  new Set(contacts.flatMap(({ issues }) => issues.map(({ id }) => String(id))));

/** Whether a question whose answer was lost has reached the clinic all the same; or why nobody can tell. */
async function lookForQuestion(
  KIV: Kiv,
  known: Set<string>,
  { resourceid, subject }: Question,
  outcome: Outcome,
): Promise<Read<boolean>> {
  const read = await loadOwnIssues(KIV, resourceid, outcome);
  if (!("value" in read)) return read;
  return { value: read.value.some((issue) => issue.subject === subject && !known.has(String(issue.id))) };
}

export type UnsentQuestion = Record<"resourceid" | "resourceName" | "subject" | "note", string>;

/** The address does not say whom a question is for: only one that was begun before can be gone on with. */
export async function goOnWithQuestion(KIV: Kiv, app: TalkDoctorApp): Promise<void> {
  const question = app.question.read();
  if (!question) {
    KIV.changePage("talk_doctor");
    return;
  }
  const isWaiting = waitForPage(KIV);
  const read = await loadDoctorContacts(KIV);
  if (!isWaiting()) return;
  if ("value" in read) {
    app.resources = read.value;
    startTalk(KIV, app, question);
  } else {
    tellMissing(KIV, read.refusal);
  }
}

export function startTalk(KIV: Kiv, app: TalkDoctorApp, doctor: Doctor): void {
  const writer = KIV.getLoggedUserId();
  const resourceid = String(doctor.resourceid);
  const begun = app.question.read();
  const view = new StartTalk(KIV, doctor, begun?.resourceid === resourceid ? begun : undefined);
  view.on("typed", ({ subject, note }: Pick<Question, "subject" | "note">) => {
    const question = { resourceid, resourceName: doctor.resourceName, subject, note };
    app.question.keep(writer, subject || note ? question : undefined);
  });
  const known = idsOf(app.resources ?? []);
  let isUnsure = false;
  /** `isSent`, or the refusal when the person has not been told of it yet. */
  const send = async (
    question: Question,
    outcome: Outcome,
  ): Promise<{ isSent: boolean; refusal?: ResponseEnvelope }> => {
    if (isUnsure) {
      // An earlier try may have arrived since; as long as nobody can tell, the question is not sent again.
      const earlier = await lookForQuestion(KIV, known, question, outcome);
      if (!("value" in earlier)) return { isSent: false, refusal: earlier.refusal };
      if (earlier.value) return { isSent: true };
    }
    const answer = await startIssue(KIV, question, outcome);
    isUnsure = answer?.exception === NO_ANSWER;
    if (!isUnsure) return { isSent: answer?.result === "OK", refusal: answer };
    const found = await lookForQuestion(KIV, known, question, outcome);
    return { isSent: "value" in found && found.value, refusal: answer };
  };
  view.on("send:issue", async (question: Question) => {
    KIV.execute("KIV:clearAlert");
    KIV.TM.blockLoading();
    const outcome = awaitOutcome(KIV, { about: doctor.resourceName, isShown: () => !view.isDestroyed });
    const { isSent, refusal } = await send(question, outcome);
    if (!view.isDestroyed) KIV.TM.unblockLoading();
    // Another question may have been begun since.
    const begun = isSent ? app.question.read() : undefined;
    if (begun?.subject === question.subject && begun.note === question.note) app.question.keep(writer, undefined);
    // What was typed still stands on the page.
    if (!isSent) tellRefused(outcome, refusal);
    else if (outcome.isHere()) history.leadOn(() => KIV.trigger("talk_doctor:show"));
    else outcome.tell({ type: "success", msg: t("Talk Doctor Sent") });
    if (!outcome.isHere()) announceChange(KIV, "messages");
  });
  KIV.mainRegion.show(view);
  // The form was opened again while its question was on the way: what has been sent stands there no longer.
  app.showAgain = () => {
    if (!view.isDestroyed && !app.question.read()) startTalk(KIV, app, doctor);
  };
}

type Conversations = DoctorContact | { issues: TalkIssue[] };

async function readIssues(KIV: Kiv, app: TalkDoctorApp, resourceid: Id, isWaiting: () => boolean, outcome?: Outcome) {
  if (KIV.isResourceLoggedIn()) {
    const read = await loadOwnIssues(KIV, resourceid, outcome);
    return "value" in read ? { value: { issues: read.value } } : read;
  }
  const read = app.resources?.length ? { value: app.resources } : await loadDoctorContacts(KIV, outcome);
  if (!("value" in read)) return read;
  // Whoever has left the page may have signed out: the next person must not find this list.
  if (isWaiting()) app.resources = read.value;
  return { value: read.value.find(({ machid }) => String(machid) === String(resourceid)) };
}

/** The list as the platform has it now; where it cannot be read, the one at hand with the conversation closed. */
async function readAfterClosing(
  KIV: Kiv,
  app: TalkDoctorApp,
  resourceid: Id,
  id: Id,
  record: Conversations,
  isWaiting: () => boolean,
) {
  const issues = record.issues.map((issue) => (String(issue.id) === String(id) ? { ...issue, status: 0 } : issue));
  const closed = { ...record, issues, status: issues.some(isOpen) };
  const known = (app.resources ?? []).map((one) => (one === record ? { ...one, ...closed } : one));
  app.resources = null;
  const read = await readIssues(KIV, app, resourceid, isWaiting);
  if ("value" in read && read.value) return read.value;
  if (isWaiting()) app.resources = known;
  return closed;
}

export async function showIssuesForResource(KIV: Kiv, app: TalkDoctorApp, resourceid: Id): Promise<void> {
  const isWaiting = waitForPage(KIV);
  const read = await readIssues(KIV, app, resourceid, isWaiting);
  if (!isWaiting()) return;
  if (!("value" in read)) tellMissing(KIV, read.refusal);
  else if (read.value) drawIssues(KIV, app, resourceid, read.value);
  else KIV.changePage("talk_doctor");
}

/** Also after a refusal or a lost answer it may be closed: by this try, or by the other side. */
async function isClosedNow(KIV: Kiv, resourceid: Id, id: Id, outcome: Outcome): Promise<boolean> {
  const read = await loadOwnIssues(KIV, resourceid, outcome);
  return "value" in read && read.value.some((issue) => String(issue.id) === String(id) && isClosed(issue));
}

function drawIssues(KIV: Kiv, app: TalkDoctorApp, resourceid: Id, record: Conversations): void {
  const view = new IssuesForResource(KIV, record);
  const isHere = () => !view.isDestroyed;
  view.on("delete:issue", async (id: Id) => {
    KIV.execute("KIV:clearAlert");
    KIV.TM.blockLoading();
    const about = record.issues.find((issue) => String(issue.id) === String(id))?.subject ?? "";
    const outcome = awaitOutcome(KIV, { about, isShown: isHere });
    const answer = await closeIssue(KIV, id, resourceid, outcome);
    const isDone = answer?.result === "OK" || (answer && (await isClosedNow(KIV, resourceid, id, outcome)));
    const next = isDone && isHere() && (await readAfterClosing(KIV, app, resourceid, id, record, isHere));
    if (isHere()) KIV.TM.unblockLoading();
    if (!isDone) tellRefused(outcome, answer);
    else if (next && isHere()) drawIssues(KIV, app, resourceid, next);
    else outcome.tell({ type: "success", msg: t("Talk Doctor Closed Chat") });
    if (!outcome.isHere()) announceChange(KIV, "messages");
  });
  KIV.mainRegion.show(view);
  app.showAgain = async () => {
    const read = await readIssues(KIV, app, resourceid, isHere, unasked);
    if ("value" in read && read.value && isHere()) drawIssues(KIV, app, resourceid, read.value);
  };
}
