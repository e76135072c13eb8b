/*
 * Serves searches that go beyond the plain catalogue lists: doctors grouped by id, the contents of
 * a service set, and the services of a prescription. The endpoints look up ids in the demo data
 * and let `serviceOf` turn each id into a title, category and price. They only read data; whether
 * a prescribed service is already booked is worked out anew on each call.
 */
import { catalogue } from "../demo/catalogue.ts";
import { people } from "../demo/people.ts";
import { bookedWithPrescription, prescriptions, type ServiceSet, serviceSets } from "../demo/service-sets.ts";
import { found, ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, fn, rest } from "../kernel/endpoint.ts";
import { type Fields, flag, text } from "../kernel/fields.ts";
import { stands } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";
import { criteriaFields, distinct, fittingOffers, isDoctorHidden } from "./criteria.ts";
import { listedPrice } from "./prices.ts";

/**
 * An id that the catalogue lacks does not fail: the record keeps the id and has empty titles, so a
 * set or prescription still lists all of its services.
 */
const serviceOf = (clinic: Clinic, activityid: string, criteria: Fields = {}) => {
  const { activities, typologies } = catalogue(clinic);
  const activity = activities.find((one) => one.activityid === activityid);
  const typology = typologies.find((one) => one.typologyid === activity?.typologyid);
  return {
    activityid,
    activityTitle: activity?.activityTitle ?? "",
    typologyid: typology?.typologyid ?? "",
    typologyTitle: typology?.typologyTitle ?? "",
    ...listedPrice(clinic, activity, criteria),
  };
};

const setRecord = (clinic: Clinic, { closed, ...set }: ServiceSet, criteria: Fields) => ({
  activityid: set.activityid,
  activityTitle: set.activityTitle,
  typologyTitle: catalogue(clinic).typologies.find((one) => one.typologyid === set.typologyid)?.typologyTitle ?? "",
  kivNotice: set.notice,
  bundle_nominal_search_for: set.nominal,
  isHiddenResource: set.nominal ? 0 : 1,
  isHiddenArea: 0,
  bundle: set.activityids.map((activityid) => {
    // A set without a closed service has `closed` undefined, so no id matches. A closed service
    // stays in the list and is marked with its reason instead of being removed.
    const isClosed = closed?.activityid === activityid;
    return {
      ...serviceOf(clinic, activityid, criteria),
      bundle_error: isClosed ? "NOT_BOOKABLE" : "",
      bundle_msg: isClosed ? closed.reason : "",
    };
  }),
});

/** What only the criteria search asks. */
export const criteriaSearch: Endpoint[] = [
  rest("GET", "resources/_distinct", "anyone", { accepts: `${criteriaFields} group_by` }, ({ clinic, data }) => {
    if (data.group_by !== "resource_consumerid") throw refusal("Doctors cannot be grouped by this field.");
    // A doctor appears in many offers but is listed once. The "C" before the id is the form that
    // the `resource_consumerid` criterion is compared with, so a client can send the value back to
    // search for that doctor.
    const doctors = distinct(fittingOffers(clinic, data, false).map((offer) => offer.doctor));
    return found(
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
      const set = serviceSets.find((one) => one.activityid === path.id);
      if (!set) throw refusal("This is no set of services.");
      return ok({ ...setRecord(clinic, set, data), isHiddenResourceByInsurance: isDoctorHidden(clinic, data) ? 1 : 0 });
    },
  ),

  fn(
    "GET",
    "search_activities_prescription",
    "anyone",
    { accepts: "prescription_code user_idnumber prescription_priority prescription_kind" },
    ({ clinic, data }) => {
      // Typed codes are trimmed and put in capitals before the lookup. The normalised code is also
      // the one compared with the bookings below.
      const code = text(data.prescription_code).trim().toUpperCase();
      const services = prescriptions[code];
      if (!services) throw refusal("No prescription has this number. Please check what you have typed.");
      // The number may belong to any person of the clinic; it is not compared with a particular
      // holder of the prescription.
      const isKnown = [...people(clinic).values()].some(({ idnumber }) => idnumber === text(data.user_idnumber).trim());
      // Clinics with priorities of their own do not ask for the number.
      if (!isKnown && !flag(clinic.settings.kivPriorityOptions)) {
        throw refusal("This prescription is for a person with another ID number.");
      }
      const standing = [...appointments(clinic).values()].filter(stands);
      // A service counts as booked if the demo data says so or if an appointment that passes
      // `stands` has the same service and the same code among its answers. Booked services stay in
      // the list with `booked` set to 1.
      const isBooked = (id: string) =>
        bookedWithPrescription[code]?.includes(id) ||
        standing.some(({ activityid, answers }) => activityid === id && answers.prescription_code === code);
      const activities = services.map((id) => ({ ...serviceOf(clinic, id), booked: isBooked(id) ? 1 : 0 }));
      return ok(activities, { providerSessionId: `demo-${code}` });
    },
  ),

  rest("GET", "prescriptions/:code/users/:idnumber", "anyone", {}, ({ clinic, path }) => {
    // The code is checked as it stands, so lower-case letters are refused here. A well-formed code
    // that matches no prescription gives an empty list and not a refusal.
    if (!/^[0-9A-Z]{15}$/.test(path.code ?? "")) throw refusal("This is not the code of an electronic prescription.");
    return found((prescriptions[path.code ?? ""] ?? []).map((activityid) => serviceOf(clinic, activityid)));
  }),
];
