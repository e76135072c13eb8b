import type { Activity } from "../demo/activities.ts";
import { type Area, type Catalogue, catalogue, type Doctor, doctorsFor, type Insurance } from "../demo/catalogue.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, text, texts } from "../kernel/fields.ts";

/** What a search may send along with every list; titles and hints are for display and filter nothing. */
export const criteriaFields =
  "insurance_tags insurance_legacyid insuranceid insurance_title typologyid typologyTitle activity_legacyid activityid activityTitle areaid areaTitle resourceid resourceName resource_notes start_date minTime maxTime region province latitude longitude member_name member_code members_name priority userid reservationid init_start_date activity_consumerid typology_consumerid area_consumerid resource_consumerid insurance_consumerid prescription_code user_idnumber all_typologyids all_activityids typologyids cache_group bundle_activityid bundle_nominal_search_for prefiltered_insurance includeBundles fields";

/** One way to be seen at the clinic: who does what, where, and who pays. */
export interface Offer {
  activity: Activity;
  doctor: Doctor;
  area: Area;
  insurance: Insurance;
}

const offersOf = (all: Catalogue): Offer[] =>
  all.activities.flatMap((activity) =>
    doctorsFor(all, activity).flatMap((doctor) =>
      all.areas
        .filter((area) => Object.values(doctor.week).some((hours) => hours?.[0] === area.areaid))
        .flatMap((area) =>
          all.insurances
            .filter((insurance) => !insurance.without.includes(activity.typologyid))
            .map((insurance) => ({ activity, doctor, area, insurance })),
        ),
    ),
  );

const oneOf = (wanted: unknown, value: string): boolean => {
  const values = texts(wanted).map((one) => one.toLowerCase());
  return !values.length || values.includes(value.toLowerCase());
};

/** Offers that fit everything chosen so far. */
export const fittingOffers = (clinic: Clinic, criteria: Fields, seesHidden: boolean): Offer[] => {
  const several = texts(criteria.all_activityids);
  const all = catalogue(clinic);
  const doesAll = (doctor: Doctor) =>
    several.every((id) =>
      all.activities.some((one) => one.activityid === id && doctor.typologies.includes(one.typologyid)),
    );
  return offersOf(all).filter(
    ({ activity, doctor, area, insurance }) =>
      (seesHidden || !activity.hidden) &&
      oneOf(criteria.activityid, activity.activityid) &&
      oneOf(criteria.typologyid, activity.typologyid) &&
      oneOf(criteria.typologyids, activity.typologyid) &&
      oneOf(criteria.resourceid, doctor.resourceid) &&
      oneOf(criteria.areaid, area.areaid) &&
      oneOf(criteria.province, area.province) &&
      oneOf(criteria.region, "Veneto") &&
      oneOf(criteria.insuranceid, insurance.insuranceid) &&
      (!text(criteria.insurance_tags) || insurance.tags.split(",").includes(text(criteria.insurance_tags))) &&
      doesAll(doctor),
  );
};

export const distinct = <Item>(items: Item[]): Item[] => [...new Set(items)];
