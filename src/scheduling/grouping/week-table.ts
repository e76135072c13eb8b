/*
 * Turns a flat list of slots into the rows of a table with seven day columns. The day of the
 * earliest slot fixes the columns, and a slot whose date matches one of them joins the group of
 * its row, where a map by day and start time keeps one slot per start. The finished groups then
 * become rows: most details come from the first slot of the group, while price and insurance are
 * compared across the whole group. Grouping therefore has to be complete before a row is built.
 */
import { formatWeekdayDayMonthYear, humanDateToDateObj } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { formatDistanceToPrint } from "../../utilities/distance.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { toInteger } from "../../utilities/numbers.ts";
import { getAreaConfiguration } from "../area-configuration.ts";
import { type Availability, getSlotGroupingField, isHiddenResource } from "../slot.ts";
import { getOrCreateGroup, sortGroupsByKey } from "./group-by-key.ts";
import { findCommonInsurance, findCommonPrice } from "./list-header.ts";
import {
  type DayColumnKey,
  type DayColumns,
  dayColumnKeys,
  type RowDay,
  type WeekRow,
  type WeekTableSlot,
} from "./row-types.ts";
import { buildWeekDays } from "./week-days.ts";

export interface WeekTableOptions {
  /** How slots are merged into rows: by doctor, by location or by both. If missing, this depends on the first slot. */
  mergerType?: string;
  hideResource?: boolean;
  /** Sorts the rows by their first slot, instead of by doctor or location. */
  sortByDate?: boolean;
}

/** Slots of one row that start at the same time. The patient sees only one of them. */
interface SimultaneousSlots {
  slot: Availability;
  /**
   * Counts all slots met so far for this start time, including those that were not kept.
   */
  slotCount: number;
}

interface RowSlots {
  firstSlot: Availability;
  /**
   * Holds every slot of the row within the seven days, also those that lost the random choice and
   * are missing from `days`.
   */
  slots: Availability[];
  days: Map<DayColumnKey, Map<number, SimultaneousSlots>>;
}

/**
 * Scans the whole list, so the input need not be sorted. Among slots with the same start, the
 * first in the list wins, and an empty list gives undefined.
 */
export function findEarliestSlot(slots: readonly Availability[]): Availability | undefined {
  let earliestSlot = slots[0];
  for (const slot of slots) {
    if (earliestSlot && slot.start_datetime_timestamp < earliestSlot.start_datetime_timestamp) earliestSlot = slot;
  }
  return earliestSlot;
}

/**
 * Adds a slot, or chooses at random between this slot and those that start at the same time. Each of them is equally
 * likely, so that no doctor or location is preferred.
 */
function addSlotOrReplaceRandomly(slotsByStart: Map<number, SimultaneousSlots>, slot: Availability): void {
  const simultaneousSlots = slotsByStart.get(slot.start_datetime_timestamp);
  if (!simultaneousSlots) {
    slotsByStart.set(slot.start_datetime_timestamp, { slot, slotCount: 1 });
    return;
  }
  simultaneousSlots.slotCount += 1;
  // The count is raised before the draw, so the nth slot replaces the kept one with a chance of 1
  // in n. With three slots, the third wins with 1/3, and each earlier one stays with 1/2 × 2/3 =
  // 1/3. With the old count, the second slot would always win, because `Math.random()` is below 1.
  if (Math.random() * simultaneousSlots.slotCount < 1) simultaneousSlots.slot = slot;
}

function groupSlotsIntoRows(
  slots: readonly Availability[],
  key: keyof Availability,
  { fulldays }: DayColumns,
): RowSlots[] {
  const rows = new Map<string, RowSlots>();
  for (const slot of slots) {
    const day = fulldays[slot.start_date];
    // Skips slots outside the seven days before a row is created, so each row has at least one
    // slot. The lookup compares date texts, so `start_date` must have the format of the keys in
    // `fulldays`.
    if (!day) continue;
    // The first slot is the first in input order, which need not be the earliest. Slots without a
    // value in the key field share the row "undefined".
    const row = getOrCreateGroup(rows, String(slot[key]), () => ({ firstSlot: slot, slots: [], days: new Map() }));
    row.slots.push(slot);
    const slotsByStart = getOrCreateGroup(row.days, day, () => new Map());
    addSlotOrReplaceRandomly(slotsByStart, slot);
  }
  return sortGroupsByKey(rows);
}

/**
 * Splits "09:30 am" into "09:30" and "am". A text without lowercase "am" or "pm" is returned
 * whole, with no second element.
 */
function splitClockAndAmPm(time: string): [clock: string, half?: string] {
  const amOrPm = /[ap]m/.exec(time)?.[0];
  return amOrPm ? [time.replace(amOrPm, "").trim(), amOrPm] : [time];
}

function createWeekTableSlot({ id, startTime, endTime }: Availability, isTwelveHourClock: boolean): WeekTableSlot {
  // With the 24-hour clock, the end time is left out as well.
  if (!isTwelveHourClock) return { id, startTime };
  const [start, startTimeFormat] = splitClockAndAmPm(startTime);
  const [end, endTimeFormat] = splitClockAndAmPm(endTime);
  return {
    id,
    startTime: start,
    ...(startTimeFormat && { startTimeFormat }),
    endTime: end,
    ...(endTimeFormat && { endTimeFormat }),
  };
}

/** Removes the query from an image URL, because some clinics' servers refuse it. */
const removeImageUrlQuery = (link: string) => link.replace(/^(.*\.(?:jpg|png|jpeg|gif|bmp)).*$/i, "$1");

/**
 * Removes the keys themselves, so that an empty field is absent from the row instead of present
 * without a value.
 */
const omitEmptyFields = <Fields extends object>(fields: Fields): Partial<Fields> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => !realEmpty(value))) as Partial<Fields>;

function getRowDetails(
  KIV: Kiv,
  { firstSlot: slot, slots }: RowSlots,
): Omit<WeekRow, "groupKey" | "days" | "showResource"> {
  const { city, address, resourceName, machid, areaTitle, areaid, area_face_img_link } = slot;
  const { resourceid, resourceid_areaid, activityPriceInfo } = slot;
  const activityPrice = findCommonPrice(slots);
  const { resource_cv_link, resources_avg_review, resources_privacy_review, insurance_isHiddenPrice } = slot;
  return {
    ...{ city, address, resourceName, machid, areaTitle, areaid, area_face_img_link },
    ...omitEmptyFields({ resourceid, resourceid_areaid, activityPriceInfo, activityPrice }),
    ...findCommonInsurance(slots),
    ...omitEmptyFields({ resource_cv_link, resources_avg_review, resources_privacy_review }),
    ...(!realEmpty(insurance_isHiddenPrice) && { insurance_isHiddenPrice: Number(insurance_isHiddenPrice) }),
    ...omitEmptyFields({ isHiddenArea: slot.isHiddenArea }),
    resources_langs: slot.resources_langs ?? [],
    resource_face_img_link: removeImageUrlQuery(slot.resource_face_img_link ?? ""),
    distance: formatDistanceToPrint(slot.distance),
    member_name: slot.member_name || KIV.getDbName(),
  };
}

/**
 * Groups the slots of seven days into one row for each doctor, for each location, or for each doctor at a location. The
 * table begins with the day of the earliest slot.
 */
export function groupAvailabilitiesByMergerKey(
  KIV: Kiv,
  slots: readonly Availability[],
  { mergerType, hideResource = false, sortByDate = false }: WeekTableOptions = {},
): WeekRow[] {
  const earliest = findEarliestSlot(slots);
  // The second check adds nothing at run time, since an earliest slot exists only if the list has
  // a first one. It tells the compiler that `slots[0]` is defined below.
  if (!earliest || !slots[0]) return [];
  const week = buildWeekDays(KIV, humanDateToDateObj(KIV, earliest.start_date));
  // Swaps keys and values: an entry from "04/02/2026" to `day1` becomes one from `day1` to
  // "04/02/2026".
  const dates = Object.fromEntries(Object.entries(week.fulldays).map(([text, key]) => [key, text]));
  const longDates = Object.fromEntries(
    Object.entries(dates).map(([key, text]) => [key, formatWeekdayDayMonthYear(KIV, text)]),
  );
  // The first slot of the input decides for the whole table, so all rows are grouped by the same
  // field. The same holds for `showResource`.
  const groupKey = mergerType
    ? KIV.config.getAvailabilitiesGroupByKey(mergerType)
    : getSlotGroupingField(KIV, slots[0]);
  const showResource = !hideResource && !KIV.isFromKEZ111() && !isHiddenResource(KIV, slots[0]);
  const isTwelveHourClock = toInteger(KIV.config.getInstanceConfig("timeFormat")) === 12;

  const createDay = (
    key: DayColumnKey,
    slotsByStart: Map<number, SimultaneousSlots> | undefined,
    isFirstSlotOnly: boolean,
  ): RowDay => {
    // Copies the label, because all rows are built from the same `week` object.
    const dayUi = { ...week.days[key] };
    // The map yields slots in the order in which their start times were first met. Sorting makes
    // the first one the earliest, on which the single-slot display and the timestamp of the day
    // rely.
    const offeredSlots = [...(slotsByStart?.values() ?? [])]
      .map(({ slot }) => slot)
      .sort((a, b) => a.start_datetime_timestamp - b.start_datetime_timestamp);
    if (!offeredSlots[0]) return { dayUi, slots: [] };
    return {
      dayUi,
      slots: (isFirstSlotOnly ? offeredSlots.slice(0, 1) : offeredSlots).map((slot) =>
        createWeekTableSlot(slot, isTwelveHourClock),
      ),
      date_timestamp: offeredSlots[0].start_datetime_timestamp,
      start_date: dates[key],
      dateFull: longDates[key],
    };
  };

  const rows = groupSlotsIntoRows(slots, groupKey as keyof Availability, week).map((rowSlots): WeekRow => {
    const { firstSlot, days } = rowSlots;
    const { areaid, member_name } = firstSlot;
    // The setting is read for the location of the first slot and applies to the entire row.
    const isFirstSlotOnly = !empty(getAreaConfiguration(KIV, "showOnlyFirstAvailability", areaid, member_name));
    const filledDays = Object.fromEntries(
      dayColumnKeys.map((key) => [key, createDay(key, days.get(key), isFirstSlotOnly)]),
    );
    // The keys are in calendar order, so this is the earliest day with slots. If a row has slots
    // on `day3` and `day5`, its timestamp is that of the first slot on `day3`.
    const firstDay = dayColumnKeys.find((key) => days.has(key));
    return {
      groupKey: String(firstSlot[groupKey as keyof Availability]),
      ...getRowDetails(KIV, rowSlots),
      showResource,
      days: filledDays as WeekRow["days"],
      date_timestamp: firstDay && filledDays[firstDay]?.date_timestamp,
    };
  });
  return sortByDate ? rows.sort((a, b) => (a.date_timestamp ?? 0) - (b.date_timestamp ?? 0)) : rows;
}
