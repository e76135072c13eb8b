import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { fetchUserInBackground } from "../records/user-requests.ts";
import { t } from "../translations/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { getBookingDraft, isForAccountHolder } from "./booking-draft.ts";
import { getLastInsurance, isInsuranceFromLink } from "./search-insurance.ts";

export interface SearchedInsurance {
  insuranceid: unknown;
  title: string;
  /**
   * False if the platform has assumed the insurance. The account holder is then warned if it differs from the last
   * insurance. For family members whose last insurance is unknown, there is no warning.
   */
  isChosen: boolean;
}

/** Whether the patient was changed after the search. */
function hasPatientChanged(KIV: Kiv, userid: unknown): boolean {
  const patient = getBookingDraft(KIV, "criteria")?.patient;
  const searchedPatientId = empty(patient?.fields.userid) ? KIV.getLoggedUserId() : patient?.fields.userid;
  return patient?.replacedPatientIds !== undefined || String(userid) !== String(searchedPatientId);
}

async function fetchLastInsuranceOfFamilyMember(KIV: Kiv, userid: Id): Promise<unknown> {
  const person = await fetchUserInBackground(KIV, userid).catch(() => undefined);
  return person?.preSelectLastBookedInsurance || person?.insuranceid;
}

/**
 * Returns a warning if the insurance may not be the patient's own, for example after another family member was chosen.
 * The app does not change the insurance, because the slot may not be free with another one. Returns an empty text if
 * there is nothing to warn about.
 */
export async function getInsuranceWarning(
  KIV: Kiv,
  person: { id: Id; name: string } | null | undefined,
  { insuranceid, title, isChosen }: SearchedInsurance,
): Promise<string> {
  const hasInsuranceFilter = KIV.config.isSearchWidgetEnabled("insurances") && !empty(insuranceid) && title !== "";
  if (!person || !hasInsuranceFilter || KIV.isAdminLoggedIn()) return "";
  const isOtherInsurance = (last: unknown) => String(last) !== String(insuranceid);
  const isFromLink = isInsuranceFromLink(KIV, insuranceid);
  const isOtherPatient = hasPatientChanged(KIV, person.id);
  if (isForAccountHolder(KIV, person.id)) {
    const ownInsurance = getLastInsurance(KIV);
    if (!ownInsurance) return isFromLink ? t("Kiv Insurance Of Link", [title]) : "";
    return isOtherInsurance(ownInsurance) && (isOtherPatient || isFromLink || !isChosen)
      ? t("Kiv Insurance Not Own", [title])
      : "";
  }
  if (!isOtherPatient && !isFromLink) return "";
  const lastInsuranceId = await fetchLastInsuranceOfFamilyMember(KIV, person.id);
  const shouldWarn = empty(lastInsuranceId) ? isChosen : isOtherInsurance(lastInsuranceId);
  return shouldWarn ? t("Kiv Insurance Other Person", [title, person.name]) : "";
}
