/*
 * Turns a bookable slot into the flat record that the app reads. A factory is created for one
 * clinic, language and kind of reader, and the function it returns is called for each slot. Small
 * helpers build the fields of an offer, which are cached per offer; date fields are cached per
 * day, and only the id, times and reserved mark are worked out for every slot. The caches are
 * never emptied, so an existing factory does not notice later changes to an offer it has already
 * seen.
 */
import { catalogue } from "../demo/catalogue.ts";
import { questionnaireNames } from "../demo/custom-fields.ts";
import {
  getClinicCatalogueEntry,
  getDbNameOfLocation,
  getPrivacyPolicyFields,
  isPortal,
  isUnknownToPortal,
} from "../demo/portal-clinics.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, toInteger } from "../kernel/fields.ts";
import { formatTime, getDateNameFields, getStartOfDay, type WallSeconds } from "../kernel/time.ts";
import { getActivityPaymentMethod } from "./appointment-record.ts";
import { createDiscountFields, formatPriceField, priceOf } from "./prices.ts";
import { isReservedForFrontDesk } from "./schedule.ts";
import type { BookableSlot } from "./slot-search.ts";

/** Creates the slot's id. It must be the same in every response, because the app uses it in URLs. */
export const createSlotId = ({ activity, insurance, resourceid, areaid, start }: BookableSlot): string =>
  [activity.activityid, insurance.insuranceid, resourceid, areaid, start].join("-");

const createPriceFields = ({ activity, insurance }: BookableSlot) => {
  // The online price is divided by 100 for the app: 8050 becomes 80.5.
  const price = priceOf(activity, insurance);
  // A free service or a hidden price turns off payment, coupon and message together. Otherwise any
  // non-zero `payment` allows a coupon, but only the value 1 adds the message.
  const canPayOnline = price.list > 0 && !insurance.hidesPrice;
  return {
    activityPrice: formatPriceField(price.list),
    online_activityPrice: price.online / 100,
    payment_required: canPayOnline ? activity.payment : 0,
    payment_method_required: activity.requiresStoredCard ? 1 : 0,
    payment_method: getActivityPaymentMethod(activity),
    coupon: canPayOnline && activity.payment ? 1 : 0,
    ...(canPayOnline && activity.payment === 1
      ? { payment_message: "Pay now and go straight to the waiting room." }
      : {}),
    ...(price.surcharges.length ? { surcharges: price.surcharges } : {}),
    ...createDiscountFields(price),
  };
};

/**
 * Optional fields are left out entirely when they have no value. One question with a key in
 * `questionnaireNames` is enough to send the whole table of names. The notice about approval is
 * added only for staff.
 */
const createServiceFields = ({ activity }: BookableSlot, typologyTitle: string, isForStaff: boolean) => ({
  activityid: activity.activityid,
  activityTitle: activity.activityTitle,
  typologyid: activity.typologyid,
  typologyTitle,
  typologies_isHiddenResource: activity.typologyid === "80" ? 1 : 0,
  res_custom_policy: activity.questions,
  ...(activity.questions.some((key) => key in questionnaireNames)
    ? { res_custom_survey_field: questionnaireNames }
    : {}),
  ...(activity.description ? { description: activity.description } : {}),
  ...(activity.preparation ? { preparation: activity.preparation } : {}),
  ...(isForStaff && activity.needsApproval
    ? { operator_notices: { activity: [{ description: "Check the doctor's equipment before confirming." }] } }
    : {}),
});

/**
 * The waiting list has two flags: "ticked" sets both to 1, any other non-empty value sets only the
 * first. `distance` is compared with undefined, so that a distance of 0 is still sent, while a
 * score of 0 is left out.
 */
const createDoctorAndLocationFields = ({ doctor, area, distance }: BookableSlot) => ({
  resourceid: doctor.resourceid,
  resourceName: doctor.resourceName,
  machid: doctor.resourceid,
  resource_is_machine: doctor.is_machine,
  resources_langs: doctor.langs,
  resources_avg_review: doctor.avg_review,
  resources_privacy_review: 1,
  ...(doctor.score ? { resource_score: doctor.score } : {}),
  ...(doctor.notice ? { notice: doctor.notice } : {}),
  kivClientsWaitingList: doctor.waitingList ? 1 : 0,
  kivClientsWaitingListDefaultValue: doctor.waitingList === "ticked" ? 1 : 0,
  areaid: area.areaid,
  areaTitle: area.areaTitle,
  webTitle: "",
  resourceid_areaid: `${doctor.resourceid}_${area.areaid}`,
  address: area.address,
  city: area.city,
  cp: area.cp,
  province: area.province,
  region: "Veneto",
  country: "IT",
  ...(distance === undefined ? {} : { distance }),
});

/**
 * An insurance without a card gets 0 for the flag, the number of digits and the number of photos,
 * so these fields are present in every record.
 */
const createInsuranceFields = ({ insurance }: BookableSlot) => ({
  insuranceid: insurance.insuranceid,
  insurance_title: insurance.insurance_title,
  insuranceTitle: insurance.insurance_title,
  insurance_isHiddenResource: insurance.hidesDoctor ? 1 : 0,
  insurance_isHiddenPrice: insurance.hidesPrice ? 1 : 0,
  insurance_card_auth_enabled: insurance.card ? 1 : 0,
  insurance_card_auth_digit_number: insurance.card?.digits ?? 0,
  insurance_card_auth_image_upload: insurance.card?.photos ?? 0,
  insurance_prescription_code_enabled: insurance.prescription ? 1 : 0,
});

/**
 * Returns the fields that are different in a portal, or no fields for a single clinic. In a portal, fields such as
 * `activityid` contain the clinic's own ids and titles, and fields such as `portal_activityid` those of the portal.
 */
const createPortalFields = (
  clinic: Clinic,
  { activity, insurance, areaid }: BookableSlot,
  typologyTitle: string,
): Fields => {
  if (!isPortal(clinic)) return {};
  // The slot carries the portal's ids. The location decides which clinic's own entries they are
  // translated to.
  const [clinicActivity, clinicTypology, clinicInsurance] = [
    getClinicCatalogueEntry(clinic, areaid, "activities", activity.activityid),
    getClinicCatalogueEntry(clinic, areaid, "typologies", activity.typologyid),
    getClinicCatalogueEntry(clinic, areaid, "insurances", insurance.insuranceid),
  ];
  // If the portal doesn't know the activity, its portal ids and titles for activity and typology
  // are empty. Those of the insurance are still sent.
  const isKnownToPortal = !isUnknownToPortal(clinic, areaid, "activities", activity.activityid);
  return {
    activityid: clinicActivity.id,
    activityTitle: clinicActivity.title,
    typologyid: clinicTypology.id,
    typologyTitle: clinicTypology.title,
    insuranceid: clinicInsurance.id,
    insurance_title: clinicInsurance.title,
    insuranceTitle: clinicInsurance.title,
    portal_activityid: isKnownToPortal ? activity.activityid : "",
    portal_activityTitle: isKnownToPortal ? activity.activityTitle : "",
    portal_typologyid: isKnownToPortal ? activity.typologyid : "",
    portal_typologyTitle: isKnownToPortal ? typologyTitle : "",
    portal_insuranceid: insurance.insuranceid,
    portal_insurance_title: insurance.insurance_title,
    member_name: getDbNameOfLocation(clinic, areaid),
    memberid: `M${areaid}`,
    ...getPrivacyPolicyFields(clinic, areaid),
  };
};

/**
 * Returns a function that creates slot records. It caches the fields that many slots share, because a week can have
 * thousands of slots.
 */
export const createSlotRecordFactory = (
  clinic: Clinic,
  lang: string,
  isForStaff: boolean,
): ((slot: BookableSlot) => Fields) => {
  // An activity holds only the id of its typology, so the titles are indexed once here. An id
  // without an entry gets an empty title.
  const titles = new Map(catalogue(clinic).typologies.map((typology) => [typology.typologyid, typology.typologyTitle]));
  const offerFieldsByKey = new Map<string, Fields>();
  const dateFieldsByDay = new Map<WallSeconds, Fields>();
  const is24Hour = toInteger(clinic.settings.timeFormat) === 24;
  const getCachedFields = <Key>(cache: Map<Key, Fields>, key: Key, createFields: () => Fields): Fields => {
    // On a hit the same object is returned and stored again. Records copy its fields by spreading,
    // but nested values such as `res_custom_policy` are shared between records and must not be
    // changed in one of them.
    const fields = cache.get(key) ?? createFields();
    cache.set(key, fields);
    return fields;
  };
  return (slot) => {
    const { start, end, activity, insurance, resourceid, areaid } = slot;
    const day = getStartOfDay(start);
    // The key must name everything that changes these fields: 200 slots of one offer build them
    // once. `distance` is not part of the key, so searches from different positions need separate
    // factories. The portal fields come last because they replace `activityid` and other fields
    // set by the helpers before them.
    const offerFields = getCachedFields(
      offerFieldsByKey,
      [activity.activityid, insurance.insuranceid, resourceid, areaid].join(),
      () => ({
        ...createServiceFields(slot, titles.get(activity.typologyid) ?? "", isForStaff),
        ...createDoctorAndLocationFields(slot),
        ...createInsuranceFields(slot),
        ...createPriceFields(slot),
        ...createPortalFields(clinic, slot, titles.get(activity.typologyid) ?? ""),
      }),
    );
    // Both dates are the day on which the slot starts. Slots at 9:00 and 16:30 on one day share
    // this entry.
    const date = getCachedFields(dateFieldsByDay, day, () => ({
      start_date: clinic.date(day),
      end_date: clinic.date(day),
      start_date_timestamp: day,
      ...getDateNameFields(day, lang),
    }));
    // The id is made from the slot's own ids, not from the clinic's ids that a portal record shows
    // in `activityid` and `insuranceid`. The reserved mark is worked out per slot, because it is
    // decided from the slot as well as the doctor.
    return {
      id: createSlotId(slot),
      ...date,
      startTime: formatTime(start, is24Hour),
      endTime: formatTime(end, is24Hour),
      start_datetime_timestamp: start,
      end_datetime_timestamp: end,
      reserved: isReservedForFrontDesk(slot.doctor, slot) ? 1 : 0,
      ...offerFields,
    };
  };
};
