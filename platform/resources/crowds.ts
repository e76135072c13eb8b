import { catalogue } from "../demo/catalogue.ts";
import { refusal } from "../kernel/answers.ts";
import { type Clinic, perClinic } from "../kernel/clinic.ts";

/** When each kind of request for a crowded service was last turned away. */
const turnedAway = perClinic(() => new Map<string, number>());

/** The first attempt of a minute meets too many others; the next one gets through. */
export const refuseCrowd = (clinic: Clinic, kind: "search" | "booking", activityids: string[]): void => {
  const crowded = catalogue(clinic).activities.find((one) => one.crowded && activityids.includes(one.activityid));
  if (!crowded) return;
  const key = `${kind} ${crowded.activityid}`;
  const waited = clinic.unix() - (turnedAway(clinic).get(key) ?? 0);
  if (waited < 60) return;
  turnedAway(clinic).set(key, clinic.unix());
  throw refusal(
    "Very many people are asking for this at the moment. Please try again.",
    "VELQUIN_MAX_API_THROUGHPUT_REACHED",
  );
};
