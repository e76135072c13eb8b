import { useState } from "react";
import type { Flag } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { Refusal, reasonOf } from "../../../core/requests/refusal.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { documentTypes } from "./person-fields.ts";
import { type FormContext, fieldRule } from "./policy.ts";
import type { FieldErrors, FormValues } from "./types.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    enableAutomaticCFCalc: Flag;
  }
}

/** The Italian tax code follows from these. */
const SOURCES = ["fname", "lname", "birthday", "birthplace", "gender"] as const;
const KEYS = ["kivName", "kivLastName", "kivBirthday", "kivBirthplace", "kivGender", "kivIdnumber"];
const TAX_CODE = "1";
const ITALY = "+39";
const FULL_DATE = 10;

const labels = (): Record<string, string> => ({
  fname: t("First Name"),
  lname: t("Last Name"),
  birthday: t("Birthday"),
  birthplace: t("Birthplace"),
  gender: t("Gender"),
});

/** The parts of this form from which the platform can work the document's number out, with that one; none if it cannot. */
export function taxCodeParts(context: FormContext): readonly string[] {
  const { KIV } = context;
  const isOffered =
    KIV.config.isSettingOn("enableAutomaticCFCalc") &&
    KIV.config.getInstanceConfig("defaultPrefix") === ITALY &&
    documentTypes(context)[0]?.value === TAX_CODE &&
    KEYS.every((key) => fieldRule(context, key).isShown);
  return isOffered ? KEYS : [];
}

const incomplete = (missing: readonly string[]) =>
  `${t("Ssn Calc Incomplete Alert")} ${missing.map((name) => labels()[name] ?? name).join(", ")}`;

interface TaxCodeResult {
  code?: string;
  errors?: FieldErrors;
}

async function calculateCF(KIV: Kiv, values: FormValues): Promise<TaxCodeResult> {
  const isGiven = (name: string) => String(values[name] ?? "").length >= (name === "birthday" ? FULL_DATE : 1);
  const missing = SOURCES.filter((name) => !isGiven(name));
  if (missing.length > 0) return { errors: { idnumber: incomplete(missing) } };
  const answer = await KIV.ajaxRest<string>({
    searchPath: "users_cfcalc",
    querystring: Object.fromEntries(SOURCES.map((name) => [name, values[name]])),
    ajax: { options: { method: "GET" } },
    bypassCheckResponse: true,
  });
  if (answer.result === "OK") return { code: String(answer.return ?? "") };
  if (answer.exception === "VELQUIN_CF_FIELDS_MISSING") {
    const named = (answer.msg ?? "").split(",").map((name) => name.trim());
    return { errors: { idnumber: incomplete(named.filter(Boolean)) } };
  }
  throw new Refusal(answer.msg);
}

interface TaxCodeButtonProps {
  values: FormValues;
  onResult(result: TaxCodeResult): void;
}

export function TaxCodeButton({ values, onResult }: TaxCodeButtonProps) {
  const KIV = useKiv();
  const [isCalculating, setCalculating] = useState(false);
  if (values.idtype !== undefined && values.idtype !== TAX_CODE) return null;
  if (isCalculating) return <UiSpinner />;
  const calculate = async () => {
    setCalculating(true);
    try {
      onResult(await calculateCF(KIV, values));
    } catch (failure) {
      KIV.execute("KIV:alert:danger", { msg: reasonOf(failure) || t("Something Went Wrong") });
    }
    setCalculating(false);
  };
  return (
    <button type="button" id="cfCalcButton" className="qv-link" onClick={calculate}>
      {t("Ssn Calc Button")}
    </button>
  );
}
