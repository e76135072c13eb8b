import { type Id, itemsOf } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { keepFresh } from "../../../shell/keep-fresh.ts";
import { waitForPage } from "../../../shell/waiting.ts";
import { type Conversation, fetchConversation, fetchIssues, unasked } from "../requests.ts";
import { unsentMessage } from "../unsent-message.ts";
import { Issue } from "./issue-view.ts";

function showConversation(KIV: Kiv, issue: Conversation, writingAt?: [number, number]): void {
  const writer = KIV.getLoggedUserId();
  const words = unsentMessage(KIV, issue.id);
  const unsent = {
    read: () => words.read()?.text ?? "",
    keep: (text: string) => words.keep(writer, text ? { text } : undefined),
  };
  const text = unsent.read();
  // A message whose answer was lost may have arrived after its page was left.
  const latest = issue.notes.filter(({ senderid }) => String(senderid) === String(writer)).at(-1);
  if (latest?.text.trim() === text.trim()) unsent.keep("");
  const view = new Issue(KIV, issue, unsent);
  const read = async () => {
    // A message that is on its way says there what has become of it.
    const before = view.settled();
    const answer = before === undefined ? undefined : await fetchConversation(KIV, issue.id, unasked);
    return view.settled() === before && answer?.result === "OK" && answer.return
      ? { ...issue, ...answer.return }
      : undefined;
  };
  const show = (fresh: Conversation) => {
    if (view.receive(fresh)) return;
    const goBackThere = view.keepPlace();
    showConversation(KIV, fresh, view.writingAt());
    goBackThere();
  };
  KIV.mainRegion.show(view, keepFresh(KIV, view, issue, read, show, view.lacksWords), true);
  if (writingAt) view.takeFocus(writingAt);
}

/** What it is about, and for a doctor whom the answer goes to; only the list of conversations says it. */
async function topicOf(KIV: Kiv, issueid: Id): Promise<Pick<Conversation, "subject" | "patient">> {
  const answer = await fetchIssues(KIV);
  const issue = itemsOf(answer?.return).find(({ id }) => String(id) === String(issueid));
  return { subject: issue?.subject, patient: KIV.isResourceLoggedIn() ? issue?.user_name : undefined };
}

/** A conversation that cannot be read leads back to the list, which says why. */
export async function showIssue(KIV: Kiv, issueid: Id): Promise<void> {
  const isWaiting = waitForPage(KIV);
  if (!issueid) {
    KIV.trigger("talk_doctor:show");
    return;
  }
  // What was said of an earlier try is over.
  KIV.execute("KIV:clearAlert");
  const [answer, topic] = await Promise.all([fetchConversation(KIV, issueid), topicOf(KIV, issueid)]);
  if (!isWaiting() || !answer) return;
  if (answer.result === "OK" && answer.return) showConversation(KIV, { ...answer.return, ...topic });
  else KIV.changePage("talk_doctor", null, { alert: { type: "danger", msg: answer.msg && t(answer.msg) } });
}
