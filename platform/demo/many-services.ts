/*
 * Pads the clinic's catalogue with numbered copies of its own visible services. Copies from an
 * earlier call are dropped first, so repeated calls do not pile up.
 */
import type { Clinic } from "../kernel/clinic.ts";
import { catalogue } from "./catalogue.ts";

const isExtra = (activityid: string) => activityid.length > 4;

/** Lets the clinic offer this many services, for measurements; fewer than it has leaves its own. */
export const offerServices = (clinic: Clinic, count: number): void => {
  const all = catalogue(clinic);
  const own = all.activities.filter((one) => !isExtra(one.activityid));
  const models = own.filter((one) => !one.hidden && !one.byRequest);
  const extra = Array.from({ length: Math.max(0, count - own.length) }, (_, position) => {
    const model = models[position % models.length];
    if (!model) throw new Error("The clinic has no service to go by.");
    // With 10 models, position 0 gets id 10001 and suffix 2; position 10 reuses the first model
    // with suffix 3.
    return {
      ...structuredClone(model),
      activityid: String(10_001 + position),
      activityTitle: `${model.activityTitle} ${Math.floor(position / models.length) + 2}`,
    };
  });
  all.activities = [...own, ...extra];
};
