/*
 * Decides from `KIV` which links a person gets and what two of them do. The conditions keep no
 * state, so each call reflects the current user and settings. `openDownloads` and `openBlog`
 * return a function to run later, and `openBlog` returns null if the blog is not set to open
 * externally.
 */
import type { Flag } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { PORTAL, TEST_PORTAL } from "../core/session/insurer-portal.ts";
import { empty } from "../utilities/index.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    personalHealthRecord: Flag;
    defaultDownloadsPath: string;
    disableLogin: Flag;
  }
}

/** Staff who may see the clinic's appointments see them by day. */
export const opensAgenda = (KIV: Kiv): boolean =>
  KIV.isAdminLoggedIn() && !empty(KIV.getLoggedUserDataField("is_allowed_to_access_my_reservations_page"));

export const hasHealthRecord = (KIV: Kiv): boolean => KIV.config.isSettingOn("personalHealthRecord");

export const seesProfile = (KIV: Kiv): boolean => KIV.TM.isMenuPageVisibileForUserRole("profile");

/** The phone's menu then leads to what otherwise stands in the profile. */
export const missesProfile = (KIV: Kiv): boolean => KIV.isLoggedIn() && !seesProfile(KIV) && !KIV.isOneTimeUser();

export const offersSignIn = (KIV: Kiv): boolean => !KIV.isLoggedIn() && !KIV.config.isSettingOn("disableLogin", true);

export const saysHowToReach = ({ config }: Kiv): boolean =>
  Boolean(config.getInstanceConfig("kivContactsDescription") || config.getInstanceConfig("adminPhone"));

export const hasRelatives = (KIV: Kiv): boolean =>
  !KIV.isAdminLoggedIn() && KIV.config.allowFamilies() && !empty(KIV.getLoggedUserDataField("parents"));

export function managesPrivacyHere(KIV: Kiv): boolean {
  const database = KIV.getDbName();
  if (KIV.isAdminLoggedIn()) return false;
  // On `TEST_PORTAL` the kind of user decides, on `PORTAL` the answer is false, and on any other
  // database it is true. Staff have already been ruled out.
  return database === TEST_PORTAL ? !KIV.isOrvessaUser() : database !== PORTAL;
}

export const openDownloads = (KIV: Kiv) => () => {
  // Read when the link is opened, not when the opener is created. Without a URL, the app's own
  // page opens.
  const address = KIV.TM.getMenuPageUrl("downloads");
  if (address) KIV.DM.openURLNewTab(address, KIV.config.isMobileApp());
  else KIV.changePage("downloads");
};

export function openBlog(KIV: Kiv): (() => unknown) | null {
  if (!KIV.TM.getMenuPageCustomValue("blog", "blogOpenExternal")) return null;
  return () => window.open(KIV.TM.getMenuPageUrl("blog"), "_system", "noopener");
}
