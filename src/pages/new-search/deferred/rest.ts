import type { Kiv } from "../../../core/kiv.ts";
import { omitKeys } from "../../../utilities/record-keys.ts";
import { questions } from "../../../visit/answers.ts";
import { changeVisit, readVisit } from "../../../visit/visit.ts";
import type { Wishes } from "../criteria/preselection.ts";

/** What the clinic has been asked for of the services that were searched together; told once. */
export function takeAsked(KIV: Kiv): string[] {
  const asked = readVisit(KIV, "asked") ?? [];
  changeVisit(KIV, { asked: undefined });
  return asked;
}

/** Addresses from before such a request name all services: only the rest is searched again. */
export function withoutAsked(wishes: Wishes, asked: readonly string[]): Wishes {
  const { all_activityids: activities, all_typologyids: typologies } = wishes;
  if (!Array.isArray(activities) || !Array.isArray(typologies)) return wishes;
  const rest = activities
    .map((activityid, position) => ({ activityid, typologyid: typologies[position] }))
    .filter(({ activityid }) => !asked.includes(String(activityid)));
  const [first] = rest;
  if (!first || rest.length === activities.length) return wishes;
  return {
    ...omitKeys(wishes, questions.service),
    ...first,
    ...(rest.length > 1 && {
      all_activityids: rest.map(({ activityid }) => activityid),
      all_typologyids: rest.map(({ typologyid }) => typologyid),
    }),
  };
}
