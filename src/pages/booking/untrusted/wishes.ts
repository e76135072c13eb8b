import type { Kiv } from "../../../core/kiv.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { aboutVisit } from "../../../records/about-visit.ts";
import { clinicRequest } from "../../../records/visit-changes.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { visitedPerson } from "../../../visit/deferred/person.ts";
import { goOnAfterRequest } from "../../../visit/deferred/sending.ts";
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
  const about = wishes.map((wish) => aboutVisit(KIV, wish)).join(", ");
  const { state } = await makeChange(KIV, clinicRequest, {
    matter: `request:${visitedPerson(KIV) ?? KIV.getLoggedUserId()}:${about}`,
    about,
    data: {},
    send: (outcome) => sendUntrustableMail(KIV, wishes, outcome),
    show({ state }, alert, outcome) {
      if (state === "made") goOnAfterRequest(KIV, { ...alert, msg: t("Untrustable Request Success") }, outcome);
      else outcome.tell(state === "refused" ? { ...alert, msg: t("Untrustable Request Failure") } : alert);
    },
  });
  return state === "made";
}
