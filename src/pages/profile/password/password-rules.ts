import type { Kiv } from "../../../core/kiv.ts";
import type { PasswordRule } from "../../../kit/index.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";

export type PasswordRole = "patient" | "admin";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** The password rules by role. The platform checks them. */
    passwordComplexityRules: Partial<Record<PasswordRole, Record<string, unknown>>>;
  }
}

export interface NamedPasswordRule extends PasswordRule {
  name: string;
}

const RULE_LABEL_KEYS: Record<string, string | undefined> = declareTranslationKeys({
  upper: "Kiv Password Uppercase",
  numeric: "Kiv Password Number",
  special: "Kiv Password Special Character",
});

/**
 * The rule against previous passwords. It is not shown while the user types, because only the platform knows previous
 * passwords.
 */
const REUSE_LIMIT_RULE_NAME = "reuse_limit";

export const getSignedInRole = (KIV: Kiv): PasswordRole => (KIV.isAdminLoggedIn() ? "admin" : "patient");

/** Returns the rules of a role with their labels, before any check. */
export function getPasswordRules(KIV: Kiv, role: PasswordRole): NamedPasswordRule[] {
  const rules = KIV.config.getInstanceConfig("passwordComplexityRules")?.[role] ?? {};
  return Object.entries(rules)
    .filter(([name, value]) => name !== REUSE_LIMIT_RULE_NAME && !empty(value))
    .map(([name, value]) => {
      const labelKey = toInteger(value) === 1 ? RULE_LABEL_KEYS[name] : undefined;
      // Translates twice, because a clinic can set the key of another translation as a rule's label.
      return { name, check: "INIT", label: labelKey ? t(labelKey) : t(t(name, [value])) };
    });
}

/** Marks the broken rules as "ERROR" and all others as "OK". */
export const markRules = <Rule extends NamedPasswordRule>(
  rules: readonly Rule[],
  brokenRules: readonly string[],
): Rule[] => rules.map((rule) => ({ ...rule, check: brokenRules.includes(rule.name) ? "ERROR" : "OK" }));
