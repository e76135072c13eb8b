export { PasswordField } from "./password-field.tsx";
export { useNewPassword } from "./use-new-password.ts";
