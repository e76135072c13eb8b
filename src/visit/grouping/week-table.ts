/*
 * Builds the patient's week table from a flat list of slots. The earliest slot fixes the seven
 * days, one field of the slots decides which row each belongs to, and `collectRows` sorts them
 * into row, day and start time, keeping one slot for each start. The rows are then turned into
 * what is displayed, with details taken from the first slot of each row. Because rivals at the
 * same time are drawn at random, two calls with the same slots may offer different ids.
 */
import { formatFullDay, humanDateToDateObj } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { formatDistanceToPrint } from "../../utilities/distance.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { getAreaConfiguration } from "../area-configuration.ts";
import { type Availability, isHiddenResource, rowKeyFor } from "../slot.ts";
import { groupOf, inKeyOrder } from "./key-order.ts";
import { type RowDay, type SlotEntry, type WeekDayKey, type WeekDays, type WeekRow, weekDayKeys } from "./rows.ts";
import { buildWeekDays } from "./week-days.ts";

export interface WeekTableOptions {
  /** The one that suits the slots when missing. */
  mergerType?: string;
  hideResource?: boolean;
  /** Earliest first, instead of by doctor or place. */
  sortByDate?: boolean;
}

/** Slots of a row that start at the same time, of which the patient gets to see one. */
interface Start {
  slot: Availability;
  /**
   * How many slots have come for this time so far, the chosen one included.
   */
  rivals: number;
}

/**
 * `first` is the row's first slot in the input, not its earliest, and supplies the name, address
 * and other details.
 */
interface Row {
  first: Availability;
  days: Map<WeekDayKey, Map<number, Start>>;
}

/**
 * Of several equally early slots the one that comes first in the list wins; an empty list gives
 * undefined.
 */
export function firstSlot(slots: readonly Availability[]): Availability | undefined {
  let first = slots[0];
  for (const slot of slots) {
    if (first && slot.start_datetime_timestamp < first.start_datetime_timestamp) first = slot;
  }
  return first;
}

/** No doctor or place is favoured: of several slots at one time each is as likely to be the one that is offered. */
function addStart(starts: Map<number, Start>, slot: Availability): void {
  const start = starts.get(slot.start_datetime_timestamp);
  if (!start) {
    starts.set(slot.start_datetime_timestamp, { slot, rivals: 1 });
    return;
  }
  start.rivals += 1;
  // The newcomer replaces the chosen slot with a chance of 1 in `rivals`. With three slots the
  // third wins with 1/3, and each of the first two keeps 1/2 × 2/3 = 1/3. The count must therefore
  // be raised before the draw.
  if (Math.random() * start.rivals < 1) start.slot = slot;
}

function collectRows(slots: readonly Availability[], key: keyof Availability, { fulldays }: WeekDays): Row[] {
  const rows = new Map<string, Row>();
  for (const slot of slots) {
    const row = groupOf(rows, String(slot[key]), () => ({ first: slot, days: new Map() }));
    const day = fulldays[slot.start_date];
    // A slot outside the seven days is skipped, though it may already have opened its row; a row
    // left without days is dropped at the end.
    if (!day) continue;
    const starts = groupOf(row.days, day, () => new Map());
    addStart(starts, slot);
  }
  return inKeyOrder(rows).filter(({ days }) => days.size > 0);
}

/**
 * "9:30 am" becomes "9:30" and "am"; "14:00" has no half and comes back whole. Only lower-case
 * halves are recognised.
 */
function splitTime(time: string): [clock: string, half?: string] {
  const half = /[ap]m/.exec(time)?.[0];
  return half ? [time.replace(half, "").trim(), half] : [time];
}

function toEntry({ id, startTime, endTime }: Availability, twelveHours: boolean): SlotEntry {
  if (!twelveHours) return { id, startTime };
  const [start, startTimeFormat] = splitTime(startTime);
  const [end, endTimeFormat] = splitTime(endTime);
  // Spreading an undefined half adds nothing, so the format fields are absent rather than empty.
  return {
    id,
    startTime: start,
    ...(startTimeFormat && { startTimeFormat }),
    endTime: end,
    ...(endTimeFormat && { endTimeFormat }),
  };
}

/** Some clinics' picture addresses carry a query that their own server refuses. */
const pictureAddress = (link: string) => link.replace(/^(.*\.(?:jpg|png|jpeg|gif|bmp)).*$/i, "$1");

/**
 * Leaves out the fields that `realEmpty` counts as empty, so that they are missing from the row
 * altogether.
 */
const filled = <Fields extends object>(fields: Fields): Partial<Fields> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => !realEmpty(value))) as Partial<Fields>;

function details(KIV: Kiv, slot: Availability): Omit<WeekRow, "groupKey" | "days" | "showResource"> {
  const { city, address, resourceName, machid, areaTitle, areaid, area_face_img_link } = slot;
  const { resourceid, resourceid_areaid, activityPriceInfo, activityPrice } = slot;
  const { resource_cv_link, resources_avg_review, resources_privacy_review, insurance_isHiddenPrice } = slot;
  return {
    ...{ city, address, resourceName, machid, areaTitle, areaid, area_face_img_link },
    ...filled({ resourceid, resourceid_areaid, activityPriceInfo, activityPrice }),
    ...filled({ resource_cv_link, resources_avg_review, resources_privacy_review }),
    ...(!realEmpty(insurance_isHiddenPrice) && { insurance_isHiddenPrice: Number(insurance_isHiddenPrice) }),
    ...filled({ isHiddenArea: slot.isHiddenArea }),
    resources_langs: slot.resources_langs ?? [],
    resource_face_img_link: pictureAddress(slot.resource_face_img_link ?? ""),
    distance: formatDistanceToPrint(slot.distance),
    member_name: slot.member_name || KIV.getDbName(),
  };
}

/** The free times of seven days, in one row for each doctor or place. The table begins with the earliest slot's day. */
export function groupAvailabilitiesByMergerKey(
  KIV: Kiv,
  slots: readonly Availability[],
  { mergerType, hideResource = false, sortByDate = false }: WeekTableOptions = {},
): WeekRow[] {
  const earliest = firstSlot(slots);
  if (!earliest || !slots[0]) return [];
  const week = buildWeekDays(KIV, humanDateToDateObj(KIV, earliest.start_date));
  // `fulldays` turned round, from day key to date text.
  const dates = Object.fromEntries(Object.entries(week.fulldays).map(([text, key]) => [key, text]));
  const longDates = Object.fromEntries(Object.entries(dates).map(([key, text]) => [key, formatFullDay(KIV, text)]));
  // The first slot decides for the whole table, both the grouping field when no `mergerType` is
  // given and whether doctors are shown.
  const groupKey = mergerType ? KIV.config.getAvailabilitiesGroupByKey(mergerType) : rowKeyFor(KIV, slots[0]);
  const showResource = !hideResource && !KIV.isFromKEZ111() && !isHiddenResource(KIV, slots[0]);
  const twelveHours = wholeNumber(KIV.config.getInstanceConfig("timeFormat")) === 12;

  const toDay = (key: WeekDayKey, starts: Map<number, Start> | undefined, onlyFirst: boolean): RowDay => {
    const dayUi = { ...week.days[key] };
    // The map holds start times in the order they came, so they are sorted before the first is
    // taken as the day's earliest.
    const picked = [...(starts?.values() ?? [])]
      .map(({ slot }) => slot)
      .sort((a, b) => a.start_datetime_timestamp - b.start_datetime_timestamp);
    if (!picked[0]) return { dayUi, slots: [] };
    // `date_timestamp` is the start of the day's earliest slot, not midnight, which lets rows be
    // compared to the minute.
    return {
      dayUi,
      slots: (onlyFirst ? picked.slice(0, 1) : picked).map((slot) => toEntry(slot, twelveHours)),
      date_timestamp: picked[0].start_datetime_timestamp,
      start_date: dates[key],
      dateFull: longDates[key],
    };
  };

  const rows = collectRows(slots, groupKey as keyof Availability, week).map(({ first, days }): WeekRow => {
    const { areaid, member_name } = first;
    // Asked for each row, as places in one table may be set differently.
    const onlyFirst = !empty(getAreaConfiguration(KIV, "showOnlyFirstAvailability", areaid, member_name));
    const filledDays = Object.fromEntries(weekDayKeys.map((key) => [key, toDay(key, days.get(key), onlyFirst)]));
    // The keys run from `day1` to `day7`, so the first one found is the row's earliest day with a
    // free time.
    const firstDay = weekDayKeys.find((key) => days.has(key));
    return {
      groupKey: String(first[groupKey as keyof Availability]),
      ...details(KIV, first),
      showResource,
      days: filledDays as WeekRow["days"],
      date_timestamp: firstDay && filledDays[firstDay]?.date_timestamp,
    };
  });
  // Rows that begin at the same time keep their key order. The array is newly made here, so
  // sorting it in place touches nothing of the caller's.
  return sortByDate ? rows.sort((a, b) => (a.date_timestamp ?? 0) - (b.date_timestamp ?? 0)) : rows;
}
