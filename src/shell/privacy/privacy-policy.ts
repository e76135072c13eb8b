/*
 * Decides which privacy policy applies to the current user and where it can be opened. The type
 * and URL are read as a pair from one of three groups of settings, and the exported functions for
 * the external check and the URL both start from that pair. An external policy keeps its
 * configured URL, while any other gets one built from the guest access point.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { NumericValue } from "../../core/platform-data.ts";
import { toInteger } from "../../utilities/numbers.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    generalPrivacyCommunicationType: NumericValue;
    privacyUrl: string;
    /** For one-time users, who have no account. */
    ot_generalPrivacyCommunicationType: NumericValue;
    ot_userInfoPolicy: { kivPrivacy?: { url?: string } };
  }
}

/** Returns the type and URL of the clinic's privacy policy, which depend on how the user signs in. */
function getPrivacyPolicySettings(
  KIV: Kiv,
  isOneTimeRegistration: boolean,
): { type: unknown; url: string | undefined } {
  const setting = KIV.config.getInstanceConfig.bind(KIV.config);
  // Comes before the single sign-on check, so one-time settings win if both apply.
  if (isOneTimeRegistration || KIV.isOneTimeUser()) {
    return { type: setting("ot_generalPrivacyCommunicationType"), url: setting("ot_userInfoPolicy")?.kivPrivacy?.url };
  }
  if (KIV.isSSOUser()) {
    // Without such a configuration, type and URL are both undefined instead of causing an error.
    const privacy = setting("singleSignOn")?.privacyPolicyConfigurations ?? {};
    return { type: privacy.generalPrivacyCommunicationType, url: privacy.privacyUrl };
  }
  return { type: setting("generalPrivacyCommunicationType"), url: setting("privacyUrl") };
}

export const isExternalPrivacyType = (KIV: Kiv, type: unknown): boolean =>
  toInteger(type) === KIV.constants.KIV_PRIVACY_TYPE_EXTERNAL;

export const getPrivacyLanguage = (KIV: Kiv): string => KIV.checkUserLanguage() ?? String(KIV.config.get("lang"));

/** Whether the clinic's privacy policy is on another website instead of the platform's. */
export const isPrivacyPolicyExternal = (KIV: Kiv, isOneTimeRegistration = false): boolean =>
  isExternalPrivacyType(KIV, getPrivacyPolicySettings(KIV, isOneTimeRegistration).type);

export function getPrivacyPolicyUrl(KIV: Kiv, isOneTimeRegistration = false): string {
  const { type, url = "" } = getPrivacyPolicySettings(KIV, isOneTimeRegistration);
  if (isExternalPrivacyType(KIV, type)) return url;
  const parameters = [
    `dbName=${encodeURIComponent(KIV.getDbName())}`,
    `lang=${encodeURIComponent(getPrivacyLanguage(KIV))}`,
    "ignore_css=true",
    ...(KIV.isSSOUser() ? ["ssoRegistration=true"] : []),
    ...(isOneTimeRegistration ? ["otRegistration=true"] : []),
  ];
  // The parameters are joined with "&", so the configured address must already contain its "?", as
  // in "guest.php?service=Privacy&dbName=...".
  return [KIV.config.getAccessPointConfig("guest")?.privacy, ...parameters].join("&");
}
