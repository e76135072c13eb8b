/*
 * Turns a flat list of slots into the operator's days. Slots are gathered by day stamp and then by
 * doctor and place; the first slot of each pair is copied and given the printed details, and later
 * ones are added behind it untouched. Only then are the groups filtered, cut and sorted, so the
 * sorting looks at nothing but each group's first slot.
 */
import { getMonthsArray, humanDateToDateObj } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { formatDistanceToPrint } from "../../utilities/distance.ts";
import { empty } from "../../utilities/emptiness.ts";
import { twoDigits } from "../../utilities/numbers.ts";
import { getAreaConfiguration } from "../area-configuration.ts";
import { type Availability, isHiddenResource } from "../slot.ts";
import { groupOf, inKeyOrder } from "./key-order.ts";
import type { DayGroup, DayListSlot, OperatorDay } from "./rows.ts";
import { nameOfDay } from "./week-days.ts";

function formattedDate(KIV: Kiv, text: string): string {
  const date = humanDateToDateObj(KIV, text);
  return `${nameOfDay(date)} ${twoDigits(date.getDate())} ${getMonthsArray(KIV)[date.getMonth()]} ${date.getFullYear()}`;
}

/**
 * The higher score comes first: 9 against 7 gives 7 - 9 = -2. Equal scores give 0, and a score
 * that is not a number gives NaN; both fall through to the name.
 */
const bestFirst = (a: DayListSlot, b: DayListSlot) =>
  Number(b.resource_score) - Number(a.resource_score) || (a.resourceName ?? "").localeCompare(b.resourceName ?? "");

/**
 * Compares the slots that came first in the input, since a group is not sorted by time itself.
 */
const byStart = ([a]: DayGroup, [b]: DayGroup) => a.start_datetime_timestamp - b.start_datetime_timestamp;

/** The front desk's list: day by day, each doctor's times at a place. With `byScore` only doctors with a score show. */
export function groupSolutionsByDate(KIV: Kiv, slots: readonly Availability[], byScore = false): OperatorDay[] {
  const days = new Map<number, { date: string; start_date: string; groups: Map<string, DayGroup> }>();
  for (const slot of slots) {
    const { start_date, resourceid, areaid } = slot;
    const { date, groups } = groupOf(days, slot.start_date_timestamp, () => ({
      start_date,
      date: formattedDate(KIV, start_date),
      groups: new Map(),
    }));
    // Run together, doctor 1 at place 23 would be doctor 12 at place 3.
    const pair = `${resourceid} ${areaid}`;
    const group = groups.get(pair);
    if (group) {
      group.push(slot);
      continue;
    }
    const details = {
      avlFormattedDate: date,
      resourceArea: `${resourceid}${areaid}`,
      showResource: !isHiddenResource(KIV, slot),
      distance: formatDistanceToPrint(slot.distance),
    };
    // The slot is copied so that the caller's stays as it was, and `details` comes last because
    // its printed distance must replace the numeric one.
    groups.set(pair, [{ ...slot, ...details }]);
  }

  // Cutting a group to one slot takes both this preference of the operator and the setting of the
  // slot's area.
  const wantsFirstOnly = !empty(KIV.getLoggedUserDataField("is_operator_use_show_only_first_doc_availability"));
  const shown = (group: DayGroup): DayGroup => {
    const [first] = group;
    const isCut =
      wantsFirstOnly && !empty(getAreaConfiguration(KIV, "showOnlyFirstAvailability", first.areaid, first.member_name));
    return isCut ? [first] : group;
  };
  // A 0 leaves two groups in the key order made below, as sorting is stable.
  const inOrder = (a: DayGroup, b: DayGroup) => byStart(a, b) || (byScore ? bestFirst(a[0], b[0]) : 0);

  // Here the keys are run together again, but only for ordering: doctor 1 at place 23 and doctor
  // 12 at place 3 both sort as 123 and stay two groups, because `inKeyOrder` takes pairs and
  // merges nothing.
  return [...days]
    .sort(([a], [b]) => a - b)
    .map(([timestamp, { date, start_date, groups }]) => ({
      timestamp,
      date,
      start_date,
      datas: inKeyOrder([...groups.values()].map((group) => [group[0].resourceArea, group]))
        .filter(([first]) => !byScore || !empty(first.resource_score))
        .map(shown)
        .sort(inOrder),
    }));
}
