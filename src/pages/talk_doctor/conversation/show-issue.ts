import type { Kiv } from "../../../core/kiv.ts";
import { getResponseItems, type Id } from "../../../core/platform-data.ts";
import { showPageLoading } from "../../../shell/page-loading.ts";
import { createTemplatePageRefresh } from "../../../shell/template-page-refresh.ts";
import { t } from "../../../translations/translator.ts";
import { createMessageDraft } from "../message-draft.ts";
import { type Conversation, fetchConversation, fetchIssues, silentRequestContext } from "../requests.ts";
import { Issue } from "./issue-view.ts";

function renderConversation(KIV: Kiv, issue: Conversation, selection?: [number, number]): void {
  const writerId = KIV.getLoggedUserId();
  const messageDraft = createMessageDraft(KIV, issue.id);
  const draft = {
    load: () => messageDraft.load()?.text ?? "",
    save: (text: string) => messageDraft.save(writerId, text ? { text } : undefined),
  };
  const text = draft.load();
  // Deletes the draft if it is the same text as the latest own message. That message has arrived, although its response
  // was lost.
  const latestOwnNote = issue.notes.filter(({ senderid }) => String(senderid) === String(writerId)).at(-1);
  if (latestOwnNote?.text.trim() === text.trim()) draft.save("");
  const view = new Issue(KIV, issue, draft);
  const fetchNewNotes = async () => {
    // Skips the refresh while a message is being sent, because the page already shows what happens to that message.
    const settledCount = view.getSettledNoteCount();
    const response =
      settledCount === undefined ? undefined : await fetchConversation(KIV, issue.id, silentRequestContext);
    return view.getSettledNoteCount() === settledCount && response?.result === "OK" && response.return
      ? { ...issue, ...response.return }
      : undefined;
  };
  const showNewNotes = (newIssue: Conversation) => {
    if (view.addNewNotes(newIssue)) return;
    const restoreScrollPosition = view.createScrollRestorer();
    renderConversation(KIV, newIssue, view.getSelection());
    restoreScrollPosition();
  };
  KIV.mainRegion.show(
    view,
    createTemplatePageRefresh(KIV, view, issue, fetchNewNotes, showNewNotes, view.hasDraftChanged),
    true,
  );
  if (selection) view.restoreSelection(selection);
}

/**
 * Fetches the conversation's subject, and the patient's name if a doctor is signed in. Only the list of conversations
 * has them.
 */
async function fetchSubjectAndPatient(KIV: Kiv, issueid: Id): Promise<Pick<Conversation, "subject" | "patient">> {
  const response = await fetchIssues(KIV);
  const issue = getResponseItems(response?.return).find(({ id }) => String(id) === String(issueid));
  return { subject: issue?.subject, patient: KIV.isResourceLoggedIn() ? issue?.user_name : undefined };
}

/** Shows a conversation. If it cannot be fetched, redirects to the list and shows the reason there. */
export async function showIssue(KIV: Kiv, issueid: Id): Promise<void> {
  const isStillLoading = showPageLoading(KIV);
  if (!issueid) {
    KIV.trigger("talk_doctor:show");
    return;
  }
  // Removes the error message of an earlier attempt.
  KIV.execute("KIV:clearAlert");
  const [response, subjectAndPatient] = await Promise.all([
    fetchConversation(KIV, issueid),
    fetchSubjectAndPatient(KIV, issueid),
  ]);
  if (!isStillLoading() || !response) return;
  if (response.result === "OK" && response.return)
    renderConversation(KIV, { ...response.return, ...subjectAndPatient });
  else KIV.changePage("talk_doctor", null, { alert: { type: "danger", msg: response.msg && t(response.msg) } });
}
