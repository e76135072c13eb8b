import type { Kiv } from "../../../core/kiv.ts";
import { isPostalCode, postalCodeExample } from "../../../core/navigation/postal-codes.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { birthdayProblem } from "./birthday.ts";
import { isEmailAddress } from "./email.ts";

export { birthdayProblem } from "./birthday.ts";
export { parseEmptyData } from "./blank-values.ts";
export { isEmailAddress } from "./email.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivValidateZipCode: import("../../../core/envelope.ts").Flag;
  }
}

/** An answer that the form demands. */
export interface DemandedField {
  /** Name of the user's field, under which the platform reports problems too. */
  name: string;
  kind: "text" | "email" | "postcode" | "birthday" | "date" | "consent";
  value: unknown;
  /** Says what to do when the answer is missing. */
  message: string;
  /** Of a date whose parts the clinic chooses: how long a complete one is. */
  length?: number;
}

const FULL_DATE = 10;

function postcodeProblem(KIV: Kiv, code: string): string | undefined {
  if (empty(KIV.config.getInstanceConfig("kivValidateZipCode"))) return undefined;
  const prefix = KIV.config.getInstanceConfig("defaultPrefix");
  return isPostalCode(prefix, code) ? undefined : t("KIV Invalid Zip Code Format", [postalCodeExample(prefix)]);
}

/** What the person has to mend in this field; nothing when it is right. */
export function fieldProblem(KIV: Kiv, field: DemandedField, isRelative = false): string | undefined {
  const { kind, message } = field;
  if (kind === "consent") return field.value === true ? undefined : message;
  const text = String(field.value ?? "");
  switch (kind) {
    case "email":
      return isEmailAddress(text) ? undefined : message;
    case "birthday":
      return birthdayProblem(KIV, text, message, isRelative);
    case "date":
      return text.length >= (field.length ?? FULL_DATE) ? undefined : message;
    default:
      if (!text.trim()) return message;
      return kind === "postcode" ? postcodeProblem(KIV, text) : undefined;
  }
}

/** All problems at once, by field name and in the order of the form, so that the person mends them in one go. */
export function fieldProblems(KIV: Kiv, fields: readonly DemandedField[], isRelative = false): Record<string, string> {
  const problems = fields.map((field) => [field.name, fieldProblem(KIV, field, isRelative)] as const);
  return Object.fromEntries(problems.flatMap(([name, problem]) => (problem ? [[name, problem]] : [])));
}
