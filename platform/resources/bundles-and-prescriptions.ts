/*
 * Answers searches for doctors, bundles of services and the services of a prescription. The bundle
 * and prescription endpoints build their entries with createServiceSummary, which joins a service
 * to its typology and price fields. Bundles and prescriptions come from fixed demo data, while the
 * clinic's stored appointments help to show which prescribed services are already booked. The
 * handlers only read these sources.
 */
import { catalogue } from "../demo/catalogue.ts";
import { people } from "../demo/people.ts";
import {
  bookedServiceIdsByPrescription,
  prescriptions,
  type ServiceBundle,
  serviceBundles,
} from "../demo/service-bundles.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, fn, rest } from "../kernel/endpoint.ts";
import { type Fields, isFlagOn, toText } from "../kernel/fields.ts";
import { ok, okList, refusal } from "../kernel/responses.ts";
import { isNotCancelled } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";
import { criteriaFields, distinct, findOffers, isDoctorHiddenByInsurance } from "./criteria.ts";
import { createListPriceFields } from "./prices.ts";

/**
 * An id that is not in the catalogue gives empty titles instead of an error, so the other services
 * of a bundle or prescription are still listed. `criteria` is passed on for the price fields and
 * is empty for prescriptions.
 */
const createServiceSummary = (clinic: Clinic, activityid: string, criteria: Fields = {}) => {
  const { activities, typologies } = catalogue(clinic);
  const activity = activities.find((activity) => activity.activityid === activityid);
  const typology = typologies.find((typology) => typology.typologyid === activity?.typologyid);
  return {
    activityid,
    activityTitle: activity?.activityTitle ?? "",
    typologyid: typology?.typologyid ?? "",
    typologyTitle: typology?.typologyTitle ?? "",
    ...createListPriceFields(clinic, activity, criteria),
  };
};

/**
 * `unavailableService` is taken out of the bundle because it affects a single entry of the list.
 * The choice of a doctor is hidden unless the bundle has a `doctorChoiceActivityid`.
 */
const createBundleDetails = (clinic: Clinic, { unavailableService, ...bundle }: ServiceBundle, criteria: Fields) => ({
  activityid: bundle.activityid,
  activityTitle: bundle.activityTitle,
  typologyTitle:
    catalogue(clinic).typologies.find((typology) => typology.typologyid === bundle.typologyid)?.typologyTitle ?? "",
  kivNotice: bundle.notice,
  bundle_nominal_search_for: bundle.doctorChoiceActivityid,
  isHiddenResource: bundle.doctorChoiceActivityid ? 0 : 1,
  isHiddenArea: 0,
  bundle: bundle.activityids.map((activityid) => {
    // An unavailable service stays in the list with an error code and its reason. In a bundle
    // without one, the comparison with undefined is false for each service.
    const isUnavailable = unavailableService?.activityid === activityid;
    return {
      ...createServiceSummary(clinic, activityid, criteria),
      bundle_error: isUnavailable ? "NOT_BOOKABLE" : "",
      bundle_msg: isUnavailable ? unavailableService.reason : "",
    };
  }),
});

/** Endpoints for service bundles, prescribed services and the doctors of the newer search page. */
export const bundleAndPrescriptionEndpoints: Endpoint[] = [
  rest("GET", "resources/_distinct", "anyone", { accepts: `${criteriaFields} group_by` }, ({ clinic, data }) => {
    if (data.group_by !== "resource_consumerid") throw refusal("Doctors cannot be grouped by this field.");
    // A doctor can have several offers, so the list is reduced to distinct doctors before the
    // response is built.
    const doctors = distinct(findOffers(clinic, data, false).map((offer) => offer.doctor));
    // The grouped id is the doctor's id with a "C" in front: "12" is listed as "C12".
    return okList(
      doctors.map((doctor) => ({
        resource_consumerid: `C${doctor.resourceid}`,
        resourceName: doctor.resourceName,
        kivNotice: doctor.notice,
        kivBookability: 1,
      })),
    );
  }),

  rest(
    "GET",
    "activities/:id/_bundle",
    "anyone",
    { accepts: `${criteriaFields} include_activity_web_titles` },
    ({ clinic, path, data }) => {
      const bundle = serviceBundles.find((bundle) => bundle.activityid === path.id);
      if (!bundle) throw refusal("This is no set of services.");
      return ok({
        ...createBundleDetails(clinic, bundle, data),
        isHiddenResourceByInsurance: isDoctorHiddenByInsurance(clinic, data) ? 1 : 0,
      });
    },
  ),

  fn(
    "GET",
    "search_activities_prescription",
    "anyone",
    { accepts: "prescription_code user_idnumber prescription_priority prescription_kind" },
    ({ clinic, data }) => {
      // Spaces around the code and lower-case letters are accepted: " ab12 " is looked up as
      // "AB12".
      const code = toText(data.prescription_code).trim().toUpperCase();
      const prescribedActivityids = prescriptions[code];
      if (!prescribedActivityids) throw refusal("No prescription has this number. Please check what you have typed.");
      const isKnownIdNumber = [...people(clinic).values()].some(
        ({ idnumber }) => idnumber === toText(data.user_idnumber).trim(),
      );
      // Accepts any ID number if the clinic has its own list of priorities, because the form then does not require the
      // number.
      if (!isKnownIdNumber && !isFlagOn(clinic.settings.kivPriorityOptions)) {
        throw refusal("This prescription is for a person with another ID number.");
      }
      const activeAppointments = [...appointments(clinic).values()].filter(isNotCancelled);
      // A service counts as booked if the demo data lists it for this code, or if an appointment
      // that is not cancelled has the same service and code. Cancelling that appointment sets
      // `booked` back to 0, unless the demo data lists the service.
      const isBooked = (id: string) =>
        bookedServiceIdsByPrescription[code]?.includes(id) ||
        activeAppointments.some(({ activityid, answers }) => activityid === id && answers.prescription_code === code);
      const activities = prescribedActivityids.map((id) => ({
        ...createServiceSummary(clinic, id),
        booked: isBooked(id) ? 1 : 0,
      }));
      // The session id is derived from the code, so repeated searches for "AB12" give the same
      // "demo-AB12".
      return ok(activities, { providerSessionId: `demo-${code}` });
    },
  ),

  rest("GET", "prescriptions/:code/users/:idnumber", "anyone", {}, ({ clinic, path }) => {
    // Requires exactly 15 digits or capital letters. The code is not converted as in the search
    // above, so lower-case letters are refused.
    if (!/^[0-9A-Z]{15}$/.test(path.code ?? "")) throw refusal("This is not the code of an electronic prescription.");
    // A well-formed code without a prescription gives an empty list, whereas the search above
    // refuses an unknown code.
    return okList((prescriptions[path.code ?? ""] ?? []).map((activityid) => createServiceSummary(clinic, activityid)));
  }),
];
