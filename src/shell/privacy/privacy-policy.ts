import type { Digits } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { wholeNumber } from "../../utilities/numbers.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    generalPrivacyCommunicationType: Digits;
    privacyUrl: string;
    /** For people without an account. */
    ot_generalPrivacyCommunicationType: Digits;
    ot_userInfoPolicy: { kivPrivacy?: { url?: string } };
  }
}

/** Clinics keep a privacy page of their own for each kind of sign-in. */
function ownPage(KIV: Kiv, isOneTimeRegistration: boolean): { type: unknown; url: string | undefined } {
  const setting = KIV.config.getInstanceConfig.bind(KIV.config);
  if (isOneTimeRegistration || KIV.isOneTimeUser()) {
    return { type: setting("ot_generalPrivacyCommunicationType"), url: setting("ot_userInfoPolicy")?.kivPrivacy?.url };
  }
  if (KIV.isSSOUser()) {
    const privacy = setting("singleSignOn")?.privacyPolicyConfigurations ?? {};
    return { type: privacy.generalPrivacyCommunicationType, url: privacy.privacyUrl };
  }
  return { type: setting("generalPrivacyCommunicationType"), url: setting("privacyUrl") };
}

export const isExternalType = (KIV: Kiv, type: unknown): boolean =>
  wholeNumber(type) === KIV.constants.KIV_PRIVACY_TYPE_EXTERNAL;

/** The language of a page that is written for the patient. */
export const privacyLanguage = (KIV: Kiv): string => KIV.checkUserLanguage() ?? String(KIV.config.get("lang"));

/** Whether the clinic's privacy text stands on a page of its own and not on the platform's. */
export const isPrivacyPolicyExternal = (KIV: Kiv, isOneTimeRegistration = false): boolean =>
  isExternalType(KIV, ownPage(KIV, isOneTimeRegistration).type);

export function getPrivacyPolicyUrl(KIV: Kiv, isOneTimeRegistration = false): string {
  const { type, url = "" } = ownPage(KIV, isOneTimeRegistration);
  if (isExternalType(KIV, type)) return url;
  const parameters = [
    `dbName=${encodeURIComponent(KIV.getDbName())}`,
    `lang=${encodeURIComponent(privacyLanguage(KIV))}`,
    "ignore_css=true",
    ...(KIV.isSSOUser() ? ["ssoRegistration=true"] : []),
    ...(isOneTimeRegistration ? ["otRegistration=true"] : []),
  ];
  return [KIV.config.getAccessPointConfig("guest")?.privacy, ...parameters].join("&");
}
