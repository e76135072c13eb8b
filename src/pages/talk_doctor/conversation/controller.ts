import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { waitForPage } from "../../../shell/waiting.ts";
import type { TalkDoctorApp } from "../index.ts";
import { type Conversation, fetchConversation } from "../requests.ts";
import { Issue } from "./issue-view.ts";

function showConversation(KIV: Kiv, app: TalkDoctorApp, issue: Conversation): void {
  const writer = KIV.getLoggedUserId();
  const unsent = app.message.take();
  const text = String(unsent?.issueid) === String(issue.id) ? unsent?.text : undefined;
  const leave = (left: string) => app.message.keep(writer, left ? { issueid: issue.id, text: left } : undefined);
  KIV.mainRegion.show(new Issue(KIV, issue, text, leave));
}

/** A conversation that cannot be read leads back to the list, which says why. */
export async function showIssue(KIV: Kiv, app: TalkDoctorApp, issueid: Id): Promise<void> {
  const isWaiting = waitForPage(KIV);
  if (!issueid) {
    KIV.trigger("talk_doctor:show");
    return;
  }
  const answer = await fetchConversation(KIV, issueid);
  if (!isWaiting() || !answer) return;
  if (answer.result === "OK" && answer.return) showConversation(KIV, app, answer.return);
  else KIV.changePage("talk_doctor", null, { alert: { type: "danger", msg: answer.msg && t(answer.msg) } });
}
