import { groupedTitle } from "./comparable.ts";

interface Service {
  typologyTitle?: unknown;
  activityTitle?: unknown;
  /** The name by which the patient has found it. */
  activity_web_title?: unknown;
}

/** A service where it stands alone. Several specialties have a "First visit", which only theirs tells apart. */
export function serviceName({ typologyTitle, activityTitle, activity_web_title }: Service): string {
  const [group, title] = [String(typologyTitle || ""), String(activity_web_title || activityTitle || "")];
  return group && title ? groupedTitle(group, title) : title || group;
}
