import { catalogue } from "../demo/catalogue.ts";
import { questionnaires } from "../demo/custom-fields.ts";
import { clinicAt, isPortal, isUnnamed, ownName, privacyOf } from "../demo/members.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, whole } from "../kernel/fields.ts";
import { dateNames, startOfDay, timeText, type WallSeconds } from "../kernel/time.ts";
import { paymentMethod } from "./appointment-record.ts";
import { priceOf, priceText, reductionFields } from "./prices.ts";
import { isReserved } from "./schedule.ts";
import type { FoundSlot } from "./slot-search.ts";

/** The same for the same time in every answer; it becomes a part of the page's address. */
export const slotId = ({ activity, insurance, resourceid, areaid, start }: FoundSlot): string =>
  [activity.activityid, insurance.insuranceid, resourceid, areaid, start].join("-");

const prices = ({ activity, insurance }: FoundSlot) => {
  const price = priceOf(activity, insurance);
  const payable = price.list > 0 && !insurance.hidesPrice;
  return {
    activityPrice: priceText(price.list),
    online_activityPrice: price.online / 100,
    payment_required: payable ? activity.payment : 0,
    payment_method_required: activity.needsCard ? 1 : 0,
    payment_method: paymentMethod(activity),
    coupon: payable && activity.payment ? 1 : 0,
    ...(payable && activity.payment === 1 ? { payment_message: "Pay now and go straight to the waiting room." } : {}),
    ...(price.surcharges.length ? { surcharges: price.surcharges } : {}),
    ...reductionFields(price),
  };
};

const service = ({ activity }: FoundSlot, typologyTitle: string, forStaff: boolean) => ({
  activityid: activity.activityid,
  activityTitle: activity.activityTitle,
  typologyid: activity.typologyid,
  typologyTitle,
  typologies_isHiddenResource: activity.typologyid === "80" ? 1 : 0,
  isHiddenArea: activity.remote,
  res_custom_policy: activity.questions,
  ...(activity.questions.some((key) => key in questionnaires) ? { res_custom_survey_field: questionnaires } : {}),
  ...(activity.description ? { description: activity.description } : {}),
  ...(activity.preparation ? { preparation: activity.preparation } : {}),
  ...(forStaff && activity.needsApproval
    ? { operator_notices: { activity: [{ description: "Check the doctor's equipment before confirming." }] } }
    : {}),
});

const doctorAndPlace = ({ doctor, area, distance }: FoundSlot) => ({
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

const payer = ({ insurance }: FoundSlot) => ({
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

/** A portal's clinics answer with their own numbers and titles, beside which it writes those that it is searched by. */
const portalFields = (clinic: Clinic, { activity, insurance, areaid }: FoundSlot, typologyTitle: string): Fields => {
  if (!isPortal(clinic)) return {};
  const [service, kind, payer] = [
    ownName(clinic, areaid, "activities", activity.activityid),
    ownName(clinic, areaid, "typologies", activity.typologyid),
    ownName(clinic, areaid, "insurances", insurance.insuranceid),
  ];
  const isNamed = !isUnnamed(clinic, areaid, "activities", activity.activityid);
  return {
    activityid: service.id,
    activityTitle: service.title,
    typologyid: kind.id,
    typologyTitle: kind.title,
    insuranceid: payer.id,
    insurance_title: payer.title,
    insuranceTitle: payer.title,
    portal_activityid: isNamed ? activity.activityid : "",
    portal_activityTitle: isNamed ? activity.activityTitle : "",
    portal_typologyid: isNamed ? activity.typologyid : "",
    portal_typologyTitle: isNamed ? typologyTitle : "",
    portal_insuranceid: insurance.insuranceid,
    portal_insurance_title: insurance.insurance_title,
    member_name: clinicAt(clinic, areaid),
    memberid: `M${areaid}`,
    ...privacyOf(clinic, areaid),
  };
};

/** Writes slots for one answer. A week can hold thousands, so what several share is made once. */
export const slotWriter = (clinic: Clinic, lang: string, forStaff: boolean): ((slot: FoundSlot) => Fields) => {
  const titles = new Map(catalogue(clinic).typologies.map((one) => [one.typologyid, one.typologyTitle]));
  const offers = new Map<string, Fields>();
  const days = new Map<WallSeconds, Fields>();
  const hours24 = whole(clinic.settings.timeFormat) === 24;
  const remembered = <Key>(known: Map<Key, Fields>, key: Key, make: () => Fields): Fields => {
    const fields = known.get(key) ?? make();
    known.set(key, fields);
    return fields;
  };
  return (slot) => {
    const { start, end, activity, insurance, resourceid, areaid } = slot;
    const day = startOfDay(start);
    const offer = remembered(offers, [activity.activityid, insurance.insuranceid, resourceid, areaid].join(), () => ({
      ...service(slot, titles.get(activity.typologyid) ?? "", forStaff),
      ...doctorAndPlace(slot),
      ...payer(slot),
      ...prices(slot),
      ...portalFields(clinic, slot, titles.get(activity.typologyid) ?? ""),
    }));
    const date = remembered(days, day, () => ({
      start_date: clinic.date(day),
      end_date: clinic.date(day),
      start_date_timestamp: day,
      ...dateNames(day, lang),
    }));
    return {
      id: slotId(slot),
      ...date,
      startTime: timeText(start, hours24),
      endTime: timeText(end, hours24),
      start_datetime_timestamp: start,
      end_datetime_timestamp: end,
      reserved: isReserved(slot.doctor, slot) ? 1 : 0,
      ...offer,
    };
  };
};
