/*
 * Decides which links and actions the menus may offer, from the clinic's settings, the signed-in
 * user and the menu's page settings. Most functions answer yes or no; the last two return
 * functions that open a page when called.
 */
import type { Kiv } from "../core/kiv.ts";
import type { Flag } from "../core/platform-data.ts";
import { INSURER_PORTAL_DB_NAME, TEST_INSURER_PORTAL_DB_NAME } from "../core/session/insurer-portal.ts";
import { empty } from "../utilities/index.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    personalHealthRecord: Flag;
    defaultDownloadsPath: string;
    disableLogin: Flag;
  }
}

export const isHealthRecordEnabled = (KIV: Kiv): boolean => KIV.config.isSettingOn("personalHealthRecord");

export const canSeeProfile = (KIV: Kiv): boolean => KIV.TM.isMenuPageVisibileForUserRole("profile");

/**
 * Returns whether the profile page is hidden for this signed-in user. The phone's menu then links to parts of the
 * profile instead.
 */
export const isProfileHidden = (KIV: Kiv): boolean => KIV.isLoggedIn() && !canSeeProfile(KIV) && !KIV.isOneTimeUser();

export const shouldOfferSignIn = (KIV: Kiv): boolean =>
  !KIV.isLoggedIn() && !KIV.config.isSettingOn("disableLogin", true);

export const hasClinicContactDetails = ({ config }: Kiv): boolean =>
  Boolean(config.getInstanceConfig("kivContactsDescription") || config.getInstanceConfig("adminPhone"));

/**
 * Needs a user who is not an administrator, a clinic that allows families and a `parents` field
 * that is not empty.
 */
export const hasFamilyMembers = (KIV: Kiv): boolean =>
  !KIV.isAdminLoggedIn() && KIV.config.allowFamilies() && !empty(KIV.getLoggedUserDataField("parents"));

export function canManagePrivacy(KIV: Kiv): boolean {
  const database = KIV.getDbName();
  if (KIV.isAdminLoggedIn()) return false;
  // The test portal decides by user, the live portal refuses everybody, and any other database
  // allows it. Administrators have been turned away above.
  return database === TEST_INSURER_PORTAL_DB_NAME ? !KIV.isOrvessaUser() : database !== INSURER_PORTAL_DB_NAME;
}

export const createDownloadsOpener = (KIV: Kiv) => () => {
  // The URL is looked up at the click, not when the opener is created. Without one, the app's own
  // downloads page opens.
  const url = KIV.TM.getMenuPageUrl("downloads");
  if (url) KIV.DM.openURLNewTab(url, KIV.config.isMobileApp());
  else KIV.changePage("downloads");
};

/**
 * Null means that the blog is not set to open outside the app, so callers must check before
 * calling the result.
 */
export function getExternalBlogOpener(KIV: Kiv): (() => unknown) | null {
  if (!KIV.TM.getMenuPageCustomValue("blog", "blogOpenExternal")) return null;
  return () => window.open(KIV.TM.getMenuPageUrl("blog"), "_system", "noopener");
}
