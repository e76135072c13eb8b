import { catalogue } from "../demo/catalogue.ts";
import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { refusal } from "../kernel/responses.ts";

/** Unix seconds of the latest refusal, by kind of request and service. */
const lastRefusalTimes = defineClinicState(() => new Map<string, number>());

/** Refuses the first attempt of each minute for an overloaded service, so that the app has to retry. */
export const simulateOverload = (clinic: Clinic, kind: "search" | "booking", activityids: string[]): void => {
  const overloadedActivity = catalogue(clinic).activities.find(
    (activity) => activity.isOverloaded && activityids.includes(activity.activityid),
  );
  if (!overloadedActivity) return;
  const key = `${kind} ${overloadedActivity.activityid}`;
  const secondsSinceRefusal = clinic.unixSeconds() - (lastRefusalTimes(clinic).get(key) ?? 0);
  if (secondsSinceRefusal < 60) return;
  lastRefusalTimes(clinic).set(key, clinic.unixSeconds());
  throw refusal(
    "Very many people are asking for this at the moment. Please try again.",
    "VELQUIN_MAX_API_THROUGHPUT_REACHED",
  );
};
