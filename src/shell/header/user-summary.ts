import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../core/translator.ts";
import { secondSurname, type UserFields } from "../../records/user-fields.ts";
import { dateStyle, empty } from "../../utilities/index.ts";

/** Whole years from the birthday, as the clinic writes dates, to the given day. */
export function ageOf(KIV: Kiv, birthday: string, today = new Date()): number {
  const parts = birthday.split("/").map(Number);
  const part = (name: "d" | "m" | "Y") => parts[dateStyle(KIV).order.indexOf(name)] ?? Number.NaN;
  const years = today.getFullYear() - part("Y");
  const isBefore = (today.getMonth() + 1 - part("m") || today.getDate() - part("d")) < 0;
  return isBefore ? years - 1 : years;
}

function details(KIV: Kiv, { gender, birthday, city }: UserFields): string {
  const age = birthday ? ageOf(KIV, birthday) : Number.NaN;
  return [
    !empty(gender) && (gender === "M" ? t("KIV Gender Male") : t("KIV Gender Female")),
    Number.isFinite(age) && t("KIV User Age", [age]),
    city,
  ]
    .filter(Boolean)
    .join(" · ");
}

export const userSummary = (KIV: Kiv, user: UserFields) => ({
  name: [user.social_name || user.fname, user.lname, secondSurname(user)].filter(Boolean).join(" "),
  details: details(KIV, user),
});
