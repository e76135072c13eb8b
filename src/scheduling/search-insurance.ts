import type { Kiv } from "../core/kiv.ts";
import type { Flag, Id } from "../core/platform-data.ts";
import { getPrescriptionCriteria } from "../records/prescription-criteria.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { omitKeys } from "../utilities/record-keys.ts";
import { getBookingDraft, isForAccountHolder } from "./booking-draft.ts";
import { CRITERIA_GROUPS, type CriteriaFields } from "./criteria.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    preSelectLastBookedInsurance: Flag;
  }
}

/**
 * Returns the insurance of the signed-in patient's last appointment, or else the insurance in the profile. Returns
 * undefined for staff and visitors, if no insurance is known, or if the clinic does not want it to be preselected.
 */
export function getLastInsurance(KIV: Kiv): Id | undefined {
  const { config } = KIV;
  const isPreselectionEnabled =
    config.isSettingOn("preSelectLastBookedInsurance") && config.isSearchWidgetEnabled("insurances");
  if (!isPreselectionEnabled || !KIV.isLoggedIn() || KIV.isAdminLoggedIn()) return undefined;
  const profileFields = ["preSelectLastBookedInsurance", "insuranceid"] as const;
  return profileFields.map((name) => KIV.getLoggedUserDataField(name)).find((id) => !empty(id));
}

/** Whether the criteria contain an insurance. Links can name it by its id, title, tags or another system's number. */
export const hasInsuranceCriterion = (criteria: object): boolean =>
  CRITERIA_GROUPS.insurance.some((name) => !realEmpty((criteria as CriteriaFields)[name]));

/**
 * Whether the insurance comes only from the link that opened the app, so that it may not be the patient's own. False if
 * it is the patient's last insurance, or if the link sets an insurance for every search.
 */
export function isInsuranceFromLink(KIV: Kiv, insuranceid: unknown): boolean {
  const { fields, isFromLink } = getBookingDraft(KIV, "criteria")?.insurance ?? {};
  const isLastInsurance = String(insuranceid) === String(getLastInsurance(KIV));
  return (
    Boolean(isFromLink) &&
    String(fields?.insuranceid) === String(insuranceid) &&
    !isLastInsurance &&
    !hasInsuranceCriterion(KIV.querystring)
  );
}

const hasLastInsurance = (KIV: Kiv, { userid }: CriteriaFields): boolean =>
  isForAccountHolder(KIV, userid) && getLastInsurance(KIV) !== undefined;

/** Whether the search uses a prescription. The app then chooses an insurance that accepts prescriptions. */
export function isSearchWithPrescription(KIV: Kiv, criteria: CriteriaFields): boolean {
  const isServicePrescribed = !empty(criteria.activityid) && !empty(getPrescriptionCriteria(KIV, criteria));
  return isServicePrescribed || !empty(criteria.prescription_code);
}

/**
 * Chooses the insurance for a search with a prescription: the patient's own if it accepts prescriptions, otherwise the
 * only one that accepts them. If no insurance accepts them, chooses the patient's own. Returns undefined if the patient
 * has to choose.
 */
export function findInsuranceForPrescription<Insurance>(
  insurances: readonly Insurance[],
  takesPrescriptions: (insurance: Insurance) => boolean,
  isPatientsOwn: (insurance: Insurance) => boolean,
): Insurance | undefined {
  const acceptingInsurances = insurances.filter(takesPrescriptions);
  const [firstAccepting, ...otherAccepting] = acceptingInsurances;
  return (
    (firstAccepting ? acceptingInsurances : insurances).find(isPatientsOwn) ??
    (otherAccepting.length === 0 ? firstAccepting : undefined)
  );
}

/**
 * Adds the account holder's last insurance, if neither the criteria nor the link that opened the app contain an
 * insurance or a prescription. An empty `insuranceid` means that the user wants to search without insurance.
 */
export function addLastInsurance<Fields extends object>(
  KIV: Kiv,
  criteria: Fields,
  linkCriteria: object = KIV.querystring,
): Fields {
  const hasInsurance = hasInsuranceCriterion(criteria) || hasInsuranceCriterion(linkCriteria);
  const hasPrescriptionCode = [criteria, linkCriteria].some(
    (fields) => !empty((fields as CriteriaFields).prescription_code),
  );
  const isInsuranceMissing = !("insuranceid" in criteria) && !hasInsurance && !hasPrescriptionCode;
  const isOwnerWithInsurance =
    hasLastInsurance(KIV, criteria) && isForAccountHolder(KIV, (linkCriteria as CriteriaFields).userid);
  return isInsuranceMissing && isOwnerWithInsurance ? { ...criteria, insuranceid: getLastInsurance(KIV) } : criteria;
}

/**
 * Like `addLastInsurance`, for pages where the user can choose the insurance. Adds nothing for a prescription, because
 * the app then chooses an insurance that accepts it.
 */
export const addLastInsuranceUnlessPrescribed = <Fields extends object>(
  KIV: Kiv,
  criteria: Fields,
  linkCriteria: object = KIV.querystring,
): Fields =>
  isSearchWithPrescription(KIV, { ...criteria, ...linkCriteria })
    ? criteria
    : addLastInsurance(KIV, criteria, linkCriteria);

/**
 * Removes an empty `insuranceid` before the criteria go into a URL, where it would mean that the user wants no
 * insurance. Keeps it if the app has offered the user's last insurance, because the user has then declined it.
 */
export const omitEmptyInsuranceUnlessDeclined = (KIV: Kiv, fields: CriteriaFields): Record<string, unknown> =>
  realEmpty(fields.insuranceid) && !hasLastInsurance(KIV, fields) ? omitKeys(fields, ["insuranceid"]) : fields;
