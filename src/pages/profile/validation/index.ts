import { NATIONAL_DOCUMENT_CODE } from "../../../core/constants.ts";
import { getDatePlaceholder } from "../../../core/formats/human-dates.ts";
import { getPostalCodeExample, isOutsideClinicCountry, isValidPostalCode } from "../../../core/formats/postal-codes.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Flag } from "../../../core/platform-data.ts";
import { t } from "../../../translations/translator.ts";
import { hasCountryCode } from "../../../utilities/phone-number.ts";
import { normalizeCode } from "../../../utilities/text.ts";
import { FULL_DATE_LENGTH, getBirthdayError } from "./birthday.ts";
import { isEmailAddress } from "./email-address.ts";

export { MIN_MOBILE_DIGITS } from "../../../utilities/phone-number.ts";
export { parseEmptyData, removeBlankValues } from "./blank-values.ts";
export { isEmailAddress } from "./email-address.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivValidateZipCode: Flag;
  }
}

/** The properties of a form field that the validation needs. */
interface FieldToValidate {
  /** Unknown kinds are treated as text. */
  kind: string;
  /** Error text for a missing value, an invalid email address or an incomplete date. */
  error: string;
  isRequired: boolean;
  isLocked: boolean;
  /** Minimum length of a phone number. */
  minDigits?: number;
  /** The parts of a date, if the clinic has chosen them. */
  dateParts?: readonly ("d" | "m" | "Y")[];
}

interface CheckContext {
  /** Family members may be of any age. */
  isRelative: boolean;
  /** Whether staff fill in the form. The age limits do not apply then. */
  isByStaff?: boolean;
  /** Locked fields are also checked in a registration, because their values come from an identity provider. */
  isRegistration?: boolean;
  /** The country that the user has entered in the form's address. */
  country?: unknown;
  /** The type of the document to which the number belongs. */
  idtype?: unknown;
  /** Whether the record already contains this value. Old values must not prevent the user from saving other changes. */
  isStored?: boolean;
}

/** Returns the length of a date with these parts and separators. */
const getDateLength = (dateParts: FieldToValidate["dateParts"]): number =>
  dateParts
    ? dateParts.reduce((length, datePart) => length + (datePart === "Y" ? 4 : 2), dateParts.length - 1)
    : FULL_DATE_LENGTH;

function getPostcodeError(KIV: Kiv, code: string, country: unknown): string | undefined {
  if (!KIV.config.isSettingOn("kivValidateZipCode")) return undefined;
  const prefix = KIV.config.getInstanceConfig("defaultPrefix");
  return isValidPostalCode(prefix, code, country)
    ? undefined
    : t("KIV Invalid Zip Code Format", [getPostalCodeExample(prefix)]);
}

/**
 * An Italian tax code. Some digits can be letters if two people would have the same code. Provisional codes have eleven
 * digits. The health service gives foreigners codes that begin with STP or ENI.
 */
const TAX_CODE_PATTERN =
  /^([A-Z]{6}[\dL-NP-V]{2}[A-EHLMPR-T][\dL-NP-V]{2}[A-Z][\dL-NP-V]{3}[A-Z]|(STP|ENI)\d{13}|\d{11})$/;

/**
 * Returns an error for an invalid tax code. Returns undefined if the clinic accepts no other documents, because the
 * user could not choose another one.
 */
function getDocumentError({ config }: Kiv, number: string, idtype: unknown): string | undefined {
  const isTaxCode = Number(idtype) === NATIONAL_DOCUMENT_CODE && config.getInstanceConfig("defaultPrefix") === "+39";
  const hasOtherTypes = Object.keys(config.getInstanceConfig("idtypes") ?? {}).length > 1;
  return isTaxCode && hasOtherTypes && !TAX_CODE_PATTERN.test(normalizeCode(number))
    ? t("Kiv Tax Code Form")
    : undefined;
}

/** Returns the error text for a field, or undefined if its value is valid. */
export function getFieldError(
  KIV: Kiv,
  field: FieldToValidate,
  value: string | boolean | undefined,
  { isRelative, isByStaff = false, isRegistration = false, country, idtype, isStored = false }: CheckContext,
): string | undefined {
  const { kind, error, isRequired } = field;
  // Accepts locked fields, because the user cannot correct them. In a registration, they are checked too.
  if (field.isLocked && !isRegistration) return undefined;
  if (kind === "consent" || kind === "switch") return isRequired && value !== true ? error : undefined;
  const text = String(value ?? "");
  if (!text.trim()) return isRequired ? error : undefined;
  // Rejects incomplete dates, because the platform would ignore them without an error.
  if (kind === "date" || kind === "birthday") {
    if (text.trim().length < getDateLength(field.dateParts)) {
      return kind === "birthday" ? t("Birthday is required: whole", [getDatePlaceholder(KIV)]) : error;
    }
    return kind === "birthday"
      ? getBirthdayError(KIV, text, isRequired && !isRelative && !isByStaff, isRegistration && !field.isLocked)
      : undefined;
  }
  const { minDigits = 0 } = field;
  if (text.replace(/\D/g, "").length < minDigits) return t("Kiv Phone Incomplete", [minDigits]);
  // Requires a country code if the user's address is abroad. Skips locked numbers, because they come from an identity
  // provider.
  if (minDigits && !isStored && !field.isLocked && !hasCountryCode(text)) {
    const prefix = KIV.config.getInstanceConfig("defaultPrefix");
    if (isOutsideClinicCountry(prefix, country)) return t("Kiv Phone Country Missing", [prefix]);
  }
  if (kind === "document" && !isStored && !field.isLocked) return getDocumentError(KIV, text, idtype);
  if (!isRequired && (kind !== "email" || isStored)) return undefined;
  if (kind === "email") return isEmailAddress(text) ? undefined : error;
  return kind === "postcode" ? getPostcodeError(KIV, text, country) : undefined;
}
