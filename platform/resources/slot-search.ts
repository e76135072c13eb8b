import type { Insurance } from "../demo/catalogue.ts";
import { selfPayer } from "../demo/insurances.ts";
import type { Clinic } from "../kernel/clinic.ts";
import type { Call } from "../kernel/endpoint.ts";
import { type Fields, flag, text, whole } from "../kernel/fields.ts";
import { DAY, MINUTE, startOfDay, type WallSeconds } from "../kernel/time.ts";
import { distinct, fittingOffers, type Offer } from "./criteria.ts";
import { kilometres, searchedPosition } from "./distance.ts";
import { bookableDays, type FreeTime, freeTimes } from "./schedule.ts";

/** A free time with everything that was found for it. */
export interface FoundSlot extends FreeTime, Offer {
  /** Kilometres from the searched position. */
  distance?: number;
}

export const mayUseReserved = ({ clinic, person }: Call): boolean =>
  flag(clinic.settings.reserved_enable) && flag(person?.is_allowed_to_see_reserved_slots);

const payerNames = ["insuranceid", "insurance_legacyid", "insurance_consumerid", "insurance_tags"];

/** Who offers it where; without a chosen insurance the patient pays. */
const bookableOffers = ({ clinic, person }: Call, criteria: Fields): (Offer & { distance?: number })[] => {
  const searched = payerNames.some((name) => text(criteria[name])) ? criteria : { ...criteria, insuranceid: selfPayer };
  const from = searchedPosition(criteria);
  const reach = Number(text(criteria.distance)) || Number.POSITIVE_INFINITY;
  return fittingOffers(clinic, searched, flag(person?.is_allowed_to_see_hidden_entities))
    .filter(({ activity, insurance }) => !activity.byRequest && !insurance.byRequest)
    .map((offer) => (from ? { ...offer, distance: kilometres(offer.area, from) } : offer))
    .filter((offer) => !("distance" in offer) || offer.distance <= reach);
};

const startsFrom = (clinic: Clinic, insurance: Insurance): WallSeconds =>
  insurance.waitDays ? startOfDay(clinic.wall()) + insurance.waitDays * DAY : 0;

/** Finds free times for any stretch of days; what does not depend on the days is worked out once. */
export const slotFinder = (call: Call, criteria: Fields) => {
  const { clinic, session } = call;
  const offers = bookableOffers(call, criteria);
  const earliest = whole(criteria.minTime) * MINUTE;
  const latest = (whole(criteria.maxTime) || 24 * 60) * MINUTE;
  const withReserved = flag(criteria.return_reserved) && mayUseReserved(call);
  const groups = distinct(offers.map((offer) => offer.activity)).map((activity) => {
    const own = offers.filter((offer) => offer.activity === activity);
    return {
      activity,
      resourceids: distinct(own.map((offer) => offer.doctor.resourceid)),
      areaids: distinct(own.map((offer) => offer.area.areaid)),
      byPlace: new Map(
        own.map((offer) => [
          `${offer.doctor.resourceid} ${offer.area.areaid}`,
          { offer, opens: startsFrom(clinic, offer.insurance) },
        ]),
      ),
    };
  });

  const during = (from: WallSeconds, days: number): FoundSlot[] =>
    groups
      .flatMap(({ byPlace, ...wanted }) =>
        freeTimes(clinic, {
          ...wanted,
          from,
          days,
          withReserved,
          sessionid: session?.sessionid,
          moved: text(criteria.reservationid),
        }).flatMap((time) => {
          const found = byPlace.get(`${time.resourceid} ${time.areaid}`);
          const hour = time.start % DAY;
          return found && hour >= earliest && hour <= latest && time.start >= found.opens
            ? [{ ...found.offer, ...time }]
            : [];
        }),
      )
      .sort((a, b) => a.start - b.start || (a.distance ?? 0) - (b.distance ?? 0));

  /** The seven days that begin with the first free one on or after `from`. */
  const nextWeek = (from: WallSeconds): FoundSlot[] => {
    const first = Math.max(startOfDay(from), startOfDay(clinic.wall()));
    const end = startOfDay(clinic.wall()) + bookableDays * DAY;
    for (let day = first; day < end; day += 7 * DAY) {
      const found = during(day, 7);
      const start = startOfDay(found[0]?.start ?? 0);
      if (found.length) return start === day || clinic.slotLoad ? found : during(start, 7);
    }
    return [];
  };

  return { during, nextWeek };
};

export const firstDayWanted = (clinic: Clinic, criteria: Fields): WallSeconds =>
  clinic.parseDate(text(criteria.start_date)) ?? clinic.wall();
