import { addGroupToTitle } from "./search-text.ts";

interface Service {
  typologyTitle?: unknown;
  activityTitle?: unknown;
  /** The name that patients see in the search. */
  activity_web_title?: unknown;
}

/**
 * Returns a service's name with its specialty, such as "Eye care: First visit", because several specialties have a
 * "First visit".
 */
export function getServiceName({ typologyTitle, activityTitle, activity_web_title }: Service): string {
  const [specialty, title] = [String(typologyTitle || ""), String(activity_web_title || activityTitle || "")];
  return specialty && title ? addGroupToTitle(specialty, title) : title || specialty;
}
