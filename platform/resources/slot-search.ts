import type { Insurance } from "../demo/catalogue.ts";
import { selfPayInsuranceid } from "../demo/insurances.ts";
import type { Clinic } from "../kernel/clinic.ts";
import type { EndpointCall } from "../kernel/endpoint.ts";
import { type Fields, isFlagOn, toInteger, toText } from "../kernel/fields.ts";
import { DAY_SECONDS, getStartOfDay, MINUTE_SECONDS, type WallSeconds } from "../kernel/time.ts";
import { distinct, findOffers, type Offer } from "./criteria.ts";
import { getDistanceKm, getSearchCoordinates } from "./distance.ts";
import { BOOKABLE_DAYS, type CalendarSlot, findFreeSlots } from "./schedule.ts";

const PADOVA_AREA_ID = "3";

interface BookableOffer extends Offer {
  /** Kilometres from the searched position. */
  distance?: number;
}

/** A free slot with its service, doctor, location and insurance. */
export interface BookableSlot extends CalendarSlot, BookableOffer {}

export const canUseReservedSlots = ({ clinic, person }: EndpointCall): boolean =>
  isFlagOn(clinic.settings.reserved_enable) && isFlagOn(person?.is_allowed_to_see_reserved_slots);

/** Returns the offers that match the criteria and can be booked: without an insurance, those of all insurances. */
const findBookableOffers = ({ clinic, person }: EndpointCall, criteria: Fields): BookableOffer[] => {
  const from = getSearchCoordinates(criteria);
  const maxDistance = Number(toText(criteria.distance)) || Number.POSITIVE_INFINITY;
  // Uses only one insurance for generated slots, so that there are as many as the control `slotLoad` requests.
  const generatedSlotCriteria = clinic.slotsPerWeek &&
    !toText(criteria.insuranceid) && { insuranceid: selfPayInsuranceid };
  return findOffers(
    clinic,
    { ...criteria, ...generatedSlotCriteria },
    isFlagOn(person?.is_allowed_to_see_hidden_entities),
  )
    .filter(({ activity, insurance }) => !activity.byRequest && !insurance.byRequest)
    .map((offer) => (from ? { ...offer, distance: getDistanceKm(offer.area, from) } : offer))
    .filter((offer) => !("distance" in offer) || offer.distance <= maxDistance);
};

const getEarliestStart = (clinic: Clinic, insurance: Insurance): WallSeconds =>
  insurance.minDaysAhead ? getStartOfDay(clinic.wallSeconds()) + insurance.minDaysAhead * DAY_SECONDS : 0;

/** Returns the number of days in a response. Platforms may return more days than the app shows at once. */
export const getDaysPerResponse = ({ areaid }: Fields): number => (toText(areaid) === PADOVA_AREA_ID ? 10 : 7);

/**
 * Creates functions that find free slots for the criteria. The matching offers are calculated only once, because they
 * are the same for all days.
 */
export const createSlotFinder = (call: EndpointCall, criteria: Fields) => {
  const { clinic, session } = call;
  const offers = findBookableOffers(call, criteria);
  const earliestTime = toInteger(criteria.minTime) * MINUTE_SECONDS;
  const latestTime = (toInteger(criteria.maxTime) || 24 * 60) * MINUTE_SECONDS;
  const includesReserved = isFlagOn(criteria.return_reserved) && canUseReservedSlots(call);
  const groups = distinct(offers.map((offer) => offer.activity)).map((activity) => {
    const activityOffers = offers.filter((offer) => offer.activity === activity);
    const offersByDoctorAndLocation = new Map<string, { offer: BookableOffer; earliestStart: WallSeconds }[]>();
    for (const offer of activityOffers) {
      const key = `${offer.doctor.resourceid} ${offer.area.areaid}`;
      const otherOffers = offersByDoctorAndLocation.get(key) ?? [];
      const earliestStart = getEarliestStart(clinic, offer.insurance);
      offersByDoctorAndLocation.set(key, [...otherOffers, { offer, earliestStart }]);
    }
    return {
      activity,
      resourceids: distinct(activityOffers.map((offer) => offer.doctor.resourceid)),
      areaids: distinct(activityOffers.map((offer) => offer.area.areaid)),
      offersByDoctorAndLocation,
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
          rescheduledResid: toText(criteria.reservationid),
        }).flatMap((time) => {
          const timeOfDay = time.start % DAY_SECONDS;
          if (timeOfDay < earliestTime || timeOfDay > latestTime) return [];
          return (offersByDoctorAndLocation.get(`${time.resourceid} ${time.areaid}`) ?? [])
            .filter(({ earliestStart }) => time.start >= earliestStart)
            .map(({ offer }) => ({ ...offer, ...time }));
        }),
      )
      .sort((a, b) => a.start - b.start || (a.distance ?? 0) - (b.distance ?? 0));

  /**
   * Returns the slots of some days, beginning with the first day on or after `from` that has a free slot. Returns an
   * empty list if there is none.
   */
  const findNextSlots = (from: WallSeconds): BookableSlot[] => {
    const first = Math.max(getStartOfDay(from), getStartOfDay(clinic.wallSeconds()));
    const end = getStartOfDay(clinic.wallSeconds()) + BOOKABLE_DAYS * DAY_SECONDS;
    const days = getDaysPerResponse(criteria);
    for (let day = first; day < end; day += days * DAY_SECONDS) {
      const slots = findSlots(day, days);
      const start = getStartOfDay(slots[0]?.start ?? 0);
      if (slots.length) return start === day || clinic.slotsPerWeek ? slots : findSlots(start, days);
    }
    return [];
  };

  return { findSlots, findNextSlots };
};

export const getSearchStart = (clinic: Clinic, criteria: Fields): WallSeconds =>
  clinic.parseDate(toText(criteria.start_date)) ?? clinic.wallSeconds();
