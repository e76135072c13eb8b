export { useNewPassword } from "./new-password.ts";
export { PasswordField } from "./password-field.tsx";
