import type { Activity } from "../../../records/catalogue.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { createWordFilter, normalizeForSearch } from "../../../utilities/search-text.ts";

/** The typed text "cardio: stress test" searches for a service in the group "Cardiology". */
export interface ActivityQuery {
  typology: string;
  activity: string;
}

/** A service that was found, with the synonyms that match. */
export interface FoundActivity {
  activity: Activity;
  synonyms: string[];
}

export function parseActivityQuery(text: string): ActivityQuery {
  const [typology = "", activity = ""] = text.split(":").map((part) => part.trim());
  return { typology, activity };
}

export const isSynonymRecord = (activity: Activity): boolean => !empty(activity.get("isActivityWebTitle"));

/**
 * Returns a function that checks whether a record matches. Prepares the typed text only once, because there may be
 * thousands of records.
 */
function createActivityMatcher({ typology, activity }: ActivityQuery): (record: Activity) => boolean {
  const [matchesTypology, matchesActivity] = [createWordFilter(typology), createWordFilter(activity)];
  return (record) => {
    const title = normalizeForSearch(String(record.get("activityTitle") ?? ""));
    if (!matchesActivity(title)) return false;
    if (matchesTypology(title)) return true;
    // If the typed text matches only the title of the group, each service is listed once, without its synonyms.
    return (
      matchesTypology(normalizeForSearch(String(record.get("typologyTitle") ?? ""))) &&
      (activity !== "" || !isSynonymRecord(record))
    );
  };
}

export function findActivities(records: Iterable<Activity>, query: ActivityQuery): FoundActivity[] {
  const allRecords = [...records];
  const mainRecords = new Map<unknown, Activity>();
  for (const record of allRecords) {
    const id = record.get("activityid");
    if (!isSynonymRecord(record) && !mainRecords.has(id)) mainRecords.set(id, record);
  }
  const foundById = new Map<unknown, FoundActivity>();
  for (const record of allRecords.filter(createActivityMatcher(query))) {
    const id = record.get("activityid");
    const activity = mainRecords.get(id);
    if (!activity) continue;
    const foundActivity = foundById.get(id) ?? { activity, synonyms: [] };
    if (isSynonymRecord(record)) foundActivity.synonyms.push(String(record.get("activityTitle")));
    foundById.set(id, foundActivity);
  }
  return [...foundById.values()].sort(
    (a, b) => Number(a.activity.get("activityid")) - Number(b.activity.get("activityid")),
  );
}

/** Groups the services by the title of their group. Keeps the order in which the groups first appear. */
export function groupByServiceGroup(foundActivities: FoundActivity[]): Map<string, FoundActivity[]> {
  const groups = new Map<string, FoundActivity[]>();
  for (const foundActivity of foundActivities) {
    const title = String(foundActivity.activity.get("typologyTitle") ?? "");
    const group = groups.get(title);
    if (group) group.push(foundActivity);
    else groups.set(title, [foundActivity]);
  }
  return groups;
}
