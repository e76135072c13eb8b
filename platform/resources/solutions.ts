import { refusal } from "../kernel/answers.ts";
import type { Call } from "../kernel/endpoint.ts";
import { type Fields, isRecord, list, text, texts, whole } from "../kernel/fields.ts";
import { DAY, HOUR, startOfDay, type WallSeconds } from "../kernel/time.ts";
import { bookableDays } from "./schedule.ts";
import { slotId } from "./slot-record.ts";
import { type FoundSlot, firstDayWanted, slotFinder } from "./slot-search.ts";

interface Solution {
  solutionid: string;
  slots: FoundSlot[];
  /** Seconds from the first start to the last end. */
  duration: number;
}

/** Longest wait between two appointments of a solution. */
const longestWait = 2 * HOUR;
const solutionsPerDay = 6;

const wantedBy = (query: Fields, activity: Fields): Fields => ({
  ...query,
  activityid: activity.activityid,
  ...(texts(activity.resourceids).length ? { resourceid: texts(activity.resourceids) } : {}),
  ...(text(activity.resource_consumerid) ? { resource_consumerid: activity.resource_consumerid } : {}),
});

/** Each appointment as soon as possible after the one before, at the same place. */
const chain = (first: FoundSlot, others: FoundSlot[][]): FoundSlot[] | undefined => {
  const slots = [first];
  for (const candidates of others) {
    const before = slots.at(-1) ?? first;
    const next = candidates.find((one) => one.areaid === first.areaid && one.start >= before.end);
    if (!next || next.start - before.end > longestWait) return undefined;
    slots.push(next);
  }
  return slots;
};

const solutionsOfWeek = ([firsts = [], ...others]: FoundSlot[][]): Solution[] => {
  const found = new Map<string, Solution>();
  for (const first of firsts) {
    const slots = chain(first, others);
    const last = slots?.at(-1);
    if (!slots || !last) continue;
    // Of several beginnings that end with the same appointments only the latest saves waiting.
    const key = slots.slice(1).map(slotId).join("_") || slotId(first);
    found.set(key, { solutionid: slots.map(slotId).join("_"), slots, duration: last.end - first.start });
  }
  const perDay = new Map<WallSeconds, number>();
  return [...found.values()].filter(({ slots: [first] }) => {
    const day = startOfDay(first?.start ?? 0);
    perDay.set(day, (perDay.get(day) ?? 0) + 1);
    return (perDay.get(day) ?? 0) <= solutionsPerDay;
  });
};

/** Several services on one visit. `nextResults` is the day on which the next answer goes on. */
export const findSolutions = (call: Call): { solutions: Solution[]; nextResults: WallSeconds } => {
  const { clinic, data } = call;
  const { activities, nextResults, ...query } = data;
  const wanted = list(activities).filter(isRecord);
  if (!wanted.length || wanted.length > 5) throw refusal("Please choose up to five services.");
  const finders = wanted.map((activity) => slotFinder(call, wantedBy(query, activity)));
  const end = startOfDay(clinic.wall()) + bookableDays * DAY;
  let day = startOfDay(Math.max(whole(nextResults) || firstDayWanted(clinic, data), clinic.wall()));
  let solutions: Solution[] = [];
  while (!solutions.length && day < end) {
    solutions = solutionsOfWeek(finders.map((finder) => finder.during(day, 7)));
    day += 7 * DAY;
  }
  return { solutions, nextResults: day };
};
