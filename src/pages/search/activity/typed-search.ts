import type { Activity } from "../../../records/catalogue.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { Entry } from "../dropdown/dropdown.ts";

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

const lower = (value: unknown) => String(value ?? "").toLowerCase();

export const isOtherName = (activity: Activity): boolean => !empty(activity.get("isActivityWebTitle"));

/** Decides on one entry; prepared once for a list of thousands. */
function matcher({ typology, activity }: TypedText): (entry: Activity) => boolean {
  const start = lower(typology);
  const words = lower(activity).split(/\s+/).filter(Boolean);
  return (entry) => {
    const title = lower(entry.get("activityTitle"));
    if (!words.every((word) => title.includes(word))) return false;
    if (title.includes(start)) return true;
    // Under its group alone, a service is listed once and not under each of its names.
    return lower(entry.get("typologyTitle")).includes(start) && (words.length > 0 || !isOtherName(entry));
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

type Parts = NonNullable<Entry["subtitle"]>;

/** Splits a name so that the first place with the typed text can be marked. */
export function markTyped(name: string, { typology, activity }: TypedText): Parts {
  const typed = activity || typology;
  const start = lower(name).indexOf(lower(typed));
  if (!typed || start < 0) return [{ text: name }];
  const end = start + typed.length;
  return [
    { text: name.slice(0, start) },
    { text: name.slice(start, end), isMatch: true },
    { text: name.slice(end) },
  ].filter(({ text }) => text);
}
