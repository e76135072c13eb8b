import type { Activity } from "../demo/activities.ts";
import {
  type Area,
  acceptsInsurance,
  catalogue,
  type Doctor,
  getDoctorsForService,
  type Insurance,
} from "../demo/catalogue.ts";
import { serviceBundles } from "../demo/service-bundles.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, toText, toTextList } from "../kernel/fields.ts";

/**
 * Names of the search criteria that all catalogue lists accept. Some do not filter the lists, for example titles and
 * notes.
 */
export const criteriaFields =
  "insurance_tags typology_legacyid area_legacyid resource_legacyid insurance_legacyid insuranceid insurance_title typologyid typologyTitle activity_legacyid activityid activityTitle areaid areaTitle resourceid resourceName resource_notes start_date minTime maxTime region province latitude longitude member_name member_code members_name priority userid reservationid init_start_date activity_consumerid typology_consumerid area_consumerid resource_consumerid insurance_consumerid prescription_code user_idnumber all_typologyids all_activityids typologyids cache_group bundle_activityid bundle_nominal_search_for prefiltered_insurance includeBundles fields";

/** A combination of service, doctor, location and insurance that patients can choose. */
export interface Offer {
  activity: Activity;
  doctor: Doctor;
  area: Area;
  insurance: Insurance;
}

const matchesCriterion = (criterion: unknown, value: string): boolean => {
  const values = toTextList(criterion).map((text) => text.toLowerCase());
  return !values.length || values.includes(value.toLowerCase());
};

type CatalogueRecordType = "activity" | "typology" | "area" | "resource" | "insurance";

/**
 * Compares a record's id with three criteria: the platform's id (101), the id in the clinic's own system (`_legacyid`,
 * L101) and the `_consumerid` (C101). Missing criteria match all records.
 */
const matchesIdCriteria = (criteria: Fields, recordType: CatalogueRecordType, id: string): boolean =>
  matchesCriterion(criteria[`${recordType}id`], id) &&
  matchesCriterion(criteria[`${recordType}_legacyid`], `L${id}`) &&
  matchesCriterion(criteria[`${recordType}_consumerid`], `C${id}`);

export const worksAt = (doctor: Doctor, area: Area): boolean =>
  Object.values(doctor.weeklyHours).some((hours) => hours?.[0] === area.areaid);

/** Returns true if patients with the chosen insurance cannot choose a doctor. */
export const isDoctorHiddenByInsurance = (clinic: Clinic, criteria: Fields): boolean =>
  catalogue(clinic).insurances.some(
    (insurance) => insurance.hidesDoctor && insurance.insuranceid === toText(criteria.insuranceid),
  );

/** Replaces the id of a service bundle by the ids of its services. */
const expandServiceBundle = (criteria: Fields): Fields => {
  const bundle = serviceBundles.find((bundle) => bundle.activityid === toText(criteria.activityid));
  return bundle ? { ...criteria, activityid: bundle.activityids, typologyid: "" } : criteria;
};

export const findOffers = (clinic: Clinic, searchCriteria: Fields, includesHidden: boolean): Offer[] => {
  const criteria = expandServiceBundle(searchCriteria);
  const clinicCatalogue = catalogue(clinic);
  const requiredActivities = toTextList(criteria.all_activityids).map((id) =>
    clinicCatalogue.activities.find((activity) => activity.activityid === id),
  );
  /**
   * Returns whether all requested services are available at this location with this insurance. Each service may have a
   * different doctor.
   */
  const offersAllActivities = (area: Area, insurance: Insurance) =>
    requiredActivities.every(
      (activity) =>
        activity &&
        !insurance.without.includes(activity.typologyid) &&
        getDoctorsForService(clinicCatalogue, activity).some((doctor) => worksAt(doctor, area)),
    );
  const activities = clinicCatalogue.activities.filter(
    (activity) =>
      (includesHidden || !activity.hidden) &&
      matchesIdCriteria(criteria, "activity", activity.activityid) &&
      matchesIdCriteria(criteria, "typology", activity.typologyid) &&
      matchesCriterion(criteria.typologyids, activity.typologyid),
  );
  const doctors = new Set(
    clinicCatalogue.doctors.filter((doctor) => matchesIdCriteria(criteria, "resource", doctor.resourceid)),
  );
  const areas = clinicCatalogue.areas.filter(
    (area) =>
      matchesIdCriteria(criteria, "area", area.areaid) &&
      matchesCriterion(criteria.province, area.province) &&
      matchesCriterion(criteria.region, "Veneto"),
  );
  const insurances = clinicCatalogue.insurances.filter(
    (insurance) =>
      matchesIdCriteria(criteria, "insurance", insurance.insuranceid) &&
      (!toText(criteria.insurance_tags) || insurance.tags.split(",").includes(toText(criteria.insurance_tags))),
  );
  return activities.flatMap((activity) => {
    const coveringInsurances = insurances.filter((insurance) => !insurance.without.includes(activity.typologyid));
    return getDoctorsForService(clinicCatalogue, activity)
      .filter((doctor) => doctors.has(doctor))
      .flatMap((doctor) =>
        areas
          .filter((area) => worksAt(doctor, area))
          .flatMap((area) =>
            coveringInsurances
              .filter((insurance) => acceptsInsurance(doctor, insurance) && offersAllActivities(area, insurance))
              .map((insurance) => ({ activity, doctor, area, insurance })),
          ),
      );
  });
};

export const distinct = <Item>(items: Item[]): Item[] => [...new Set(items)];
