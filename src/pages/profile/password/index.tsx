export { PasswordField, type PasswordFieldProps } from "./password-field.tsx";
export { markRules, type NamedPasswordRule, type PasswordRole, passwordRules, signedInRole } from "./rules.ts";
export { checkPassword, type PasswordCheck, type PasswordState, validateStrength } from "./strength.ts";
