export { getPrivacyLanguage, getPrivacyPolicyUrl, isExternalType, isPrivacyPolicyExternal } from "./privacy-policy.ts";
export { PrivacyPolicyDialog } from "./privacy-policy-dialog.tsx";
