import type { Kiv } from "../../../core/kiv.ts";
import type { PasswordRule } from "../../../kit/index.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";

export type PasswordRole = "patient" | "admin";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** What a password must have, by role; the platform checks it. */
    passwordComplexityRules: Partial<Record<PasswordRole, Record<string, unknown>>>;
  }
}

export interface NamedPasswordRule extends PasswordRule {
  name: string;
}

const switchedRules: Record<string, string | undefined> = phraseKeys({
  upper: "Kiv Password Uppercase",
  numeric: "Kiv Password Number",
  special: "Kiv Password Special Character",
});

/** The platform alone knows earlier passwords, so there is nothing to show while somebody types. */
const REUSE_LIMIT = "reuse_limit";

export const signedInRole = (KIV: Kiv): PasswordRole => (KIV.isAdminLoggedIn() ? "admin" : "patient");

/** The rules of a role, not yet tested, worded for the person who types. */
export function passwordRules(KIV: Kiv, role: PasswordRole): NamedPasswordRule[] {
  const rules = KIV.config.getInstanceConfig("passwordComplexityRules")?.[role] ?? {};
  return Object.entries(rules)
    .filter(([name, value]) => name !== REUSE_LIMIT && !empty(value))
    .map(([name, value]) => {
      const known = wholeNumber(value) === 1 ? switchedRules[name] : undefined;
      // The clinic's wording of a rule may itself name one of the app's texts.
      return { name, check: "INIT", label: known ? t(known) : t(t(name, [value])) };
    });
}

/** Marks the rules that the platform found broken; the others are met. */
export const markRules = <Rule extends NamedPasswordRule>(rules: readonly Rule[], broken: readonly string[]): Rule[] =>
  rules.map((rule) => ({ ...rule, check: broken.includes(rule.name) ? "ERROR" : "OK" }));
