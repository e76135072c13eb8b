import { NATIONAL_DOCUMENT } from "../../../core/constants.ts";
import type { Flag } from "../../../core/envelope.ts";
import { datePlaceholder } from "../../../core/formats/human-dates.ts";
import { isAbroad, isPostalCode, postalCodeExample } from "../../../core/formats/postal-codes.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { hasCountryCode } from "../../../utilities/phone-number.ts";
import { plainCode } from "../../../utilities/text.ts";
import { birthdayProblem, FULL_DATE } from "./birthday.ts";
import { isEmailAddress } from "./email.ts";

export { MOBILE_DIGITS } from "../../../utilities/phone-number.ts";
export { answeredOnly, parseEmptyData } from "./blank-values.ts";
export { isEmailAddress } from "./email.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivValidateZipCode: Flag;
  }
}

/** What the check needs to know of a form's question. */
interface CheckedField {
  /** Those that are not told apart here are texts. */
  kind: string;
  /** What to do when the answer is missing. */
  error: string;
  isRequired: boolean;
  isLocked: boolean;
  /** Of a telephone number. */
  minDigits?: number;
  /** Of a date whose parts the clinic chooses. */
  dateParts?: readonly ("d" | "m" | "Y")[];
}

interface CheckContext {
  /** Relatives may be of any age. */
  isRelative: boolean;
  /** So may whom the front desk looks after: the clinic's limits are for those who register by themselves. */
  isByStaff?: boolean;
  /** What an identity provider says of a new person is locked, and is checked all the same. */
  isRegistration?: boolean;
  /** Of the address in the same form. */
  country?: unknown;
  /** The document that the form's number belongs to. */
  idtype?: unknown;
  /** The record holds this answer already, and whoever changes another one has not come for it. */
  isStored?: boolean;
}

/** Length of a date with these parts and a separator between them. */
const dateLength = (parts: CheckedField["dateParts"]): number =>
  parts ? parts.reduce((length, part) => length + (part === "Y" ? 4 : 2), parts.length - 1) : FULL_DATE;

function postcodeError(KIV: Kiv, code: string, country: unknown): string | undefined {
  if (!KIV.config.isSettingOn("kivValidateZipCode")) return undefined;
  const prefix = KIV.config.getInstanceConfig("defaultPrefix");
  return isPostalCode(prefix, code, country)
    ? undefined
    : t("KIV Invalid Zip Code Format", [postalCodeExample(prefix)]);
}

/** Letters may stand for digits where two people would have the same; who has not got theirs yet has eleven digits. */
const TAX_CODE = /^([A-Z]{6}[\dL-NP-V]{2}[A-EHLMPR-T][\dL-NP-V]{2}[A-Z][\dL-NP-V]{3}[A-Z]|\d{11})$/;

/** Whoever has another document can say so, unless the clinic knows no other. */
function documentError({ config }: Kiv, number: string, idtype: unknown): string | undefined {
  const isTaxCode = Number(idtype) === NATIONAL_DOCUMENT && config.getInstanceConfig("defaultPrefix") === "+39";
  const hasOthers = Object.keys(config.getInstanceConfig("idtypes") ?? {}).length > 1;
  return isTaxCode && hasOthers && !TAX_CODE.test(plainCode(number)) ? t("Kiv Tax Code Form") : undefined;
}

/** What is wrong with an answer, in words for the person; nothing when it will do. */
export function fieldError(
  KIV: Kiv,
  field: CheckedField,
  value: string | boolean | undefined,
  { isRelative, isByStaff = false, isRegistration = false, country, idtype, isStored = false }: CheckContext,
): string | undefined {
  const { kind, error, isRequired } = field;
  // Nobody could mend it.
  if (field.isLocked && !isRegistration) return undefined;
  if (kind === "consent" || kind === "switch") return isRequired && value !== true ? error : undefined;
  const text = String(value ?? "");
  if (!text.trim()) return isRequired ? error : undefined;
  // Half a date says nothing, and the platform would drop it without a word.
  if (kind === "date" || kind === "birthday") {
    if (text.trim().length < dateLength(field.dateParts)) {
      return kind === "birthday" ? t("Birthday is required: whole", [datePlaceholder(KIV)]) : error;
    }
    return kind === "birthday"
      ? birthdayProblem(KIV, text, isRequired && !isRelative && !isByStaff, isRegistration && !field.isLocked)
      : undefined;
  }
  const { minDigits = 0 } = field;
  if (text.replace(/\D/g, "").length < minDigits) return t("Kiv Phone Incomplete", [minDigits]);
  // A number that comes with the person's identity is locked.
  if (minDigits && !isStored && !field.isLocked && !hasCountryCode(text)) {
    const prefix = KIV.config.getInstanceConfig("defaultPrefix");
    if (isAbroad(prefix, country)) return t("Kiv Phone Country Missing", [prefix]);
  }
  if (kind === "document" && !isStored && !field.isLocked) return documentError(KIV, text, idtype);
  if (!isRequired && (kind !== "email" || isStored)) return undefined;
  if (kind === "email") return isEmailAddress(text) ? undefined : error;
  return kind === "postcode" ? postcodeError(KIV, text, country) : undefined;
}
