import type { EndpointCall } from "../kernel/endpoint.ts";
import { type Fields, isRecord, toInteger, toItemList, toText, toTextList } from "../kernel/fields.ts";
import { refusal } from "../kernel/responses.ts";
import { DAY_SECONDS, getStartOfDay, HOUR_SECONDS, type WallSeconds } from "../kernel/time.ts";
import { BOOKABLE_DAYS } from "./schedule.ts";
import { createSlotId } from "./slot-record.ts";
import { type BookableSlot, createSlotFinder, getSearchStart } from "./slot-search.ts";

interface Solution {
  solutionid: string;
  slots: BookableSlot[];
  /** Seconds from the first start to the last end. */
  duration: number;
}

const MAX_WAIT_BETWEEN_APPOINTMENTS_SECONDS = 2 * HOUR_SECONDS;
const MAX_SOLUTIONS_PER_DAY = 6;

const createActivityCriteria = (query: Fields, activity: Fields): Fields => ({
  ...query,
  activityid: activity.activityid,
  ...(toTextList(activity.resourceids).length ? { resourceid: toTextList(activity.resourceids) } : {}),
  ...(toText(activity.resource_consumerid) ? { resource_consumerid: activity.resource_consumerid } : {}),
});

/**
 * Finds the earliest slot at the same location and with the same insurance for each further service. Returns undefined
 * if a service has no such slot, or if the patient would wait too long.
 */
const combineSlots = (first: BookableSlot, otherSlots: BookableSlot[][]): BookableSlot[] | undefined => {
  const slots = [first];
  for (const candidates of otherSlots) {
    const previousSlot = slots.at(-1) ?? first;
    const nextSlot = candidates.find(
      ({ areaid, insurance, start }) =>
        areaid === first.areaid && insurance === first.insurance && start >= previousSlot.end,
    );
    if (!nextSlot || nextSlot.start - previousSlot.end > MAX_WAIT_BETWEEN_APPOINTMENTS_SECONDS) return undefined;
    slots.push(nextSlot);
  }
  return slots;
};

const createSolutions = ([firstSlots = [], ...otherSlots]: BookableSlot[][]): Solution[] => {
  const solutionsByKey = new Map<string, Solution>();
  for (const first of firstSlots) {
    const slots = combineSlots(first, otherSlots);
    const last = slots?.at(-1);
    if (!slots || !last) continue;
    // If solutions differ only in the first appointment, keeps the one that starts last, because its wait is the
    // shortest.
    const key = slots.slice(1).map(createSlotId).join("_") || createSlotId(first);
    solutionsByKey.set(key, { solutionid: slots.map(createSlotId).join("_"), slots, duration: last.end - first.start });
  }
  const countsByDayAndInsurance = new Map<string, number>();
  return [...solutionsByKey.values()].filter(({ slots: [first] }) => {
    const key = `${getStartOfDay(first?.start ?? 0)} ${first?.insurance.insuranceid}`;
    const count = (countsByDayAndInsurance.get(key) ?? 0) + 1;
    countsByDayAndInsurance.set(key, count);
    return count <= MAX_SOLUTIONS_PER_DAY;
  });
};

/** Finds combinations of slots for several services. `nextResults` is the day on which the next search continues. */
export const findSolutions = (call: EndpointCall): { solutions: Solution[]; nextResults: WallSeconds } => {
  const { clinic, data } = call;
  const { activities, nextResults, ...query } = data;
  const requestedActivities = toItemList(activities).filter(isRecord);
  if (!requestedActivities.length || requestedActivities.length > 5)
    throw refusal("Please choose up to five services.");
  const finders = requestedActivities.map((activity) =>
    createSlotFinder(call, createActivityCriteria(query, activity)),
  );
  const end = getStartOfDay(clinic.wallSeconds()) + BOOKABLE_DAYS * DAY_SECONDS;
  let day = getStartOfDay(Math.max(toInteger(nextResults) || getSearchStart(clinic, data), clinic.wallSeconds()));
  let solutions: Solution[] = [];
  while (!solutions.length && day < end) {
    solutions = createSolutions(finders.map((finder) => finder.findSlots(day, 7)));
    day += 7 * DAY_SECONDS;
  }
  return { solutions, nextResults: day };
};
