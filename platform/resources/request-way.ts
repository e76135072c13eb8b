import type { Activity } from "../demo/activities.ts";
import type { Clinic } from "../kernel/clinic.ts";

/** The clinic's own form, a page outside the platform. */
export const requestForm = ({ host }: Clinic): string => `http://${host}/demo/request-form`;

/** How a service is arranged: 1 by booking, 2 by a request that is mailed, 3 on the clinic's own form. */
export const requestWay = (clinic: Clinic, activity: Pick<Activity, "byRequest" | "ownForm">) => ({
  kivBookability: activity.ownForm ? 3 : activity.byRequest ? 2 : 1,
  kivBookabilityOptions: activity.ownForm ? { deferredTarget: requestForm(clinic) } : {},
});
