/*
 * Draws the pages on which a patient picks a doctor, writes a first question or looks through the
 * conversations with one doctor, and on which a doctor looks through their own conversations. The
 * show functions load data, give up if the person has moved on meanwhile, and then hand over to a
 * function that draws the view and wires its events. Fresh data draws a new view through the same
 * function, so each view is built from one fixed set of data. The loaded contacts are shared
 * through `app.resources`, which spares a request when a doctor's conversations are opened from
 * the list.
 */
import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { makeChange, tellFailure } from "../../core/page/ledger.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { history } from "../../screen/index.ts";
import { keepFresh } from "../../shell/keep-fresh.ts";
import { goToKeptPlace } from "../../shell/list-place.ts";
import { tellMissingPage, waitForPage } from "../../shell/waiting.ts";
import { closedIssue, markOf, newQuestion } from "./changes.ts";
import { type DoctorContact, isOpen, loadDoctorContacts, loadOwnIssues, type Read } from "./contacts.ts";
import type { TalkDoctorApp } from "./index.ts";
import { closeIssue, type Question, startIssue, type TalkIssue, unasked } from "./requests.ts";
import { unsentMessage } from "./unsent-message.ts";
import { TalkDoctor } from "./views/contacts-view.ts";
import { IssuesForResource } from "./views/issues-view.ts";
import { StartTalk } from "./views/start-view.ts";

/**
 * Both a doctor picked for a first question and a kept `UnsentQuestion` fit this shape, so
 * `startTalk` accepts either.
 */
export interface Doctor {
  resourceid: Id;
  resourceName: string;
}

/** A missing answer comes with a text of its own, which nobody has shown yet. */
const tellMissing = (KIV: Kiv, refusal?: ResponseEnvelope) =>
  refusal && tellMissingPage(KIV, { ...refusal, exception: "" });

/**
 * Drops the refusal, so a background read that fails gives undefined and puts no message on the
 * page.
 */
const foundIn = <Value>(read: Read<Value>): Value | undefined => ("value" in read ? read.value : undefined);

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
  app.resources = contacts;
  const read = async () => foundIn(await loadDoctorContacts(KIV, unasked));
  // Drawing again also makes the fresh list the one that the next comparison starts from.
  const show = (fresh: DoctorContact[]) => drawContacts(KIV, app, fresh);
  KIV.mainRegion.show(view, keepFresh(KIV, view, contacts, read, show), true);
}

/**
 * Ids become strings here, because they may arrive as numbers or as text.
 */
const idsOf = (contacts: readonly DoctorContact[]): string[] =>
  contacts.flatMap(({ issues }) => issues.map(({ id }) => String(id)));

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
    // Must be set before `startTalk`, which takes the ids of the existing conversations from it.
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
  // A question kept for another doctor is not filled in here; the form then starts empty.
  const view = new StartTalk(KIV, doctor, begun?.resourceid === resourceid ? begun : undefined);
  const asKept = ({ subject, note }: Pick<Question, "subject" | "note">) => ({
    resourceid,
    resourceName: doctor.resourceName,
    subject,
    note,
  });
  view.on("typed", (typed: Pick<Question, "subject" | "note">) => {
    // Once both fields are empty, the kept question is removed instead of being stored as a blank
    // one.
    app.question.keep(writer, typed.subject || typed.note ? asKept(typed) : undefined);
  });
  // Collected before anything is sent, so a conversation created by this question is not among
  // them.
  const known = idsOf(app.resources ?? []);
  let isSending = false;
  view.on("send:issue", async (question: Question) => {
    KIV.execute("KIV:clearAlert");
    KIV.TM.blockLoading();
    isSending = true;
    // The mark goes into both `matter` and `data`, so two questions to the same doctor with
    // different subjects count as different matters.
    const subject = markOf(question.subject);
    await makeChange(KIV, newQuestion, {
      matter: `question:${resourceid}:${subject}:${markOf(question.note)}`,
      about: doctor.resourceName,
      data: { resourceid, subject, known },
      // If an earlier record of this question turns up, it counts as success and no second
      // conversation is started.
      send: async (outcome, before) => (before ? { result: "OK" } : startIssue(KIV, question, outcome)),
      // Another question may have been begun since.
      onKnown: ({ state }) => state === "made" && app.question.taken(asKept(question)),
      show({ state }, alert, outcome) {
        outcome.tell(alert);
        // The person is led on only if no question is kept any more; one begun meanwhile keeps
        // them on the form.
        if (state === "made" && !app.question.read()) history.leadOn(() => KIV.trigger("talk_doctor:show"));
      },
    });
    isSending = false;
    if (!view.isDestroyed) KIV.TM.unblockLoading();
  });
  KIV.mainRegion.show(view, "never ages");
  // The form was opened again while its question was on the way: what has been sent stands there no longer.
  view.listenTo(KIV, "data:changed", async (data) => {
    // Tested before the reload and again after it, because the person may start typing or leave
    // while the list is loading.
    const isSent = () => !isSending && !view.isDestroyed && !app.question.read();
    const read = data === "messages" && isSent() ? await loadDoctorContacts(KIV, unasked) : undefined;
    if (!read || !("value" in read) || !isSent()) return;
    app.resources = read.value;
    startTalk(KIV, app, doctor);
  });
}

type Conversations = DoctorContact | { issues: TalkIssue[] };

/**
 * A doctor gets a bare list of issues, a patient the whole contact. An empty `app.resources` is
 * loaded again, just like a missing one. The value is undefined if no contact matches the id, and
 * `showIssuesForResource` then goes back to the list.
 */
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

/**
 * Works on copies and derives `status` anew: with two open conversations, closing one leaves it
 * true, and closing the second makes it false.
 */
const withClosed = (record: Conversations, id: Id): Conversations => {
  const issues = record.issues.map((issue) => (String(issue.id) === String(id) ? { ...issue, status: 0 } : issue));
  return { ...record, issues, status: issues.some(isOpen) };
};

export async function showIssuesForResource(KIV: Kiv, app: TalkDoctorApp, resourceid: Id): Promise<void> {
  const isWaiting = waitForPage(KIV);
  const read = await readIssues(KIV, app, resourceid, isWaiting);
  if (!isWaiting()) return;
  if (!("value" in read)) tellMissing(KIV, read.refusal);
  else if (read.value) {
    drawIssues(KIV, app, resourceid, read.value);
    goToKeptPlace(KIV);
  } else KIV.changePage("talk_doctor");
}

function drawIssues(KIV: Kiv, app: TalkDoctorApp, resourceid: Id, record: Conversations): void {
  const view = new IssuesForResource(KIV, record);
  const isHere = () => !view.isDestroyed;
  view.on("delete:issue", async (id: Id) => {
    KIV.execute("KIV:clearAlert");
    KIV.TM.blockLoading();
    await makeChange(KIV, closedIssue, {
      matter: `conversation:${id}`,
      about: record.issues.find((issue) => String(issue.id) === String(id))?.subject ?? "",
      data: { resourceid, id },
      send: (outcome) => closeIssue(KIV, id, resourceid, outcome),
      show: tellFailure,
      onKnown({ state }) {
        if (state !== "made") return;
        unsentMessage(KIV, id).keep(undefined, undefined);
        // Shows the conversation as closed at once, without waiting for another request.
        if (isHere()) drawIssues(KIV, app, resourceid, withClosed(record, id));
      },
    });
    // Asks for the kind of view, not for this one: after a successful close `drawIssues` has
    // already replaced it, so `isHere` would be false although the person is still on the page.
    if (KIV.mainRegion.currentView instanceof IssuesForResource) KIV.TM.unblockLoading();
  });
  const read = async () => {
    // Without this, `readIssues` would return the stored contacts again and a patient's page would
    // not get newer data.
    app.resources = null;
    return foundIn(await readIssues(KIV, app, resourceid, isHere, unasked));
  };
  const show = (fresh: Conversations) => drawIssues(KIV, app, resourceid, fresh);
  KIV.mainRegion.show(view, keepFresh(KIV, view, record, read, show), true);
}
