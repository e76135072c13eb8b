import type { Activity } from "../demo/activities.ts";
import type { Clinic } from "../kernel/clinic.ts";

/** Returns the URL of the request form on the clinic's own website. */
export const getRequestFormUrl = ({ host }: Clinic): string => `http://${host}/demo/request-form`;

/**
 * Creates the fields that say how patients arrange a service: 1 by booking, 2 by a request to the clinic, 3 in the form
 * on the clinic's website.
 */
export const createBookabilityFields = (clinic: Clinic, activity: Pick<Activity, "byRequest" | "usesClinicForm">) => ({
  kivBookability: activity.usesClinicForm ? 3 : activity.byRequest ? 2 : 1,
  kivBookabilityOptions: activity.usesClinicForm ? { deferredTarget: getRequestFormUrl(clinic) } : {},
});
