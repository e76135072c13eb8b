import type { Insurance } from "../demo/catalogue.ts";
import { selfPayInsuranceid } from "../demo/insurances.ts";
import type { Clinic } from "../kernel/clinic.ts";
import type { EndpointCall } from "../kernel/endpoint.ts";
import { type Fields, flag, text, toInteger } from "../kernel/fields.ts";
import { DAY_SECONDS, getStartOfDay, MINUTE_SECONDS, type WallSeconds } from "../kernel/time.ts";
import { distinct, findOffers, type Offer } from "./criteria.ts";
import { getDistanceKm, getSearchCoordinates } from "./distance.ts";
import { BOOKABLE_DAYS, type CalendarSlot, findFreeSlots } from "./schedule.ts";

/** A free slot with its service, doctor, location and insurance. */
export interface BookableSlot extends CalendarSlot, Offer {
  /** Kilometres from the searched position. */
  distance?: number;
}

export const canUseReservedSlots = ({ clinic, person }: EndpointCall): boolean =>
  flag(clinic.settings.reserved_enable) && flag(person?.is_allowed_to_see_reserved_slots);

const insuranceFieldNames = ["insuranceid", "insurance_legacyid", "insurance_consumerid", "insurance_tags"];

/**
 * Returns the offers that match the criteria and can be booked. Without an insurance in the criteria, these are the
 * offers for patients who pay themselves.
 */
const findBookableOffers = ({ clinic, person }: EndpointCall, criteria: Fields): (Offer & { distance?: number })[] => {
  const completeCriteria = insuranceFieldNames.some((name) => text(criteria[name]))
    ? criteria
    : { ...criteria, insuranceid: selfPayInsuranceid };
  const from = getSearchCoordinates(criteria);
  const maxDistance = Number(text(criteria.distance)) || Number.POSITIVE_INFINITY;
  return findOffers(clinic, completeCriteria, flag(person?.is_allowed_to_see_hidden_entities))
    .filter(({ activity, insurance }) => !activity.byRequest && !insurance.byRequest)
    .map((offer) => (from ? { ...offer, distance: getDistanceKm(offer.area, from) } : offer))
    .filter((offer) => !("distance" in offer) || offer.distance <= maxDistance);
};

const getEarliestStart = (clinic: Clinic, insurance: Insurance): WallSeconds =>
  insurance.minDaysAhead ? getStartOfDay(clinic.wallSeconds()) + insurance.minDaysAhead * DAY_SECONDS : 0;

/**
 * Creates functions that find free slots for the criteria. The matching offers are calculated only once, because they
 * are the same for all days.
 */
export const createSlotFinder = (call: EndpointCall, criteria: Fields) => {
  const { clinic, session } = call;
  const offers = findBookableOffers(call, criteria);
  const earliestTime = toInteger(criteria.minTime) * MINUTE_SECONDS;
  const latestTime = (toInteger(criteria.maxTime) || 24 * 60) * MINUTE_SECONDS;
  const includesReserved = flag(criteria.return_reserved) && canUseReservedSlots(call);
  const groups = distinct(offers.map((offer) => offer.activity)).map((activity) => {
    const activityOffers = offers.filter((offer) => offer.activity === activity);
    return {
      activity,
      resourceids: distinct(activityOffers.map((offer) => offer.doctor.resourceid)),
      areaids: distinct(activityOffers.map((offer) => offer.area.areaid)),
      offersByDoctorAndLocation: new Map(
        activityOffers.map((offer) => [
          `${offer.doctor.resourceid} ${offer.area.areaid}`,
          { offer, earliestStart: getEarliestStart(clinic, offer.insurance) },
        ]),
      ),
    };
  });

  const findSlots = (from: WallSeconds, days: number): BookableSlot[] =>
    groups
      .flatMap(({ offersByDoctorAndLocation, ...slotFilter }) =>
        findFreeSlots(clinic, {
          ...slotFilter,
          from,
          days,
          includesReserved,
          sessionid: session?.sessionid,
          rescheduledResid: text(criteria.reservationid),
        }).flatMap((time) => {
          const match = offersByDoctorAndLocation.get(`${time.resourceid} ${time.areaid}`);
          const timeOfDay = time.start % DAY_SECONDS;
          return match && timeOfDay >= earliestTime && timeOfDay <= latestTime && time.start >= match.earliestStart
            ? [{ ...match.offer, ...time }]
            : [];
        }),
      )
      .sort((a, b) => a.start - b.start || (a.distance ?? 0) - (b.distance ?? 0));

  /**
   * Returns the slots of seven days, beginning with the first day on or after `from` that has a free slot. Returns an
   * empty list if there is none.
   */
  const findNextWeek = (from: WallSeconds): BookableSlot[] => {
    const first = Math.max(getStartOfDay(from), getStartOfDay(clinic.wallSeconds()));
    const end = getStartOfDay(clinic.wallSeconds()) + BOOKABLE_DAYS * DAY_SECONDS;
    for (let day = first; day < end; day += 7 * DAY_SECONDS) {
      const slots = findSlots(day, 7);
      const start = getStartOfDay(slots[0]?.start ?? 0);
      if (slots.length) return start === day || clinic.slotsPerWeek ? slots : findSlots(start, 7);
    }
    return [];
  };

  return { findSlots, findNextWeek };
};

export const getSearchStart = (clinic: Clinic, criteria: Fields): WallSeconds =>
  clinic.parseDate(text(criteria.start_date)) ?? clinic.wallSeconds();
