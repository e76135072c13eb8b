import type { Flag, Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { prescribedFor } from "../records/prescribed.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { omitKeys } from "../utilities/record-keys.ts";
import { questions, type VisitFields } from "./answers.ts";
import { isForAccountOwner, readVisit } from "./visit.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    preSelectLastBookedInsurance: Flag;
  }
}

/** What the signed-in patient has paid with last, where the clinic wants the next visit to begin with it. */
export function lastInsurance(KIV: Kiv): Id | undefined {
  const { config } = KIV;
  const isWanted = config.isSettingOn("preSelectLastBookedInsurance") && config.isSearchWidgetEnabled("insurances");
  if (!isWanted || !KIV.isLoggedIn() || KIV.isAdminLoggedIn()) return undefined;
  const known = ["preSelectLastBookedInsurance", "insuranceid"] as const;
  return known.map((name) => KIV.getLoggedUserDataField(name)).find((id) => !empty(id));
}

/** A link may name the insurance in one of several ways. */
export const isPayerNamed = (criteria: object): boolean =>
  questions.insurance.some((name) => !realEmpty((criteria as VisitFields)[name]));

/** Whether it is only the address that names this insurance, and not the person. */
export function isPayerOfLink(KIV: Kiv, insuranceid: unknown): boolean {
  const { fields, isOfLink } = readVisit(KIV, "answers")?.insurance ?? {};
  const isOwn = String(insuranceid) === String(lastInsurance(KIV));
  return (
    Boolean(isOfLink) && String(fields?.insuranceid) === String(insuranceid) && !isOwn && !isPayerNamed(KIV.querystring)
  );
}

const isOwnKnown = (KIV: Kiv, { userid }: VisitFields): boolean =>
  isForAccountOwner(KIV, userid) && lastInsurance(KIV) !== undefined;

/** Whether a service is searched with a prescription, which leads to the insurance that takes it. */
export function isPrescribed(KIV: Kiv, criteria: VisitFields): boolean {
  const isCovered = !empty(criteria.activityid) && !empty(prescribedFor(KIV, criteria));
  return isCovered || !empty(criteria.prescription_code);
}

/**
 * Which of the clinic's insurances a prescribed service is searched with: one that takes prescriptions, the patient's own
 * before any other. Nothing where only the patient can tell.
 */
export function insuranceForPrescription<Insurance>(
  insurances: readonly Insurance[],
  takesPrescriptions: (insurance: Insurance) => boolean,
  isOwn: (insurance: Insurance) => boolean,
): Insurance | undefined {
  const takers = insurances.filter(takesPrescriptions);
  const [only, ...others] = takers;
  return (only ? takers : insurances).find(isOwn) ?? (others.length === 0 ? only : undefined);
}

/**
 * What a search or a link asks for, paid with the account owner's last insurance where nobody has said anything of it. What
 * is named wins, and an empty `insuranceid` says "not even my own".
 */
export function withLastInsurance<Fields extends object>(
  KIV: Kiv,
  criteria: Fields,
  forced: object = KIV.querystring,
): Fields {
  const isNamed = isPayerNamed(criteria) || isPayerNamed(forced);
  const hasCode = [criteria, forced].some((fields) => !empty((fields as VisitFields).prescription_code));
  const isOpen = !("insuranceid" in criteria) && !isNamed && !hasCode;
  const isOwn = isOwnKnown(KIV, criteria) && isForAccountOwner(KIV, (forced as VisitFields).userid);
  return isOpen && isOwn ? { ...criteria, insuranceid: lastInsurance(KIV) } : criteria;
}

/** The same where the page asks who pays: there a prescription leads to the insurance that takes it. */
export const withOfferedInsurance = <Fields extends object>(
  KIV: Kiv,
  criteria: Fields,
  forced: object = KIV.querystring,
): Fields => (isPrescribed(KIV, { ...criteria, ...forced }) ? criteria : withLastInsurance(KIV, criteria, forced));

/** The fields for an address: only somebody to whom the own insurance was offered can have refused it. */
export const withoutOpenPayer = (KIV: Kiv, fields: VisitFields): Record<string, unknown> =>
  realEmpty(fields.insuranceid) && !isOwnKnown(KIV, fields) ? omitKeys(fields, ["insuranceid"]) : fields;
