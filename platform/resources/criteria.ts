import type { Activity } from "../demo/activities.ts";
import { type Area, catalogue, type Doctor, doctorsFor, type Insurance } from "../demo/catalogue.ts";
import { serviceSets } from "../demo/service-sets.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, text, texts } from "../kernel/fields.ts";

/** What a search may send along with every list; titles and hints are for display and filter nothing. */
export const criteriaFields =
  "insurance_tags typology_legacyid area_legacyid resource_legacyid insurance_legacyid insuranceid insurance_title typologyid typologyTitle activity_legacyid activityid activityTitle areaid areaTitle resourceid resourceName resource_notes start_date minTime maxTime region province latitude longitude member_name member_code members_name priority userid reservationid init_start_date activity_consumerid typology_consumerid area_consumerid resource_consumerid insurance_consumerid prescription_code user_idnumber all_typologyids all_activityids typologyids cache_group bundle_activityid bundle_nominal_search_for prefiltered_insurance includeBundles fields";

/** One way to be seen at the clinic: who does what, where, and who pays. */
export interface Offer {
  activity: Activity;
  doctor: Doctor;
  area: Area;
  insurance: Insurance;
}

const oneOf = (wanted: unknown, value: string): boolean => {
  const values = texts(wanted).map((one) => one.toLowerCase());
  return !values.length || values.includes(value.toLowerCase());
};

type Entity = "activity" | "typology" | "area" | "resource" | "insurance";

/** Clinics' own systems and outside sites know everything by ids of their own: here L101 and C101 for 101. */
const named = (criteria: Fields, entity: Entity, id: string): boolean =>
  oneOf(criteria[`${entity}id`], id) &&
  oneOf(criteria[`${entity}_legacyid`], `L${id}`) &&
  oneOf(criteria[`${entity}_consumerid`], `C${id}`);

export const worksAt = (doctor: Doctor, area: Area): boolean =>
  Object.values(doctor.week).some((hours) => hours?.[0] === area.areaid);

/** Whoever pays with the chosen insurance is given a doctor by the clinic. */
export const isDoctorHidden = (clinic: Clinic, criteria: Fields): boolean =>
  catalogue(clinic).insurances.some((one) => one.hidesDoctor && one.insuranceid === text(criteria.insuranceid));

/** A set of services stands for what it holds. */
const withoutSets = (criteria: Fields): Fields => {
  const set = serviceSets.find((one) => one.activityid === text(criteria.activityid));
  return set ? { ...criteria, activityid: set.activityids, typologyid: "" } : criteria;
};

/** Offers that fit everything chosen so far. */
export const fittingOffers = (clinic: Clinic, searched: Fields, seesHidden: boolean): Offer[] => {
  const criteria = withoutSets(searched);
  const all = catalogue(clinic);
  const several = texts(criteria.all_activityids).map((id) => all.activities.find((one) => one.activityid === id));
  /** Several services on one visit may be several doctors', but at one place and for one payer. */
  const hasAll = (area: Area, insurance: Insurance) =>
    several.every(
      (one) =>
        one &&
        !insurance.without.includes(one.typologyid) &&
        doctorsFor(all, one).some((doctor) => worksAt(doctor, area)),
    );
  const activities = all.activities.filter(
    (one) =>
      (seesHidden || !one.hidden) &&
      named(criteria, "activity", one.activityid) &&
      named(criteria, "typology", one.typologyid) &&
      oneOf(criteria.typologyids, one.typologyid),
  );
  const doctors = new Set(all.doctors.filter((one) => named(criteria, "resource", one.resourceid)));
  const areas = all.areas.filter(
    (one) =>
      named(criteria, "area", one.areaid) && oneOf(criteria.province, one.province) && oneOf(criteria.region, "Veneto"),
  );
  const insurances = all.insurances.filter(
    (one) =>
      named(criteria, "insurance", one.insuranceid) &&
      (!text(criteria.insurance_tags) || one.tags.split(",").includes(text(criteria.insurance_tags))),
  );
  return activities.flatMap((activity) => {
    const payers = insurances.filter((insurance) => !insurance.without.includes(activity.typologyid));
    return doctorsFor(all, activity)
      .filter((doctor) => doctors.has(doctor))
      .flatMap((doctor) =>
        areas
          .filter((area) => worksAt(doctor, area))
          .flatMap((area) =>
            payers
              .filter((insurance) => hasAll(area, insurance))
              .map((insurance) => ({ activity, doctor, area, insurance })),
          ),
      );
  });
};

export const distinct = <Item>(items: Item[]): Item[] => [...new Set(items)];
