export { getPrivacyPolicyUrl, isExternalType, isPrivacyPolicyExternal, privacyLanguage } from "./privacy-policy.ts";
export { PrivacyPolicyDialog } from "./privacy-policy-dialog.tsx";
