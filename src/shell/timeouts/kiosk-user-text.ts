import type { Kiv } from "../../core/kiv.ts";
import { isUnverified } from "../../core/session/pending-verification.ts";
import { t } from "../../translations/translator.ts";

/**
 * Names the signed-in user, so that the next person at a kiosk notices the session. Returns "" if the user is not
 * signed in or is unverified.
 */
export function getKioskUserText(KIV: Kiv): string {
  if (!KIV.isLoggedIn() || isUnverified(KIV)) return "";
  const { social_name, fname, lname } = KIV.getLoggedUserData() ?? {};
  return t("Kiosk Person", [[social_name || fname, lname].filter(Boolean).join(" ")]);
}
