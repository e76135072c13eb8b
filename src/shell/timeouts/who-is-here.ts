import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";

/** The next person at a kiosk reads whose session it is. */
export function whoIsHere(KIV: Kiv): string {
  const { social_name, fname, lname } = KIV.getLoggedUserData() ?? {};
  return t("Kiosk Person", [[social_name || fname, lname].filter(Boolean).join(" ")]);
}
