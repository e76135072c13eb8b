/*
 * Gives short answers about a search before the app loads any slots: if something is free, when
 * the first free slot is, and the widest span of working hours. The first two build a slot finder
 * and search from the requested start date, or from the present if that can't be parsed. The hours
 * come from the matching offers alone, so fully booked doctors count too.
 */
import { type Endpoint, type EndpointCall, fn, rest } from "../kernel/endpoint.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { criteriaFields, findOffers } from "./criteria.ts";
import { type BookableSlot, createSlotFinder, getSearchStart } from "./slot-search.ts";

/**
 * The finder sorts by start time, so index 0 is the earliest slot. An empty list gives undefined.
 */
const findFirstSlot = (call: EndpointCall): BookableSlot | undefined =>
  createSlotFinder(call, call.data).findNextSlots(getSearchStart(call.clinic, call.data))[0];

export const searchPreviewEndpoints: Endpoint[] = [
  fn("GET", "check_availabilities", "anyone", { accepts: `${criteriaFields} mergerType` }, (call) => {
    if (findFirstSlot(call)) return ok();
    throw refusal("There is no free time for this choice.", "VELQUIN_CHECK_NO_AVAILABILITIES");
  }),

  rest("GET", "availabilities/_firstdate", "anyone", {}, (call) => {
    const first = findFirstSlot(call);
    return ok(first ? { start_date: first.start, formatted_start_date: call.clinic.date(first.start) } : {});
  }),

  rest("GET", "resources/_workingtime", "anyone", { accepts: criteriaFields }, ({ clinic, data }) => {
    // Uses the working hours of all weekdays, not only of `start_date`, because the search also covers the following
    // days.
    const hours = findOffers(clinic, data, false).flatMap(({ doctor, area }) =>
      Object.values(doctor.weeklyHours).flatMap((workingHours) =>
        workingHours?.[0] === area.areaid ? [workingHours] : [],
      ),
    );
    // The span covers gaps: 9 to 11 and 15 to 18 give 540 and 1080.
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
