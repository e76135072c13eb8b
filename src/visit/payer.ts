import type { Flag, Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { omitKeys } from "../utilities/record-keys.ts";
import { questions, type VisitFields } from "./answers.ts";
import { isForAccountOwner } from "./visit.ts";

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

const isOwnKnown = (KIV: Kiv, { userid }: VisitFields): boolean =>
  isForAccountOwner(KIV, userid) && lastInsurance(KIV) !== undefined;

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
  // A prescription leads to the insurance that takes it.
  const isPrescribed = [criteria, forced].some((fields) => !empty((fields as VisitFields).prescription_code));
  const isOpen = !("insuranceid" in criteria) && !isNamed && !isPrescribed;
  const isOwn = isOwnKnown(KIV, criteria) && isForAccountOwner(KIV, (forced as VisitFields).userid);
  return isOpen && isOwn ? { ...criteria, insuranceid: lastInsurance(KIV) } : criteria;
}

/** The fields for an address: only somebody to whom the own insurance was offered can have refused it. */
export const withoutOpenPayer = (KIV: Kiv, fields: VisitFields): Record<string, unknown> =>
  realEmpty(fields.insuranceid) && !isOwnKnown(KIV, fields) ? omitKeys(fields, ["insuranceid"]) : fields;
