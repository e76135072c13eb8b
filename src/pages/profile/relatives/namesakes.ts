import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { keepDraft } from "../../../core/memory/drafts.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { t } from "../../../phrases/translator.ts";
import { fullName, type UserFields, withClinicsBirthday } from "../../../records/user-fields.ts";
import { askQuestion } from "../../../shell/question.ts";
import { comparable } from "../../../utilities/comparable.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { writtenName } from "../../../utilities/person-data.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { answeredOnly } from "../validation/index.ts";
import { readFamily } from "./changes.ts";

/** Somebody who is typed in anew may be known by that name: twice in the clinic's list, they would miss their visits. */

/** In any order: people take the field for the first name for that of the last. */
const wordsOf = (name: string) => comparable(writtenName(name)).split(" ").filter(Boolean).sort().join(" ");

export function hasSameName(one: UserFields, other: UserFields): boolean {
  const [words, others] = [one, other].map(({ fname = "", lname = "" }) => wordsOf(`${fname} ${lname}`));
  return words !== "" && words === others;
}

function haveOtherBirthdays(one: UserFields, other: UserFields): boolean {
  const [day, otherDay] = [one, other].map((user) => withClinicsBirthday(user).birthday);
  return !empty(day) && !empty(otherDay) && day !== otherDay;
}

/**
 * A father and his son may have one name. Nothing when the holder doesn't say. Whoever wanted an account of their own is
 * taken for the holder unless the birthday is another one; whoever adds to their family is always asked.
 */
export async function isHolder(KIV: Kiv, typed: UserFields, isAdding = false): Promise<boolean | undefined> {
  const holder = KIV.getLoggedUserData() ?? {};
  if (!hasSameName(holder, typed)) return false;
  if (!isAdding && !haveOtherBirthdays(holder, typed)) return true;
  const name = fullName(typed).trim();
  const choice = await askQuestion(KIV, t("Kiv Holder Namesake", [escapeMarkup(name)]), [
    { action: "other", label: t("Kiv Relative Other", [name]) },
    { action: "same", label: t("Kiv Holder Same") },
  ]);
  return choice && choice === "same";
}

/** Whose id in the family the new one has, told by the holder; empty for somebody else, and nothing without an answer. */
export async function findInFamily(KIV: Kiv, typed: UserFields): Promise<string | undefined> {
  const outcome = awaitOutcome(KIV, { about: fullName(typed).trim() });
  // Another window, or the clinic, may have added them.
  const family = (await readFamily(KIV)) ?? KIV.getLoggedUserData()?.parents ?? {};
  const known = KIV.getLoggedUserData()?.parents_info ?? {};
  const id = Object.keys(family).find((one) =>
    hasSameName(known[one]?.fname ? known[one] : { fname: family[one] ?? "" }, typed),
  );
  if (id === undefined) return "";
  if (!outcome.isHere()) {
    outcome.tell({ type: "warning", msg: t("Kiv Profile Left Unsaved") });
    return undefined;
  }
  const choice = await askQuestion(KIV, t("Kiv Relative Known", [escapeMarkup(family[id])]), [
    { action: "other", label: t("Kiv Relative Other", [fullName(typed).trim()]) },
    { action: "same", label: t("Kiv Relative Known Same") },
  ]);
  return choice && (choice === "same" ? id : "");
}

/** The draft of what the clinic lacks of a known person. */
export const completionDraft = (id: Id) => `completion-${id}`;

/** What the clinic still lacks of them is asked on the way to a booking, and nobody types it again. */
export function keepTyped(KIV: Kiv, id: Id, typed: UserFields): void {
  const answers = Object.entries(answeredOnly({ ...typed })).filter(([name]) => !name.startsWith("privacy"));
  keepDraft(KIV, completionDraft(id), Object.fromEntries(answers) as Parameters<typeof keepDraft>[2]);
}
