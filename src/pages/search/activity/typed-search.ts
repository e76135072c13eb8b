import type { Activity } from "../../../records/catalogue.ts";
import { comparable, wordFilter } from "../../../utilities/comparable.ts";
import { empty } from "../../../utilities/emptiness.ts";

/** "cardio: stress test" looks for the service among those of cardiology. */
export interface TypedText {
  typology: string;
  activity: string;
}

/** One service that was found, with those of its other names that were. */
export interface Found {
  activity: Activity;
  otherNames: string[];
}

export function readTyped(text: string): TypedText {
  const [typology = "", activity = ""] = text.split(":").map((part) => part.trim());
  return { typology, activity };
}

export const isOtherName = (activity: Activity): boolean => !empty(activity.get("isActivityWebTitle"));

/** Decides on one entry; prepared once for a list of thousands. */
function matcher({ typology, activity }: TypedText): (entry: Activity) => boolean {
  const [fits, fitsInGroup] = [wordFilter(typology), wordFilter(activity)];
  return (entry) => {
    const title = comparable(String(entry.get("activityTitle") ?? ""));
    if (!fitsInGroup(title)) return false;
    if (fits(title)) return true;
    // Under its group alone, a service is listed once and not under each of its names.
    return fits(comparable(String(entry.get("typologyTitle") ?? ""))) && (activity !== "" || !isOtherName(entry));
  };
}

export function findActivities(entries: Iterable<Activity>, typed: TypedText): Found[] {
  const all = [...entries];
  const own = new Map<unknown, Activity>();
  for (const entry of all) {
    const id = entry.get("activityid");
    if (!isOtherName(entry) && !own.has(id)) own.set(id, entry);
  }
  const found = new Map<unknown, Found>();
  for (const entry of all.filter(matcher(typed))) {
    const id = entry.get("activityid");
    const activity = own.get(id);
    if (!activity) continue;
    const one = found.get(id) ?? { activity, otherNames: [] };
    if (isOtherName(entry)) one.otherNames.push(String(entry.get("activityTitle")));
    found.set(id, one);
  }
  return [...found.values()].sort(
    (a, b) => Number(a.activity.get("activityid")) - Number(b.activity.get("activityid")),
  );
}

/** By the title of the group, in the order in which the groups first come up. */
export function byTypology(found: Found[]): Map<string, Found[]> {
  const groups = new Map<string, Found[]>();
  for (const one of found) {
    const title = String(one.activity.get("typologyTitle") ?? "");
    const group = groups.get(title);
    if (group) group.push(one);
    else groups.set(title, [one]);
  }
  return groups;
}
