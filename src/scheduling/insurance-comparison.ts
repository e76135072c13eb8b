import { getHumanDateDaysDiff } from "../core/formats/calendar-days.ts";
import { formatTodayInstanceDate } from "../core/formats/date-helpers.ts";
import { canShowPrice, formatPrice } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { empty } from "../utilities/emptiness.ts";
import { getMinPropertyValueInObjArray } from "../utilities/lists.ts";
import { getOrCreateGroup } from "./grouping/group-by-key.ts";
import { findEarliestSlot } from "./grouping/week-table.ts";
import { type Availability, getSlots, isHiddenResource, type SlotResponse } from "./slot.ts";
import type { AvailabilitiesState, SearchResultSlice } from "./store/state.ts";

/** Another insurance that the platform suggests in its response to a search for slots. */
export interface SuggestedInsurance {
  insurance_comparison_insuranceid?: Id;
  insurance_comparison_insurance_title?: string;
  /** 1 if the doctor cannot be chosen with this insurance. */
  insurance_comparison_isHiddenResource?: number | string;
  /** 1 if this insurance has no slots that can be booked, and the clinic arranges appointments on request. */
  insurance_comparison_is_deferred?: number | string;
}

export const getSuggestedInsurance = (responses: readonly SlotResponse[]): SuggestedInsurance =>
  (responses.find(
    ({ additional_data: additionalData }) =>
      (additionalData as SuggestedInsurance | undefined)?.insurance_comparison_insurance_title,
  )?.additional_data as SuggestedInsurance | undefined) ?? {};

const getSlotsOfSearch = ({ rawResponse }: SearchResultSlice): Availability[] => rawResponse.flatMap(getSlots);

export const findEarliestSlotOfOtherInsurance = ({
  comparedAvailabilities,
}: AvailabilitiesState): Availability | undefined => findEarliestSlot(getSlotsOfSearch(comparedAvailabilities));

export interface FirstSlotComparison {
  isInitDayToday: boolean;
  /** Days from the searched date to the first slot, or 0 if there is no slot. */
  currentAvailabilityInDays: number;
  comparedAvailabilityInDays: number;
  currentFirstStartDate: string | null;
  comparedFirstStartDate: string | null;
}

export interface OtherInsuranceComparison extends FirstSlotComparison {
  comparedInsuranceName: string;
  resourceSelectable: boolean;
  /** -1 if no price is known. */
  lowestPriceCompared: number;
  comparedPriceConvinient: boolean;
  hiddenPriceCompared: boolean;
}

export function compareFirstSlots(KIV: Kiv, state: AvailabilitiesState): FirstSlotComparison {
  const { availabilities: ownSearch, comparedAvailabilities: otherSearch } = state;
  const start = String(state.querystring.init_start_date || formatTodayInstanceDate(KIV));
  const getDaysUntil = (date: string | null) => (date ? getHumanDateDaysDiff(KIV, start, date) : 0);
  return {
    isInitDayToday: getHumanDateDaysDiff(KIV, formatTodayInstanceDate(KIV), start) === 0,
    currentAvailabilityInDays: getDaysUntil(ownSearch.firstStartDate),
    comparedAvailabilityInDays: getDaysUntil(otherSearch.firstStartDate),
    currentFirstStartDate: ownSearch.firstStartDate,
    comparedFirstStartDate: otherSearch.firstStartDate,
  };
}

/** Compares prices and waiting days of the other insurance with those of the searched insurance. */
export function compareInsurances(KIV: Kiv, state: AvailabilitiesState): OtherInsuranceComparison {
  const [ownSlots, otherSlots] = [
    getSlotsOfSearch(state.availabilities),
    getSlotsOfSearch(state.comparedAvailabilities),
  ];
  const [firstOtherSlot] = otherSlots;
  const getLowestPrice = (slots: Availability[]) => getMinPropertyValueInObjArray(KIV, slots, "activityPrice");
  const isDoctorHidden = !empty(
    getSuggestedInsurance(state.availabilities.rawResponse).insurance_comparison_isHiddenResource,
  );
  return {
    ...compareFirstSlots(KIV, state),
    comparedInsuranceName: firstOtherSlot?.insurance_title ?? "",
    resourceSelectable: !isDoctorHidden && (!firstOtherSlot || !isHiddenResource(KIV, firstOtherSlot)),
    lowestPriceCompared: getLowestPrice(otherSlots),
    comparedPriceConvinient: getLowestPrice(otherSlots) < getLowestPrice(ownSlots),
    hiddenPriceCompared: firstOtherSlot !== undefined && !canShowPrice(KIV, firstOtherSlot),
  };
}

/**
 * A card in the comparison: the slots of one day with one doctor at one location. If the doctor is hidden, the card
 * contains all slots of the location on this day.
 */
export interface ComparedSlotGroup {
  title: string;
  subtitle: string;
  time: string;
  price: string;
  slotCount: number;
  startDate: string;
  insuranceid?: Id;
  /** Identifies the group within its column. */
  matchid: string;
}

export function groupSlotsForComparison(KIV: Kiv, slots: readonly Availability[]): ComparedSlotGroup[] {
  const groups = new Map<string, Availability[]>();
  const sorted = [...slots].sort((a, b) => a.start_datetime_timestamp - b.start_datetime_timestamp);
  for (const slot of sorted) {
    const doctorAndLocationKey = isHiddenResource(KIV, slot) ? slot.areaid : `${slot.resourceid}_${slot.areaid}`;
    getOrCreateGroup(groups, `${slot.start_date_timestamp} ${doctorAndLocationKey}`, (): Availability[] => []).push(
      slot,
    );
  }
  return [...groups].flatMap(([matchid, groupSlots]) => {
    const firstSlotOfGroup = findEarliestSlot(groupSlots);
    if (!firstSlotOfGroup) return [];
    const lowestPrice = getMinPropertyValueInObjArray(KIV, groupSlots, "activityPrice");
    return {
      title: [firstSlotOfGroup.start_date_day_week, firstSlotOfGroup.start_date].filter(Boolean).join(" "),
      subtitle:
        (isHiddenResource(KIV, firstSlotOfGroup) ? firstSlotOfGroup.areaTitle : firstSlotOfGroup.resourceName) ?? "",
      time: firstSlotOfGroup.startTime,
      price: canShowPrice(KIV, firstSlotOfGroup) && lowestPrice > 0 ? formatPrice(KIV, lowestPrice) : "",
      slotCount: groupSlots.length,
      startDate: firstSlotOfGroup.start_date,
      insuranceid: firstSlotOfGroup.insuranceid,
      matchid,
    };
  });
}
