import { type Id, itemsOf } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { unsentWords } from "../../../shell/unsent.ts";
import { waitForPage } from "../../../shell/waiting.ts";
import { type Conversation, fetchConversation, fetchIssues } from "../requests.ts";
import { Issue } from "./issue-view.ts";

function showConversation(KIV: Kiv, issue: Conversation): void {
  const writer = KIV.getLoggedUserId();
  const unsent = unsentWords<{ text: string }>(KIV, `talk-message-${issue.id}`);
  const keep = (text: string) => unsent.keep(writer, text ? { text } : undefined);
  KIV.mainRegion.show(new Issue(KIV, issue, unsent.read()?.text, keep));
}

/** A doctor has to see whom the answer goes to; only the list of conversations says it. */
async function patientOf(KIV: Kiv, issueid: Id): Promise<string | undefined> {
  if (!KIV.isResourceLoggedIn()) return undefined;
  const answer = await fetchIssues(KIV);
  return itemsOf(answer?.return).find(({ id }) => String(id) === String(issueid))?.user_name;
}

/** A conversation that cannot be read leads back to the list, which says why. */
export async function showIssue(KIV: Kiv, issueid: Id): Promise<void> {
  const isWaiting = waitForPage(KIV);
  if (!issueid) {
    KIV.trigger("talk_doctor:show");
    return;
  }
  const [answer, patient] = await Promise.all([fetchConversation(KIV, issueid), patientOf(KIV, issueid)]);
  if (!isWaiting() || !answer) return;
  if (answer.result === "OK" && answer.return) showConversation(KIV, { ...answer.return, patient });
  else KIV.changePage("talk_doctor", null, { alert: { type: "danger", msg: answer.msg && t(answer.msg) } });
}
