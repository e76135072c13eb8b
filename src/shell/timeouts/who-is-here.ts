import type { Kiv } from "../../core/kiv.ts";
import { isUnproven } from "../../core/session/owed-proof.ts";
import { t } from "../../phrases/translator.ts";

/** The next person at a kiosk reads whose session it is; nobody is named who has yet to prove that. */
export function whoIsHere(KIV: Kiv): string {
  if (!KIV.isLoggedIn() || isUnproven(KIV)) return "";
  const { social_name, fname, lname } = KIV.getLoggedUserData() ?? {};
  return t("Kiosk Person", [[social_name || fname, lname].filter(Boolean).join(" ")]);
}
