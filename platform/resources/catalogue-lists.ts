/*
 * Answers the read-only catalogue lists: services, service categories, insurances, doctors,
 * locations, provinces and regions. A list endpoint reads the search criteria from the call, lets
 * `findOffers` work out the matching combinations of service, doctor, location and insurance, and
 * then reduces these offers to the one part that it lists. A `create…Record` function turns that
 * part into the field names and flag formats of the answer. `createListEndpoint` wraps the result,
 * so path, accepted criteria and portal names are handled in one place. Nothing here stores
 * anything; the records are built anew for each call.
 */
import type { Activity } from "../demo/activities.ts";
import { type Area, catalogue, type Doctor, type Insurance } from "../demo/catalogue.ts";
import { getClinicDbNames, isPortal } from "../demo/portal-clinics.ts";
import { type ServiceBundle, serviceBundles } from "../demo/service-bundles.ts";
import { getOpeningHoursHtml } from "../demo/settings.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, type EndpointCall, rest } from "../kernel/endpoint.ts";
import { type Fields, isFlagOn, toText } from "../kernel/fields.ts";
import { okList } from "../kernel/responses.ts";
import { DAY_SECONDS, getStartOfDay } from "../kernel/time.ts";
import { createBookabilityFields, getRequestFormUrl } from "./bookability.ts";
import { criteriaFields, distinct, findOffers, isDoctorHiddenByInsurance, type Offer, worksAt } from "./criteria.ts";
import { getDistanceKm, getSearchCoordinates } from "./distance.ts";
import { createListPriceFields } from "./prices.ts";
import { findFreeSlots } from "./schedule.ts";

/**
 * The answers mix two flag formats: the strings "1" and "0" from this function, and plain numbers.
 * Keep the format of a field when changing it, because a client can tell "0" from 0.
 */
const toFlag = (isOn: boolean) => (isOn ? "1" : "0");

/**
 * `person` can be missing, because the lists are open to anyone. Hidden services are included only
 * if the flag on the signed-in person is on.
 */
const findRequestedOffers = ({ clinic, data, person }: EndpointCall): Offer[] =>
  findOffers(clinic, data, isFlagOn(person?.is_allowed_to_see_hidden_entities));

/**
 * `id` equals `activityid` here and differs only in the copies made by `addSynonymRecords`. A
 * request service gets either a form URL or an email address: `usesClinicForm` sets
 * `app_request_url` and at the same time keeps `app_request_email` null.
 * `isHiddenResourceByInsurance` is a default that the activities endpoint overwrites for services.
 */
const createServiceListRecord = (clinic: Clinic, activity: Activity, typologyTitle: string, criteria: Fields) => ({
  id: activity.activityid,
  activityid: activity.activityid,
  activityTitle: activity.activityTitle,
  typologyid: activity.typologyid,
  typologyTitle,
  isActivityWebTitle: 0,
  synonyms: activity.synonyms,
  description: activity.description,
  member_description: "",
  showDescription: toFlag(activity.description !== ""),
  kivNotice: activity.description,
  preparation: activity.preparation,
  // Also marks services as hidden that patients can request but not book, as the real platform does.
  isHidden: toFlag(activity.hidden || activity.byRequest),
  isHiddenArea: String(activity.remote),
  isHiddenResource: toFlag(activity.typologyid === "80"),
  isHiddenResourceByActivity: toFlag(activity.typologyid === "80"),
  isHiddenResourceByInsurance: "0",
  ...createListPriceFields(clinic, activity, criteria),
  tags: "",
  ...createBookabilityFields(clinic, activity),
  app_request_enable: toFlag(activity.byRequest),
  app_request_url: activity.usesClinicForm ? getRequestFormUrl(clinic) : null,
  app_request_email: activity.byRequest && !activity.usesClinicForm ? "requests@tretigli.example" : null,
  show_summary_page: activity.byRequest ? 1 : 0,
  res_custom_policy: activity.questions,
  operator_notices: activity.needsApproval ? [{ description: "Check the doctor's equipment before confirming." }] : [],
});

/** Returns the service's record and, for each synonym, a copy with the synonym as its title. */
const addSynonymRecords = (record: ReturnType<typeof createServiceListRecord>) => [
  record,
  ...record.synonyms.map((activityTitle, position) => ({
    ...record,
    id: `${record.activityid}s${position + 1}`,
    activityTitle,
    isActivityWebTitle: 1,
  })),
];

/** Creates the record of a service bundle. It has the same fields as the record of a service, and a `setid`. */
const createBundleRecord = (clinic: Clinic, bundle: ServiceBundle, typologyTitle: string, criteria: Fields) => {
  // The first service of the bundle supplies the fields that a bundle does not have itself, such
  // as prices and bookability. If the clinic's catalogue lacks that service, the spread below adds
  // nothing and only the bundle's own fields remain.
  const [firstActivity] = catalogue(clinic).activities.filter(({ activityid }) => activityid === bundle.activityids[0]);
  // The spread has to come first, so that the bundle's id, title, category and notice replace
  // those of the first service. `synonyms` is emptied because the copied ones name that service
  // and not the bundle.
  return {
    ...(firstActivity && createServiceListRecord(clinic, firstActivity, typologyTitle, criteria)),
    id: bundle.activityid,
    activityid: bundle.activityid,
    activityTitle: bundle.activityTitle,
    typologyid: bundle.typologyid,
    synonyms: [],
    kivNotice: bundle.notice,
    setid: `S${bundle.activityid}`,
  };
};

const createWaitingTimeFields = ({ clinic }: EndpointCall, activity: Activity) => {
  // Request services have no slots to search, so they take the same path as services with no free
  // slot in the next 28 days: a null waiting time and an empty location title.
  const [firstSlot] = activity.byRequest
    ? []
    : findFreeSlots(clinic, { activity, from: clinic.wallSeconds(), days: 28 });
  const area = catalogue(clinic).areas.find((area) => area.areaid === firstSlot?.areaid);
  // Both times are cut to the start of their day, so the result counts calendar days and not
  // periods of 24 hours. Asked at 23:00, a slot at 08:00 the next morning gives 1 and not 0. Null
  // means that no slot was found, while 0 means today.
  return {
    waiting_time_in_days: firstSlot
      ? (getStartOfDay(firstSlot.start) - getStartOfDay(clinic.wallSeconds())) / DAY_SECONDS
      : null,
    first_availability_areaTitle: area?.areaTitle ?? "",
  };
};

/**
 * `kivBookability` is 2 for insurances that patients can only request and 1 for the others. The
 * same flag fills the `app_request_` fields. An insurance without `card` reports 0 digits and 0
 * photos, so clients need not handle missing values.
 */
const createInsuranceRecord = ({
  insuranceid,
  insurance_title,
  tags,
  notice,
  byRequest,
  ...otherFields
}: Insurance) => ({
  insuranceid,
  insurance_title,
  insurance_legacyid: "",
  tags,
  insurance_tags: tags,
  isHiddenResource: toFlag(otherFields.hidesDoctor),
  IsHidden: "0",
  showNotices: notice ? 1 : 0,
  notices: { insurance: notice ? [{ description: notice }] : [] },
  kivNotice: notice,
  kivBookability: byRequest ? 2 : 1,
  kivBookabilityOptions: {},
  show_summary_page: byRequest && otherFields.showsRequestSummary ? 1 : 0,
  res_custom_policy: [],
  prescription_code_enabled: otherFields.prescription ? 1 : 0,
  app_request_enable: toFlag(byRequest),
  app_request_url: null,
  app_request_email: byRequest ? "requests@tretigli.example" : null,
  card_auth_enabled: otherFields.card ? 1 : 0,
  card_auth_digit_number: otherFields.card?.digits ?? 0,
  card_auth_image_upload: otherFields.card?.photos ?? 0,
});

/**
 * Receives all locations of the clinic and keeps those where the doctor has weekly hours, so
 * `areas` does not shrink when the search asks for only one location.
 */
const createDoctorRecord = (doctor: Doctor, areas: Area[]) => ({
  resourceid: doctor.resourceid,
  machid: doctor.resourceid,
  resourceName: doctor.resourceName,
  name: doctor.resourceName,
  title: doctor.title,
  email: "",
  face_img_link: "",
  area_face_img_link: "",
  cv_link: "",
  cv_text: doctor.cv_text,
  avg_review: doctor.avg_review,
  privacy_review: 1,
  langs: doctor.langs,
  areas: areas
    .filter((area) => worksAt(doctor, area))
    .map(({ areaid, areaTitle }) => ({ areaid, areaTitle, webTitle: "" })),
  isHidden: 0,
  isHiddenResourceByTypology: doctor.is_machine,
  isHiddenResourceByInsurance: 0,
  isAuxiliary: 0,
  is_machine: doctor.is_machine,
  notice: doctor.notice,
  kivNotice: doctor.notice,
  operator_notices: [],
  resource_notes: "",
  kivBookability: 1,
});

/**
 * The area's own fields stay in the record because the areas endpoint later passes it to
 * `getDistanceKm`. The fixed region has to agree with the one that `findOffers` compares with the
 * `region` criterion.
 */
const createLocationRecord = (area: Area, lang: string) => ({
  ...area,
  webTitle: "",
  areaAddress: area.address,
  region: "Veneto",
  country: "IT",
  adminEmail: "welcome@tretigli.example",
  face_img_link: "",
  opening_hrs: getOpeningHoursHtml(lang),
  webDescription: "",
  tags: "",
});

const createListEndpoint = (
  path: string,
  otherNames: string,
  createRecords: (call: EndpointCall) => unknown[],
): Endpoint =>
  rest("GET", path, "anyone", { accepts: `${criteriaFields} ${otherNames}` }, (call) => {
    // Only portals name their member clinics. An empty list joins to "", which the next line
    // treats like undefined, so `members_name` is then left out.
    const members_name = isPortal(call.clinic) ? getClinicDbNames(call.clinic).join(",") : undefined;
    return okList(createRecords(call), members_name ? { members_name } : {});
  });

export const catalogueEndpoints: Endpoint[] = [
  createListEndpoint("activities", "include_activity_web_titles include_waiting_times", (call) => {
    const titles = new Map(
      catalogue(call.clinic).typologies.map((typology) => [typology.typologyid, typology.typologyTitle]),
    );
    // Offers repeat a service for each doctor, location and insurance: two doctors at one location
    // with three accepted insurances give six offers but one record. `distinct` compares object
    // identity, which works as long as the offers share the catalogue's objects and do not hold
    // copies.
    const offeredActivities = distinct(findRequestedOffers(call).map((offer) => offer.activity));
    const services = offeredActivities.flatMap((activity) => {
      const title = titles.get(activity.typologyid) ?? "";
      const record = {
        ...createServiceListRecord(call.clinic, activity, title, call.data),
        isHiddenResourceByInsurance: toFlag(isDoctorHiddenByInsurance(call.clinic, call.data)),
      };
      // Waiting times are added only on request, because each service needs its own search for
      // free slots. This happens before the synonyms are added, so that the copies carry the same
      // waiting time.
      const serviceRecord = isFlagOn(call.data.include_waiting_times)
        ? { ...record, ...createWaitingTimeFields(call, activity) }
        : record;
      return isFlagOn(call.data.include_activity_web_titles) ? addSynonymRecords(serviceRecord) : [serviceRecord];
    });
    const isOffered = (id: string) => offeredActivities.some(({ activityid }) => activityid === id);
    // A bundle is listed only if the same criteria offer all of its services. Searching for the
    // bundle's id works, since `findOffers` expands it to the ids of the services; searching for
    // just one of two services drops the bundle.
    const bundles = isFlagOn(call.data.includeBundles)
      ? serviceBundles.filter((bundle) => bundle.activityids.every(isOffered))
      : [];
    return [
      ...services,
      ...bundles.map((bundle) =>
        createBundleRecord(call.clinic, bundle, titles.get(bundle.typologyid) ?? "", call.data),
      ),
    ];
  }),

  createListEndpoint("typologies", "", (call) => {
    // The offers only decide which categories appear. Filtering the catalogue, instead of mapping
    // the offers, keeps the catalogue's order.
    const offeredTypologyids = new Set(findRequestedOffers(call).map((offer) => offer.activity.typologyid));
    return catalogue(call.clinic)
      .typologies.filter((typology) => offeredTypologyids.has(typology.typologyid))
      .map((typology) => ({ ...typology, isHiddenResource: "0" }));
  }),

  createListEndpoint("insurances", "insurance_showResources card_auth_enabled", (call) =>
    distinct(findRequestedOffers(call).map((offer) => offer.insurance))
      .filter((insurance) => insurance.card || !isFlagOn(call.data.card_auth_enabled))
      // The app sends `insurance_showResources` if the patient wants to choose a doctor. The list then leaves out
      // insurances that do not show doctors.
      .filter((insurance) => !insurance.hidesDoctor || !isFlagOn(call.data.insurance_showResources))
      .map(createInsuranceRecord),
  ),

  createListEndpoint("resources", "include_schedules_info", (call) =>
    distinct(findRequestedOffers(call).map((offer) => offer.doctor))
      .filter((doctor) => !toText(call.data.resourceName) || doctor.resourceName === toText(call.data.resourceName))
      .map((doctor) => createDoctorRecord(doctor, catalogue(call.clinic).areas)),
  ),

  createListEndpoint("areas", "distance fromPage", (call) => {
    const position = getSearchCoordinates(call.data);
    const areaRecords = distinct(findRequestedOffers(call).map((offer) => offer.area)).map((area) =>
      createLocationRecord(area, call.lang),
    );
    // Without coordinates there is nothing to measure from: the records have no `distance`, keep
    // the order of the offers, and the `distance` criterion has no effect.
    if (!position) return areaRecords;
    // Text that is not a number gives NaN, and NaN and 0 both fall through to infinity, so they
    // set no limit. With "10", a location exactly 10 km away is still listed.
    const maxDistance = Number(toText(call.data.distance)) || Number.POSITIVE_INFINITY;
    return areaRecords
      .map((area) => ({ ...area, distance: getDistanceKm(area, position) }))
      .filter((area) => area.distance <= maxDistance)
      .sort((a, b) => a.distance - b.distance);
  }),

  createListEndpoint("provinces", "", (call) =>
    distinct(findRequestedOffers(call).map((offer) => offer.area.province)).map((province) => ({ province })),
  ),

  createListEndpoint("regions", "", (call) => (findRequestedOffers(call).length ? [{ region: "Veneto" }] : [])),
];
