/*
 * Loads the contacts and conversations, shows them or the question form in the main region, and
 * handles the events that these views trigger. The page loads share one order: show the loading
 * state, await the data, stop if the user has left, then show the view, an error or another page.
 * `app.resources` holds the contact list between pages: the conversation list reuses it, and the
 * form takes from it the ids of the conversations that already exist. A list is renewed by
 * rendering a new view with the new data, not by changing the old one.
 */
import type { Kiv } from "../../core/kiv.ts";
import { notifyIfFailed, submitChange } from "../../core/page/change-tracker.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import type { Id, ResponseEnvelope } from "../../core/platform-data.ts";
import { appRouter } from "../../framework/index.ts";
import { restoreListPosition } from "../../shell/list-position.ts";
import { showPageLoadError, showPageLoading } from "../../shell/page-loading.ts";
import { createTemplatePageRefresh } from "../../shell/template-page-refresh.ts";
import { closedIssueChange, hashText, newQuestionChange } from "./changes.ts";
import {
  type DoctorContact,
  fetchDoctorIssues,
  isIssueOpen,
  type LoadResult,
  loadDoctorContacts,
} from "./doctor-contacts.ts";
import type { TalkDoctorApp } from "./index.ts";
import { createMessageDraft } from "./message-draft.ts";
import { closeIssue, type NewQuestion, sendNewQuestion, silentRequestContext, type TalkIssue } from "./requests.ts";
import { TalkDoctor } from "./views/contacts-view.ts";
import { IssuesForResource } from "./views/issues-view.ts";
import { StartTalk } from "./views/question-form-view.ts";

export interface Doctor {
  resourceid: Id;
  resourceName: string;
}

/**
 * Shows the error on the page, unless the user has already seen it (`refusal` is undefined). Removes `exception`,
 * because `showPageLoadError` would otherwise show no text for a missing response.
 */
const showLoadError = (KIV: Kiv, refusal?: ResponseEnvelope) =>
  refusal && showPageLoadError(KIV, { ...refusal, exception: "" });

/**
 * Turns a failed load into undefined and drops the refusal, so a failed background refresh has no
 * error to show.
 */
const getLoadedValue = <Value>(result: LoadResult<Value>): Value | undefined =>
  "value" in result ? result.value : undefined;

export async function showContacts(KIV: Kiv, app: TalkDoctorApp): Promise<void> {
  const isStillLoading = showPageLoading(KIV);
  const result = await loadDoctorContacts(KIV);
  // Without this check, a late response would replace the page that the user has opened in the
  // meantime.
  if (!isStillLoading()) return;
  if (!("value" in result)) {
    showLoadError(KIV, result.refusal);
    return;
  }
  renderContacts(KIV, app, result.value);
}

/**
 * Calls itself when a refresh brings new contacts, so `app.resources` and the visible list change
 * together.
 */
function renderContacts(KIV: Kiv, app: TalkDoctorApp, contacts: DoctorContact[]): void {
  const view = new TalkDoctor(KIV, app.title, contacts);
  app.resources = contacts;
  const fetchContacts = async () => getLoadedValue(await loadDoctorContacts(KIV, silentRequestContext));
  const showNewContacts = (newContacts: DoctorContact[]) => renderContacts(KIV, app, newContacts);
  KIV.mainRegion.show(view, createTemplatePageRefresh(KIV, view, contacts, fetchContacts, showNewContacts), true);
}

/**
 * Collects the ids of all doctors' conversations as text. Doctors with conversations 5, 6 and 9
 * between them give "5", "6" and "9".
 */
const getIssueIds = (contacts: readonly DoctorContact[]): string[] =>
  contacts.flatMap(({ issues }) => issues.map(({ id }) => String(id)));

/**
 * Opens the form with the saved draft of a question. Without a draft it redirects to the list, because the URL does not
 * say which doctor the question is for.
 */
export async function continueQuestionDraft(KIV: Kiv, app: TalkDoctorApp): Promise<void> {
  const draft = app.question.load();
  if (!draft) {
    KIV.changePage("talk_doctor");
    return;
  }
  const isStillLoading = showPageLoading(KIV);
  const result = await loadDoctorContacts(KIV);
  if (!isStillLoading()) return;
  if ("value" in result) {
    // Has to be set before `startTalk`, which reads the known conversation ids from it.
    app.resources = result.value;
    startTalk(KIV, app, draft);
  } else {
    showLoadError(KIV, result.refusal);
  }
}

export function startTalk(KIV: Kiv, app: TalkDoctorApp, doctor: Doctor): void {
  // Read once when the form opens, so later saves pass the same user even if somebody else signs
  // in meanwhile.
  const writerId = KIV.getLoggedUserId();
  const resourceid = String(doctor.resourceid);
  const savedDraft = app.question.load();
  // A draft fills the form only if it was written to this doctor. Drafts are saved with the
  // doctor's id as text, hence the comparison with the converted id.
  const view = new StartTalk(KIV, doctor, savedDraft?.resourceid === resourceid ? savedDraft : undefined);
  view.on("typed", ({ subject, note }: Pick<NewQuestion, "subject" | "note">) => {
    const draft = { resourceid, resourceName: doctor.resourceName, subject, note };
    // Only two empty fields count as no draft. A single character in either one, even a space, is
    // kept.
    app.question.save(writerId, subject || note ? draft : undefined);
  });
  // Snapshot from the time the form opened. It is empty if no contacts have been loaded yet.
  const knownIssueIds = getIssueIds(app.resources ?? []);
  let isSending = false;
  view.on("send:issue", async (question: NewQuestion) => {
    KIV.execute("KIV:clearAlert");
    KIV.TM.blockLoading();
    isSending = true;
    // The hashes stand in the change's key and data in place of the texts, so the same question to
    // the same doctor gets the same key.
    const [subjectHash, noteHash] = [hashText(question.subject), hashText(question.note)];
    await submitChange(KIV, newQuestionChange, {
      subject: `question:${resourceid}:${subjectHash}:${noteHash}`,
      subjectName: doctor.resourceName,
      data: { resourceid, subjectHash, noteHash, knownIssueIds },
      // If there is a previous record, the question is not posted again, and an OK result takes
      // the place of the response.
      send: async (requestContext, previousRecord) =>
        previousRecord ? { result: "OK" } : sendNewQuestion(KIV, question, requestContext),
      show({ state }, alert, requestContext) {
        requestContext.notify(alert);
        // A draft that still exists at this point keeps the user on the form, so that its text is
        // not lost from view.
        if (state === "made" && !app.question.load()) appRouter.runWithRedirects(() => KIV.trigger("talk_doctor:show"));
      },
    });
    // Stays true until the change is settled, so that the `data:changed` listener below does not
    // replace a form that is still sending.
    isSending = false;
    if (!view.isDestroyed) KIV.TM.unblockLoading();
  });
  KIV.mainRegion.show(view, "never ages");
  // Replaces the form with an empty one after its question has arrived. This is necessary if the form was opened again
  // while the question was being sent.
  view.listenTo(KIV, "data:changed", async (data) => {
    // Evaluated before the request and again after it, because the user may type, send or leave
    // while the contacts load.
    const wasSentFromEarlierForm = () => !isSending && !view.isDestroyed && !app.question.load();
    const result =
      data === "messages" && wasSentFromEarlierForm() ? await loadDoctorContacts(KIV, silentRequestContext) : undefined;
    if (!result || !("value" in result) || !wasSentFromEarlierForm()) return;
    app.resources = result.value;
    startTalk(KIV, app, doctor);
  });
}

/**
 * A patient's page has the whole contact, a signed-in doctor's page only conversations.
 * `IssuesForResource` tells them apart by the properties that exist.
 */
type DoctorIssues = DoctorContact | { issues: TalkIssue[] };

/**
 * Distinguishes two kinds of missing data: a result without `value` means that the load failed,
 * while a `value` of undefined means that the patient's contacts do not include this doctor.
 */
async function loadIssuesPageData(
  KIV: Kiv,
  app: TalkDoctorApp,
  resourceid: Id,
  isStillLoading: () => boolean,
  requestContext?: RequestContext,
) {
  if (KIV.isResourceLoggedIn()) {
    const result = await fetchDoctorIssues(KIV, resourceid, requestContext);
    return "value" in result ? { value: { issues: result.value } } : result;
  }
  // A list that is null or empty is requested again. Only a list with contacts is reused.
  const result = app.resources?.length ? { value: app.resources } : await loadDoctorContacts(KIV, requestContext);
  if (!("value" in result)) return result;
  // Stores the list only while the user is on the page, because somebody else may have signed in after that.
  if (isStillLoading()) app.resources = result.value;
  return { value: result.value.find(({ machid }) => String(machid) === String(resourceid)) };
}

/**
 * Works on copies, so the record of the view that is still shown stays unchanged. If 5 is open and
 * 6 is closed, closing 5 leaves no open conversation and `status` becomes false.
 */
const createRecordWithClosedIssue = (record: DoctorIssues, id: Id): DoctorIssues => {
  const issues = record.issues.map((issue) => (String(issue.id) === String(id) ? { ...issue, status: 0 } : issue));
  return { ...record, issues, status: issues.some(isIssueOpen) };
};

export async function showIssuesForResource(KIV: Kiv, app: TalkDoctorApp, resourceid: Id): Promise<void> {
  const isStillLoading = showPageLoading(KIV);
  const result = await loadIssuesPageData(KIV, app, resourceid, isStillLoading);
  if (!isStillLoading()) return;
  if (!("value" in result)) showLoadError(KIV, result.refusal);
  else if (result.value) {
    renderIssues(KIV, app, resourceid, result.value);
    // Comes after rendering, because the position can only be restored once the list is there.
    restoreListPosition(KIV);
  } else KIV.changePage("talk_doctor");
}

/**
 * Shows the list and replaces it by calling itself, both after a conversation was closed and after
 * a refresh with new data.
 */
function renderIssues(KIV: Kiv, app: TalkDoctorApp, resourceid: Id, record: DoctorIssues): void {
  const view = new IssuesForResource(KIV, record);
  const isStillShown = () => !view.isDestroyed;
  view.on("delete:issue", async (id: Id) => {
    KIV.execute("KIV:clearAlert");
    KIV.TM.blockLoading();
    await submitChange(KIV, closedIssueChange, {
      subject: `conversation:${id}`,
      subjectName: record.issues.find((issue) => String(issue.id) === String(id))?.subject ?? "",
      data: { resourceid, id },
      send: (requestContext) => closeIssue(KIV, id, resourceid, requestContext),
      show: notifyIfFailed,
      onOutcomeKnown({ state }) {
        if (state !== "made") return;
        // The draft of a closed conversation is cleared even if the user has left the list. Only
        // the new rendering depends on the view.
        createMessageDraft(KIV, id).save(undefined, undefined);
        if (isStillShown()) renderIssues(KIV, app, resourceid, createRecordWithClosedIssue(record, id));
      },
    });
    // Tests the region's current view, not `view`: closing a conversation renders a new list,
    // which destroys `view` but still needs to be unblocked.
    if (KIV.mainRegion.currentView instanceof IssuesForResource) KIV.TM.unblockLoading();
  });
  const fetchIssuesAgain = async () => {
    // Without this, `loadIssuesPageData` would return the stored contacts again and a patient's
    // refresh would never see new messages.
    app.resources = null;
    return getLoadedValue(await loadIssuesPageData(KIV, app, resourceid, isStillShown, silentRequestContext));
  };
  const showNewIssues = (newRecord: DoctorIssues) => renderIssues(KIV, app, resourceid, newRecord);
  KIV.mainRegion.show(view, createTemplatePageRefresh(KIV, view, record, fetchIssuesAgain, showNewIssues), true);
}
