import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { lookUpUser } from "../records/user-requests.ts";
import { empty } from "../utilities/emptiness.ts";
import { isPayerOfLink, lastInsurance } from "./payer.ts";
import { isForAccountOwner, readVisit } from "./visit.ts";

export interface ChosenPayer {
  insuranceid: unknown;
  title: string;
  /** Somebody has named it. The clinic's own assumption is compared only with what is known of the person. */
  isChosen: boolean;
}

/** Whether a page has put this person in the place of the one for whom the visit was searched. */
function isInPlaceOfAnother(KIV: Kiv, userid: unknown): boolean {
  const patient = readVisit(KIV, "answers")?.patient;
  const searched = empty(patient?.fields.userid) ? KIV.getLoggedUserId() : patient?.fields.userid;
  return patient?.inPlaceOf !== undefined || String(userid) !== String(searched);
}

async function lastInsuranceOfRelative(KIV: Kiv, userid: Id): Promise<unknown> {
  const person = await lookUpUser(KIV, userid).catch(() => undefined);
  return person?.preSelectLastBookedInsurance || person?.insuranceid;
}

/**
 * What the family reads of an insurance that may not be that of the person who is booked for: it stays when another person
 * is chosen, and a time may be free for others only. Empty when there is nothing to say.
 */
export async function payerDoubt(
  KIV: Kiv,
  person: { id: Id; name: string } | null | undefined,
  { insuranceid, title, isChosen }: ChosenPayer,
): Promise<string> {
  const isAsked = KIV.config.isSearchWidgetEnabled("insurances") && !empty(insuranceid) && title !== "";
  if (!person || !isAsked || KIV.isAdminLoggedIn()) return "";
  const isOther = (last: unknown) => String(last) !== String(insuranceid);
  const isOfLink = isPayerOfLink(KIV, insuranceid);
  const isInPlace = isInPlaceOfAnother(KIV, person.id);
  if (isForAccountOwner(KIV, person.id)) {
    const own = lastInsurance(KIV);
    if (!own) return isOfLink ? t("Kiv Insurance Of Link", [title]) : "";
    return isOther(own) && (isInPlace || isOfLink || !isChosen) ? t("Kiv Insurance Not Own", [title]) : "";
  }
  if (!isInPlace && !isOfLink) return "";
  const last = await lastInsuranceOfRelative(KIV, person.id);
  const isDoubtful = empty(last) ? isChosen : isOther(last);
  return isDoubtful ? t("Kiv Insurance Other Person", [title, person.name]) : "";
}
