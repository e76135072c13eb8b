import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { aboutVisit } from "../../../records/about-visit.ts";
import { clinicRequest } from "../../../records/visit-changes.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { visitedPerson } from "../../../visit/deferred/person.ts";
import { goOnAfterRequest } from "../../../visit/deferred/sending.ts";
import { type Availability, asListed } from "../../../visit/slot.ts";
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
export function slotWish(chosen: Availability, note = ""): Record<string, unknown> {
  const slot = asListed(chosen);
  const full: SentSlot = { insuranceTitle: slot.insurance_title, end_date: slot.start_date, ...slot };
  return { activity_web_title: slot.activityTitle, ...pickKeys(full, sentFields), summary: note };
}

/** The clinic only hears who has sent a wish: a relative for whom it is has to be named. */
function namingRelative(KIV: Kiv, wish: Record<string, unknown>, userid: Id | undefined): Record<string, unknown> {
  const name = KIV.getLoggedUserData()?.parents?.[String(userid)];
  return name ? { ...wish, summary: `${t("Kiv Wish For", [name])} ${wish.summary}`.trim() } : wish;
}

/** True when the clinic has the wishes; the search then says so. Otherwise the page stays as it is. */
export async function sendWishes(
  KIV: Kiv,
  slots: readonly Availability[],
  wishes: readonly Record<string, unknown>[],
  requestedFor = visitedPerson(KIV) ?? KIV.getLoggedUserId(),
): Promise<boolean> {
  const about = slots
    .map((slot) => aboutVisit(KIV, pickKeys(slot, ["typologyTitle", "activityTitle", "start_date", "startTime"])))
    .join(", ");
  const { state } = await makeChange(KIV, clinicRequest, {
    matter: `request:${requestedFor}:${about}`,
    about,
    data: {},
    send: (outcome) =>
      sendUntrustableMail(
        KIV,
        wishes.map((wish) => namingRelative(KIV, wish, requestedFor)),
        outcome,
      ),
    show({ state }, alert, outcome) {
      if (state === "made") goOnAfterRequest(KIV, { ...alert, msg: t("Untrustable Request Success") }, outcome);
      else outcome.tell(state === "refused" ? { ...alert, msg: t("Untrustable Request Failure") } : alert);
    },
  });
  return state === "made";
}
