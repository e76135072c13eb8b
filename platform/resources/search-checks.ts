/*
 * Answers three questions about a set of search criteria without listing slots: whether a free
 * time exists, on which date the first one is, and between which hours the matching doctors work.
 * The first two share one search and differ when it finds nothing: one refuses, the other returns
 * an empty answer. The third reads weekly hours and does not look for free times.
 */
import { ok, refusal } from "../kernel/answers.ts";
import { type Call, type Endpoint, fn, rest } from "../kernel/endpoint.ts";
import { criteriaFields, fittingOffers } from "./criteria.ts";
import { type FoundSlot, firstDayWanted, slotFinder } from "./slot-search.ts";

/** The first free time that fits the criteria. */
const firstFree = (call: Call): FoundSlot | undefined =>
  slotFinder(call, call.data).nextWeek(firstDayWanted(call.clinic, call.data))[0];

export const searchChecks: Endpoint[] = [
  fn("GET", "check_availabilities", "anyone", { accepts: `${criteriaFields} mergerType` }, (call) => {
    if (firstFree(call)) return ok();
    throw refusal("There is no free time for this choice.", "VELQUIN_CHECK_NO_AVAILABILITIES");
  }),

  rest("GET", "availabilities/_firstdate", "anyone", {}, (call) => {
    const first = firstFree(call);
    return ok(first ? { start_date: first.start, formatted_start_date: call.clinic.date(first.start) } : {});
  }),

  rest("GET", "resources/_workingtime", "anyone", { accepts: criteriaFields }, ({ clinic, data }) => {
    // The search begins with `start_date` and goes on from there: the hours of every weekday count.
    const hours = fittingOffers(clinic, data, false).flatMap(({ doctor, area }) =>
      Object.values(doctor.week).flatMap((own) => (own?.[0] === area.areaid ? [own] : [])),
    );
    // Entries from 8 to 12 and from 14 to 19 give 480 and 1140. Without entries, Math.min and
    // Math.max would return infinite values, so a fixed pair is returned.
    return ok(
      hours.length
        ? {
            dayStart: Math.min(...hours.map(([, from]) => from)) * 60,
            dayEnd: Math.max(...hours.map(([, , to]) => to)) * 60,
          }
        : { dayStart: 1440, dayEnd: 0 },
    );
  }),
];
