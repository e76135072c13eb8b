import { getAgeFromDate } from "../../core/formats/calendar-days.ts";
import type { Kiv } from "../../core/kiv.ts";
import { isUnproven } from "../../core/session/owed-proof.ts";
import { t } from "../../phrases/translator.ts";
import { secondSurname, type UserFields } from "../../records/user-fields.ts";
import { empty } from "../../utilities/index.ts";

function details(KIV: Kiv, { gender, birthday, city }: UserFields): string {
  const age = birthday ? getAgeFromDate(KIV, birthday) : Number.NaN;
  return [
    !empty(gender) && (gender === "M" ? t("KIV Gender Male") : t("KIV Gender Female")),
    Number.isFinite(age) && t("KIV User Age", [age]),
    city,
  ]
    .filter(Boolean)
    .join(" · ");
}

/** Who is signed in, once that is certain. */
export const signedInName = (KIV: Kiv): string =>
  isUnproven(KIV) ? "" : userSummary(KIV, KIV.getLoggedUserData() ?? {}).name;

export const userSummary = (KIV: Kiv, user: UserFields) => ({
  name: [user.social_name || user.fname, user.lname, secondSurname(user)].filter(Boolean).join(" "),
  details: details(KIV, user),
});
