import type { Activity } from "../demo/activities.ts";
import { type Area, catalogue, type Doctor, type Insurance } from "../demo/catalogue.ts";
import { clinicNames, isPortal } from "../demo/members.ts";
import { type ServiceSet, serviceSets } from "../demo/service-sets.ts";
import { scheduleInfo } from "../demo/settings.ts";
import { found } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Call, type Endpoint, rest } from "../kernel/endpoint.ts";
import { type Fields, flag, text } from "../kernel/fields.ts";
import { DAY, startOfDay } from "../kernel/time.ts";
import { criteriaFields, distinct, fittingOffers, isDoctorHidden, type Offer, worksAt } from "./criteria.ts";
import { kilometres, searchedPosition } from "./distance.ts";
import { listedPrice } from "./prices.ts";
import { requestForm, requestWay } from "./request-way.ts";
import { freeTimes } from "./schedule.ts";

const sign = (on: boolean) => (on ? "1" : "0");

const offers = ({ clinic, data, person }: Call): Offer[] =>
  fittingOffers(clinic, data, flag(person?.is_allowed_to_see_hidden_entities));

const activityRecord = (clinic: Clinic, activity: Activity, typologyTitle: string, criteria: Fields) => ({
  id: activity.activityid,
  activityid: activity.activityid,
  activityTitle: activity.activityTitle,
  typologyid: activity.typologyid,
  typologyTitle,
  isActivityWebTitle: 0,
  synonyms: activity.synonyms,
  description: activity.description,
  member_description: "",
  showDescription: sign(activity.description !== ""),
  kivNotice: activity.description,
  preparation: activity.preparation,
  // Hidden with a shown notice means: only on request.
  isHidden: sign(activity.hidden || activity.byRequest),
  isHiddenArea: String(activity.remote),
  isHiddenResource: sign(activity.typologyid === "80"),
  isHiddenResourceByActivity: sign(activity.typologyid === "80"),
  isHiddenResourceByInsurance: "0",
  ...listedPrice(clinic, activity, criteria),
  tags: "",
  ...requestWay(clinic, activity),
  app_request_enable: sign(activity.byRequest),
  app_request_url: activity.ownForm ? requestForm(clinic) : null,
  app_request_email: activity.byRequest && !activity.ownForm ? "requests@tretigli.example" : null,
  show_summary_page: activity.byRequest ? 1 : 0,
  res_custom_policy: activity.questions,
  operator_notices: activity.needsApproval ? [{ description: "Check the doctor's equipment before confirming." }] : [],
});

/** The entry itself and, when asked for, one for each other name that patients look for. */
const withOtherNames = (record: ReturnType<typeof activityRecord>) => [
  record,
  ...record.synonyms.map((activityTitle, position) => ({
    ...record,
    id: `${record.activityid}s${position + 1}`,
    activityTitle,
    isActivityWebTitle: 1,
  })),
];

/** A set of services stands among them, and looks like one. */
const setEntry = (clinic: Clinic, set: ServiceSet, typologyTitle: string, criteria: Fields) => {
  const [first] = catalogue(clinic).activities.filter(({ activityid }) => activityid === set.activityids[0]);
  return {
    ...(first && activityRecord(clinic, first, typologyTitle, criteria)),
    id: set.activityid,
    activityid: set.activityid,
    activityTitle: set.activityTitle,
    typologyid: set.typologyid,
    synonyms: [],
    kivNotice: set.notice,
    setid: `S${set.activityid}`,
  };
};

const waitingTime = ({ clinic }: Call, activity: Activity) => {
  const [first] = activity.byRequest ? [] : freeTimes(clinic, { activity, from: clinic.wall(), days: 28 });
  const place = catalogue(clinic).areas.find((one) => one.areaid === first?.areaid);
  return {
    waiting_time_in_days: first ? (startOfDay(first.start) - startOfDay(clinic.wall())) / DAY : null,
    first_availability_areaTitle: place?.areaTitle ?? "",
  };
};

const insuranceRecord = ({ insuranceid, insurance_title, tags, notice, byRequest, ...more }: Insurance) => ({
  insuranceid,
  insurance_title,
  insurance_legacyid: "",
  tags,
  insurance_tags: tags,
  isHiddenResource: sign(more.hidesDoctor),
  IsHidden: "0",
  showNotices: notice ? 1 : 0,
  notices: { insurance: notice ? [{ description: notice }] : [] },
  kivNotice: notice,
  kivBookability: byRequest ? 2 : 1,
  kivBookabilityOptions: {},
  show_summary_page: byRequest && more.hasSummary ? 1 : 0,
  res_custom_policy: [],
  prescription_code_enabled: more.prescription ? 1 : 0,
  app_request_enable: sign(byRequest),
  app_request_url: null,
  app_request_email: byRequest ? "requests@tretigli.example" : null,
  card_auth_enabled: more.card ? 1 : 0,
  card_auth_digit_number: more.card?.digits ?? 0,
  card_auth_image_upload: more.card?.photos ?? 0,
});

const doctorRecord = (doctor: Doctor, areas: Area[]) => ({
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

const areaRecord = (area: Area, lang: string) => ({
  ...area,
  webTitle: "",
  areaAddress: area.address,
  region: "Veneto",
  country: "IT",
  adminEmail: "welcome@tretigli.example",
  face_img_link: "",
  opening_hrs: scheduleInfo(lang),
  webDescription: "",
  tags: "",
});

const list = (path: string, more: string, records: (call: Call) => unknown[]): Endpoint =>
  rest("GET", path, "anyone", { accepts: `${criteriaFields} ${more}` }, (call) => {
    const members_name = isPortal(call.clinic) ? clinicNames(call.clinic).join(",") : undefined;
    return found(records(call), members_name ? { members_name } : {});
  });

export const catalogueLists: Endpoint[] = [
  list("activities", "include_activity_web_titles include_waiting_times", (call) => {
    const titles = new Map(catalogue(call.clinic).typologies.map((one) => [one.typologyid, one.typologyTitle]));
    const offered = distinct(offers(call).map((offer) => offer.activity));
    const services = offered.flatMap((activity) => {
      const title = titles.get(activity.typologyid) ?? "";
      const record = {
        ...activityRecord(call.clinic, activity, title, call.data),
        isHiddenResourceByInsurance: sign(isDoctorHidden(call.clinic, call.data)),
      };
      const own = flag(call.data.include_waiting_times) ? { ...record, ...waitingTime(call, activity) } : record;
      return flag(call.data.include_activity_web_titles) ? withOtherNames(own) : [own];
    });
    const isOffered = (id: string) => offered.some(({ activityid }) => activityid === id);
    const sets = flag(call.data.includeBundles) ? serviceSets.filter((set) => set.activityids.every(isOffered)) : [];
    return [...services, ...sets.map((set) => setEntry(call.clinic, set, titles.get(set.typologyid) ?? "", call.data))];
  }),

  list("typologies", "", (call) => {
    const offered = new Set(offers(call).map((offer) => offer.activity.typologyid));
    return catalogue(call.clinic)
      .typologies.filter((one) => offered.has(one.typologyid))
      .map((one) => ({ ...one, isHiddenResource: "0" }));
  }),

  list("insurances", "insurance_showResources card_auth_enabled", (call) =>
    distinct(offers(call).map((offer) => offer.insurance))
      .filter((insurance) => insurance.card || !flag(call.data.card_auth_enabled))
      // Whoever looks for a doctor wants to see that one.
      .filter((insurance) => !insurance.hidesDoctor || !flag(call.data.insurance_showResources))
      .map(insuranceRecord),
  ),

  list("resources", "include_schedules_info", (call) =>
    distinct(offers(call).map((offer) => offer.doctor))
      .filter((doctor) => !text(call.data.resourceName) || doctor.resourceName === text(call.data.resourceName))
      .map((doctor) => doctorRecord(doctor, catalogue(call.clinic).areas)),
  ),

  list("areas", "distance fromPage", (call) => {
    const position = searchedPosition(call.data);
    const places = distinct(offers(call).map((offer) => offer.area)).map((area) => areaRecord(area, call.lang));
    if (!position) return places;
    const reach = Number(text(call.data.distance)) || Number.POSITIVE_INFINITY;
    return places
      .map((area) => ({ ...area, distance: kilometres(area, position) }))
      .filter((area) => area.distance <= reach)
      .sort((a, b) => a.distance - b.distance);
  }),

  list("provinces", "", (call) =>
    distinct(offers(call).map((offer) => offer.area.province)).map((province) => ({ province })),
  ),

  list("regions", "", (call) => (offers(call).length ? [{ region: "Veneto" }] : [])),
];
