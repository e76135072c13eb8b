/*
 * Offers a button that has the server calculate the Italian tax code from the typed values.
 * `getTaxCodePolicyKeys` tells whether the clinic and the screen allow this. `calculateCF` checks
 * the fields before it sends them, and returns either a code or an error for `idnumber`, which the
 * button hands to `onResult`. Other failures are thrown and end as an alert.
 */
import { useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import type { Flag } from "../../../core/platform-data.ts";
import { getUserFacingMessage, UserFacingError } from "../../../core/requests/user-facing-error.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { FULL_DATE_LENGTH } from "../validation/birthday.ts";
import { type FormContext, getFieldRule } from "./field-policy.ts";
import { documentTypes } from "./person-fields.ts";
import type { FieldErrors, FormValues } from "./types.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    enableAutomaticCFCalc: Flag;
  }
}

/** The Italian tax code is calculated from these fields. */
const SOURCE_FIELDS = ["fname", "lname", "birthday", "birthplace", "gender"] as const;
const POLICY_KEYS = ["kivName", "kivLastName", "kivBirthday", "kivBirthplace", "kivGender", "kivIdnumber"];
const TAX_CODE_IDTYPE = "1";
const ITALY_PHONE_PREFIX = "+39";

/**
 * A function, so that the texts are translated when they are needed and not when the module loads.
 */
const getFieldLabels = (): Record<string, string> => ({
  fname: t("First Name"),
  lname: t("Last Name"),
  birthday: t("Birthday"),
  birthplace: t("Birthplace"),
  gender: t("Gender"),
});

/**
 * Returns the policy keys of the tax code and of its source fields. Returns an empty list if the clinic does not offer
 * the calculation.
 */
export function getTaxCodePolicyKeys(context: FormContext): readonly string[] {
  const { KIV } = context;
  // All conditions must hold. If the policy hides just the birthplace, for example, the list is
  // empty, because the user could not fill in that source field.
  const canCalculate =
    KIV.config.isSettingOn("enableAutomaticCFCalc") &&
    KIV.config.getInstanceConfig("defaultPrefix") === ITALY_PHONE_PREFIX &&
    documentTypes(context)[0]?.value === TAX_CODE_IDTYPE &&
    POLICY_KEYS.every((key) => getFieldRule(context, key).isShown);
  return canCalculate ? POLICY_KEYS : [];
}

const getMissingFieldsText = (missing: readonly string[]) =>
  `${t("Ssn Calc Incomplete Alert")} ${missing.map((name) => getFieldLabels()[name] ?? name).join(", ")}`;

interface TaxCodeResult {
  code?: string;
  errors?: FieldErrors;
}

async function calculateCF(KIV: Kiv, values: FormValues): Promise<TaxCodeResult> {
  // A birthday counts only at its full length, so a half-typed date is reported as missing. One
  // character is enough for the other fields.
  const isFilledIn = (name: string) =>
    String(values[name] ?? "").length >= (name === "birthday" ? FULL_DATE_LENGTH : 1);
  const missing = SOURCE_FIELDS.filter((name) => !isFilledIn(name));
  if (missing.length > 0) return { errors: { idnumber: getMissingFieldsText(missing) } };
  const response = await KIV.ajaxRest<string>({
    searchPath: "users_cfcalc",
    querystring: Object.fromEntries(SOURCE_FIELDS.map((name) => [name, values[name]])),
    ajax: { options: { method: "GET" } },
    bypassCheckResponse: true,
  });
  if (response.result === "OK") return { code: String(response.return ?? "") };
  if (response.exception === "VELQUIN_CF_FIELDS_MISSING") {
    // "fname, birthplace" becomes two labels. An empty message splits into one empty name, which
    // the filter below removes. Names without a label are shown as they are.
    const missingNames = (response.msg ?? "").split(",").map((name) => name.trim());
    return { errors: { idnumber: getMissingFieldsText(missingNames.filter(Boolean)) } };
  }
  throw new UserFacingError(response.msg);
}

interface TaxCodeButtonProps {
  values: FormValues;
  onResult(result: TaxCodeResult): void;
}

export function TaxCodeButton({ values, onResult }: TaxCodeButtonProps) {
  const KIV = useKiv();
  const [isCalculating, setCalculating] = useState(false);
  // Hidden only if another document type is chosen. Without an `idtype` among the values, the
  // button stays.
  if (values.idtype !== undefined && values.idtype !== TAX_CODE_IDTYPE) return null;
  if (isCalculating) return <UiSpinner />;
  const calculate = async () => {
    setCalculating(true);
    try {
      onResult(await calculateCF(KIV, values));
    } catch (error) {
      KIV.execute("KIV:alert:danger", { msg: getUserFacingMessage(error) || t("Something Went Wrong") });
    }
    // Reached after success and failure, because the error is handled above. Otherwise the spinner
    // would stay in place of the button.
    setCalculating(false);
  };
  return (
    <button type="button" id="cfCalcButton" className="qv-link" onClick={calculate}>
      {t("Ssn Calc Button")}
    </button>
  );
}
