export {
  getPrivacyLanguage,
  getPrivacyPolicyUrl,
  isExternalPrivacyType,
  isPrivacyPolicyExternal,
} from "./privacy-policy.ts";
export { PrivacyPolicyDialog } from "./privacy-policy-dialog.tsx";
