/*
 * Sets the free times of the searched insurance beside those of another insurance that the
 * platform has suggested. Both sides come from the availabilities state, where each slice holds
 * raw answers that are flattened into slots before prices and names are read from them. The
 * comparison of insurances builds on the comparison of days, which needs only the first dates of
 * the two slices. Grouping into cards stands apart: it takes whatever slots it is handed and keeps
 * no state.
 */
import type { Id } from "../core/envelope.ts";
import { getHumanDateDaysDiff } from "../core/formats/calendar-days.ts";
import { formatTodayInstanceDate } from "../core/formats/date-helpers.ts";
import { mayShowPrice, showPrice } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/emptiness.ts";
import { getMinPropertyValueInObjArray } from "../utilities/lists.ts";
import { groupOf } from "./grouping/key-order.ts";
import { firstSlot } from "./grouping/week-table.ts";
import { type Availability, isHiddenResource, type SlotAnswer, slotsOf } from "./slot.ts";
import type { AvailabilitiesState, SearchResultSlice } from "./store/state.ts";

/** What the platform says, beside the free times, of another insurance that is worth a look. */
export interface OtherInsurance {
  insurance_comparison_insuranceid?: Id;
  insurance_comparison_insurance_title?: string;
  /** The doctor cannot be chosen there. */
  insurance_comparison_isHiddenResource?: number | string;
  /** It takes requests only. */
  insurance_comparison_is_deferred?: number | string;
}

/**
 * The first answer that carries a title wins, even if its other fields are missing. Without one
 * the result is an empty object, so callers can read its fields without a check.
 */
export const otherInsuranceIn = (answers: readonly SlotAnswer[]): OtherInsurance =>
  (answers.find(
    ({ additional_data: more }) => (more as OtherInsurance | undefined)?.insurance_comparison_insurance_title,
  )?.additional_data as OtherInsurance | undefined) ?? {};

/**
 * Keeps the order of the answers, which need not be the order of time.
 */
const allSlots = ({ rawResponse }: SearchResultSlice): Availability[] => rawResponse.flatMap(slotsOf);

/** The earliest free time with the other insurance, at whatever place. */
export const firstComparedSlot = ({ comparedAvailabilities }: AvailabilitiesState): Availability | undefined =>
  firstSlot(allSlots(comparedAvailabilities));

export interface ComparedTimes {
  isInitDayToday: boolean;
  /** Days from the wanted day to the first free one. */
  currentAvailabilityInDays: number;
  /**
   * 0 also when there is no free time, so read it together with `comparedFirstStartDate`, which is
   * null then.
   */
  comparedAvailabilityInDays: number;
  currentFirstStartDate: string | null;
  comparedFirstStartDate: string | null;
}

export interface Comparison extends ComparedTimes {
  comparedInsuranceName: string;
  resourceSelectable: boolean;
  /** -1 when no price is known. */
  lowestPriceCompared: number;
  comparedPriceConvinient: boolean;
  hiddenPriceCompared: boolean;
}

export function comparedTimes(KIV: Kiv, state: AvailabilitiesState): ComparedTimes {
  const { availabilities: own, comparedAvailabilities: other } = state;
  // Without a wanted day the count starts today, and `isInitDayToday` then compares today with
  // itself.
  const start = String(state.querystring.init_start_date || formatTodayInstanceDate(KIV));
  const daysUntil = (date: string | null) => (date ? getHumanDateDaysDiff(KIV, start, date) : 0);
  return {
    isInitDayToday: getHumanDateDaysDiff(KIV, formatTodayInstanceDate(KIV), start) === 0,
    currentAvailabilityInDays: daysUntil(own.firstStartDate),
    comparedAvailabilityInDays: daysUntil(other.firstStartDate),
    currentFirstStartDate: own.firstStartDate,
    comparedFirstStartDate: other.firstStartDate,
  };
}

/** How the other insurance does beside the searched one. */
export function compareInsurances(KIV: Kiv, state: AvailabilitiesState): Comparison {
  const [own, other] = [allSlots(state.availabilities), allSlots(state.comparedAvailabilities)];
  // The first in the order of the answers, not the earliest; undefined when the other insurance
  // has no free times, hence the fallbacks below.
  const [first] = other;
  const lowest = (slots: Availability[]) => getMinPropertyValueInObjArray(KIV, slots, "activityPrice");
  const isDoctorHidden = !empty(
    otherInsuranceIn(state.availabilities.rawResponse).insurance_comparison_isHiddenResource,
  );
  return {
    ...comparedTimes(KIV, state),
    comparedInsuranceName: first?.insurance_title ?? "",
    resourceSelectable: !isDoctorHidden && (!first || !isHiddenResource(KIV, first)),
    lowestPriceCompared: lowest(other),
    comparedPriceConvinient: lowest(other) < lowest(own),
    hiddenPriceCompared: first !== undefined && !mayShowPrice(KIV, first),
  };
}

/** Free times of one day with one doctor, or at one place, as a card of the comparison tells them. */
export interface ComparedGroup {
  title: string;
  subtitle: string;
  time: string;
  price: string;
  slotCount: number;
  startDate: string;
  insuranceid?: Id;
  /** Names the group within its column. */
  matchid: string;
}

/**
 * Cards come out in order of time, because a Map keeps the order in which its keys were first
 * added and the slots are sorted beforehand.
 */
export function groupForComparison(KIV: Kiv, slots: readonly Availability[]): ComparedGroup[] {
  const groups = new Map<string, Availability[]>();
  // Sorts a copy, since sorting works in place and the caller's list is readonly.
  const sorted = [...slots].sort((a, b) => a.start_datetime_timestamp - b.start_datetime_timestamp);
  for (const slot of sorted) {
    // With doctor 7 at place 3 the key ends in "7_3", so each doctor gets a card per day and
    // place; where the doctor is hidden it ends in "3", and all such slots of that place and day
    // share one card.
    const whom = isHiddenResource(KIV, slot) ? slot.areaid : `${slot.resourceid}_${slot.areaid}`;
    groupOf(groups, `${slot.start_date_timestamp} ${whom}`, (): Availability[] => []).push(slot);
  }
  return [...groups].flatMap(([matchid, own]) => {
    const first = firstSlot(own);
    if (!first) return [];
    // A lowest price of 0 or -1 leaves the card's price empty.
    const lowest = getMinPropertyValueInObjArray(KIV, own, "activityPrice");
    return {
      title: [first.start_date_day_week, first.start_date].filter(Boolean).join(" "),
      subtitle: (isHiddenResource(KIV, first) ? first.areaTitle : first.resourceName) ?? "",
      time: first.startTime,
      price: mayShowPrice(KIV, first) && lowest > 0 ? showPrice(KIV, lowest) : "",
      slotCount: own.length,
      startDate: first.start_date,
      insuranceid: first.insuranceid,
      matchid,
    };
  });
}
