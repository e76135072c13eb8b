/*
 * Builds the name and the line of personal details shown for a user. Both are lists of optional
 * parts from which the missing ones are filtered, so no stray separators remain.
 */
import { getAgeFromDate } from "../../core/formats/calendar-days.ts";
import type { Kiv } from "../../core/kiv.ts";
import { isUnverified } from "../../core/session/pending-verification.ts";
import { getSecondSurname, type UserFields } from "../../records/user-fields.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/index.ts";

function formatUserDetails(KIV: Kiv, { gender, birthday, city }: UserFields): string {
  // NaN stands for a missing birthday and fails the `isFinite` check below. An age of 0 is kept,
  // because the filter sees the translated text and not the number.
  const age = birthday ? getAgeFromDate(KIV, birthday) : Number.NaN;
  return [
    !empty(gender) && (gender === "M" ? t("KIV Gender Male") : t("KIV Gender Female")),
    Number.isFinite(age) && t("KIV User Age", [age]),
    city,
  ]
    .filter(Boolean)
    .join(" · ");
}

/** Returns "" if the user is not signed in or is unverified. */
export const getSignedInName = (KIV: Kiv): string =>
  isUnverified(KIV) ? "" : getUserSummary(KIV, KIV.getLoggedUserData() ?? {}).name;

/**
 * A social name replaces only the first name; the surnames still follow it.
 */
export const getUserSummary = (KIV: Kiv, user: UserFields) => ({
  name: [user.social_name || user.fname, user.lname, getSecondSurname(user)].filter(Boolean).join(" "),
  details: formatUserDetails(KIV, user),
});
