import { getHumanDateDaysDiff } from "../core/formats/calendar-days.ts";
import { formatTodayInstanceDate } from "../core/formats/date-helpers.ts";
import { canShowPrice } from "../core/formats/money.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { empty } from "../utilities/emptiness.ts";
import { getMinPropertyValueInObjArray } from "../utilities/lists.ts";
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
