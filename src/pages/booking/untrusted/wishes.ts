import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { checked } from "../../../core/requests/certain-answer.ts";
import { t } from "../../../phrases/translator.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { goOnAfterRequest, tellOutcome } from "../../../visit/deferred/sending.ts";
import type { Availability } from "../../../visit/slot.ts";
import { sendUntrustableMail } from "../requests.ts";

type SentSlot = Availability & { insuranceTitle?: string };

const sentFields = [
  "typologyTitle",
  "insuranceTitle",
  "areaTitle",
  "resourceName",
  "start_date",
  "startTime",
  "end_date",
  "endTime",
] as const;

/** What the clinic reads about a slot that a patient would like to have, with the patient's note. */
export function slotWish(slot: Availability, note = ""): Record<string, unknown> {
  const full: SentSlot = { insuranceTitle: slot.insurance_title, end_date: slot.start_date, ...slot };
  return { activity_web_title: slot.activityTitle, ...pickKeys(full, sentFields), summary: note };
}

/** True when the clinic has the wishes; the search then says so. Otherwise the page stays as it is. */
export async function sendWishes(KIV: Kiv, wishes: readonly Record<string, unknown>[]): Promise<boolean> {
  const sender = awaitOutcome(KIV, { about: wishes.map((wish) => wish.activity_web_title).join(", ") });
  const received = await sendUntrustableMail(KIV, wishes, sender);
  if (!received) {
    // The wishes may have arrived: whoever sends them again is called twice.
    tellOutcome(KIV, { kind: "unanswered", sender });
    return false;
  }
  const answer = checked(KIV, received);
  const isSent = answer?.result === "OK";
  const success = { type: "success", msg: t("Untrustable Request Success"), ignoreTimeout: true } as const;
  if (isSent) goOnAfterRequest(KIV, success, sender);
  else if (answer) sender.tell({ type: "danger", msg: t("Untrustable Request Failure") });
  return isSent;
}
