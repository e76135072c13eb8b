import type { Activity } from "../demo/activities.ts";
import { catalogue } from "../demo/catalogue.ts";
import { clinicNames, isPortal, isUnnamed, ownCheckIn, ownName } from "../demo/members.ts";
import { birthdayText, people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, flag, text } from "../kernel/fields.ts";
import { inItsManner } from "../kernel/manner.ts";
import { dateNames, HOUR, MINUTE, startOfDay, timeText } from "../kernel/time.ts";
import { wireMethod } from "../providers/methods.ts";
import { type Appointment, localId, payment, pending } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";
import { couponOf } from "./coupons-store.ts";
import { priceOf, priceText, reductionFields } from "./prices.ts";
import { requestForm } from "./request-way.ts";

/** The patient may confirm in the last days before the appointment. */
const confirmableHours = 72;

const checkIn = { checkinMaxMinutesBeforeAppointment: 90, checkinMaxAdvanceTime: 15 };

/** Settings that lists and booking answers carry, by the instance that the appointments belong to. */
export const appointmentSettings = (clinic: Clinic) => {
  const { settings } = clinic;
  const ofEach = (make: (name: string) => Fields) =>
    Object.fromEntries(clinicNames(clinic).map((name) => [name, make(name)]));
  return {
    checkin: ofEach((name) => ({
      showCheckinCode: settings.showCheckinCode,
      checkinCodeType: settings.checkinCodeType,
      checkinMsgDesktop: settings.checkinMsgDesktop,
      checkinMsgMobile: settings.checkinMsgMobile,
      showCheckinCodeInAppointmentDetailPage: 1,
      showCheckinButtonInApp: 1,
      minDistanceToSelfCheckin: 300,
      ...checkIn,
      ...ownCheckIn(name),
    })),
    kiv_configurations: ofEach(() => ({ confirmable_time_frame: confirmableHours })),
  };
};

const active: number[] = [pending.approved, pending.toApprove, pending.confirmed];

export const isActive = ({ is_pending }: Appointment): boolean => active.includes(is_pending);

export const canCheckIn = (clinic: Clinic, one: Appointment): boolean => {
  const early = one.start - clinic.wall();
  const { checkinMaxMinutesBeforeAppointment, checkinMaxAdvanceTime } = checkIn;
  const onSite = catalogue(clinic).activities.some((each) => each.activityid === one.activityid && !each.remote);
  return (
    onSite &&
    !one.checked_in &&
    isActive(one) &&
    early <= checkinMaxMinutesBeforeAppointment * MINUTE &&
    early >= -checkinMaxAdvanceTime * MINUTE
  );
};

/** 2 can be confirmed, 1 not yet, 0 no longer. */
export const confirmability = (clinic: Clinic, one: Appointment): 0 | 1 | 2 => {
  const ahead = one.start - clinic.wall();
  if (one.is_pending !== pending.approved || ahead < 0) return 0;
  return ahead <= confirmableHours * HOUR ? 2 : 1;
};

/** Seconds that the clinic's own system takes to know a new appointment. */
const clinicSystemDelay = 10;

const legacyId = (clinic: Clinic, one: Appointment): string =>
  one.legacyid ||
  (clinic.unix() - one.created >= clinicSystemDelay && one.is_pending === pending.approved
    ? `L${localId(one.resid)}`
    : "");

export const paymentMethod = ({ payment: policy, method }: Pick<Activity, "payment" | "method">): string =>
  policy ? wireMethod(method) : "";

/** What a receipt says about the payment, once there has been one. */
const receipt = (clinic: Clinic, one: Appointment) => {
  if (!one.payment_status) return {};
  const paymentid = `PAY-${one.resid}`;
  return {
    paymentid,
    payment_info: JSON.stringify({ [paymentid]: { info: { invoiceid: `2-${one.resid}` } } }),
    payment_info_date: clinic.date(one.paid ?? one.created),
  };
};

/** The question whether this earlier time shall take the place of the later one. */
const replacement = (clinic: Clinic, one: Appointment) => {
  const later = appointments(clinic).get(one.replaceable_resid);
  return later && isActive(later) && isActive(one)
    ? {
        replaceable_resid: later.resid,
        replace_reservation_text: `<p>This earlier time has become free. Would you like it instead of your appointment on ${clinic.date(later.start)} at ${timeText(later.start)}?</p>`,
      }
    : { replaceable_resid: "", replace_reservation_text: "" };
};

export const checkInCode = ({ resid }: Appointment): string => `${localId(resid)}${(Number(localId(resid)) * 7) % 10}`;

const inAppointmentsManner = inItsManner({
  flags:
    "reserved payment_with_sincro insurance_isHiddenPrice insurance_isHiddenResource insurance_payment_disabled insurance_checkin_disabled insurance_cancellation_disabled is_cancellable is_reschedulable is_confirmable deferred_cancel_enabled app_request_enable isHiddenResource is_machine checkin_disabled is_partially_refundable onlineReservationPaymentRefund talk_to_doctor_enabled sincro_on payment_required payment_mode checked_in checked_out",
  optional:
    "legacyid reservation_legacyid l_legacyid reserved_legacyid bundle_setid bundle_set_info start_date_day_abbr_week checkin_code deferred_cancel_url replaceable_resid replace_reservation_text meeting_join_url payment_method activity_web_title webTitle area_face_img_link face_img_link resource_face_img_link social_name waiting_list warnings ticket tags notice description preparation",
});

const refundPolicy = [
  { cancellation_advance: 72, refund_percent: 100 },
  { cancellation_advance: 24, refund_percent: 50 },
  { cancellation_advance: 0, refund_percent: 0 },
];

/** Whoever cancels so late leaves the whole price with the clinic. */
export const isPastRefund = (clinic: Clinic, { start }: Appointment): boolean =>
  flag(clinic.settings.onlineReservationPaymentRefund) &&
  !refundPolicy.find(({ cancellation_advance }) => start - clinic.wall() >= cancellation_advance * HOUR)
    ?.refund_percent;

/** An appointment as the platform sends it. */
export const appointmentRecord = (clinic: Clinic, one: Appointment, lang: string): Fields =>
  inAppointmentsManner(one.resid, plainRecord(clinic, one, lang));

const plainRecord = (clinic: Clinic, one: Appointment, lang: string): Fields => {
  const { activities, typologies, areas, doctors, insurances } = catalogue(clinic);
  const activity = activities.find((each) => each.activityid === one.activityid);
  const typology = typologies.find((each) => each.typologyid === activity?.typologyid);
  const area = areas.find((each) => each.areaid === one.areaid);
  const doctor = doctors.find((each) => each.resourceid === one.resourceid);
  const insurance = insurances.find((each) => each.insuranceid === one.insuranceid);
  const patient = people(clinic).get(one.userid);
  const price = activity && priceOf(activity, insurance ?? { share: 1 }, couponOf(one.couponid));
  const listPrice = priceText(price?.list ?? 0);
  // A coupon may leave nothing to pay, which is a price too.
  const online = price?.list ? (price.online / 100).toFixed(2) : "";
  const bundle = one.bundle_setid
    ? [...appointments(clinic).values()].filter((each) => each.bundle_setid === one.bundle_setid)
    : [];
  const onSite = !activity?.remote;
  const code = onSite ? checkInCode(one) : "";
  const isPaid = one.payment_status === payment.verified || one.payment_status === payment.authorised;

  return {
    resid: one.resid,
    id: one.resid,
    legacyid: legacyId(clinic, one),
    reservation_legacyid: legacyId(clinic, one),
    reserved: one.reserved_legacyid ? 1 : 0,
    reserved_legacyid: one.reserved_legacyid,
    bundle_setid: one.bundle_setid,
    bundle_set_info: bundle.length ? bundle.map(({ resid }) => ({ resid })) : null,

    userid: one.userid,
    // A portal's clinic knows its patients by its own numbers.
    memberid: isPortal(clinic) ? text(patient?.legacyid) : one.userid,
    ...(isPortal(clinic) ? { portal_memberid: one.userid } : {}),
    l_legacyid: text(patient?.legacyid),
    fname: patient?.fname ?? "",
    lname: patient?.lname ?? "",
    lname_2: text(patient?.lname_2),
    lname2: text(patient?.lname_2),
    social_name: text(patient?.social_name),
    phone: patient?.phone ?? "",
    email: patient?.email ?? "",
    idnumber: patient?.idnumber ?? "",
    gender: text(patient?.gender),
    birthday: patient ? birthdayText(clinic, patient) : "",

    start_date: clinic.date(one.start),
    startTime: timeText(one.start),
    end_date: clinic.date(one.end),
    endTime: timeText(one.end),
    start_date_timestamp: startOfDay(one.start),
    start_datetime_timestamp: one.start,
    ...dateNames(one.start, lang),
    created: one.created,
    modified: new Date(one.created * 1000).toISOString(),
    creator_profile: people(clinic).get(one.creatorid)?.is_admin ?? 0,

    // What the portal has no name for, it cannot look for either.
    activityid: isUnnamed(clinic, one.areaid, "activities", one.activityid) ? "" : one.activityid,
    activityTitle: activity?.activityTitle ?? "",
    activity_web_title: "",
    typologyid: activity?.typologyid ?? "",
    typologyTitle: typology?.typologyTitle ?? "",
    description: activity?.description ?? "",
    preparation: activity?.preparation ?? "",
    ...(isPortal(clinic)
      ? { member_description: activity?.description ?? "", member_preparation: activity?.preparation ?? "" }
      : {}),
    insurance_instructions_for_appointment: insurance?.card ? "<p>Please bring your insurance card.</p>" : "",
    notice: doctor?.notice ?? "",
    res_custom_policy: (activity?.questions ?? []).join(","),

    areaid: one.areaid,
    areaTitle: area?.areaTitle ?? "",
    webTitle: "",
    address: area?.address ?? "",
    city: area?.city ?? "",
    province: area?.province ?? "",
    region: "Veneto",
    country: "IT",
    area_phone: area?.landline ?? "",
    latitude: area?.latitude ?? "",
    longitude: area?.longitude ?? "",
    area_face_img_link: "",
    face_img_link: "",

    resourceid: one.resourceid,
    machid: one.resourceid,
    resource_legacyid: `D${one.resourceid}`,
    resourceName: doctor?.resourceName ?? "",
    name: doctor?.resourceName ?? "",
    resource_face_img_link: "",
    talk_to_doctor_enabled: doctor?.is_machine ? 0 : 1,
    resources_adminEmail: clinic.settings.adminEmail,
    isHiddenResource: doctor?.is_machine || insurance?.hidesDoctor ? 1 : 0,
    is_machine: doctor?.is_machine ?? 0,

    // Services have the portal's numbers, insurances the clinic's own as well.
    insuranceid: ownName(clinic, one.areaid, "insurances", one.insuranceid).id,
    ...(isPortal(clinic) ? { portal_insuranceid: one.insuranceid } : {}),
    insurance_title: insurance?.insurance_title ?? "",
    insuranceTitle: insurance?.insurance_title ?? "",
    insurance_isHiddenPrice: insurance?.hidesPrice ? 1 : 0,
    insurance_isHiddenResource: insurance?.hidesDoctor ? 1 : 0,
    insurance_payment_disabled: 0,
    insurance_checkin_disabled: 0,
    insurance_cancellation_disabled: 0,

    is_pending: one.is_pending,
    is_cancellable: isActive(one) && one.start > clinic.wall() ? 1 : 0,
    is_reschedulable:
      isActive(one) && one.start > clinic.wall() && flag(clinic.settings.allowRescheduling) && !one.bundle_setid
        ? 1
        : 0,
    is_confirmable: confirmability(clinic, one),
    deferred_cancel_enabled: one.deferred_cancel_enabled,
    // Physiotherapists take cancellations on a form of their own.
    deferred_cancel_url: one.deferred_cancel_enabled === 2 && activity?.typologyid === "70" ? requestForm(clinic) : "",
    app_request_enable: 0,
    isHiddenArea: activity?.remote ?? 0,
    meeting_join_url: activity?.remote === 2 ? `http://${clinic.host}/demo/meeting/${one.resid}/join` : "",
    ...(activity?.remote === 2
      ? { meeting_start_url: `http://${clinic.host}/demo/meeting/${one.resid}`, meeting_status: one.meeting_status }
      : {}),

    activityPrice: listPrice,
    online_activityPrice: online,
    price_end: online,
    ...(price ? { ...reductionFields(price), surcharges: price.surcharges } : {}),
    payment_required: listPrice && activity && !insurance?.hidesPrice ? activity.payment : 0,
    payment_status: one.payment_status,
    payment_method: one.payment_method || (activity ? paymentMethod(activity) : ""),
    payment_mode: one.payment_mode,
    ...receipt(clinic, one),
    payment_with_sincro: activity?.viaClinicSystem ? 1 : 0,
    is_refundable: isPaid,
    onlineReservationPaymentRefund: clinic.settings.onlineReservationPaymentRefund,
    is_partially_refundable: isPaid ? 1 : 0,
    refund_cancel_policy: refundPolicy,
    refund_cancel_policy_fromConfig: refundPolicy,

    checked_in: one.checked_in || 0,
    checked_out: one.checked_out || 0,
    checkin_code: code,
    checkin_disabled: 0,
    ...(one.checked_in ? { checkin_info: checkInInfo(one) } : {}),

    ...replacement(clinic, one),
    waiting_list: one.waiting_list,

    summary: one.summary,
    warnings: "",
    ticket: "",
    sincro_on: 0,
    tags: "",
    documents_number: one.documents.length,
    ...one.answers,
  };
};

export const checkInInfo = (one: Appointment) => ({
  code: `A${Number(localId(one.resid)) % 100}`,
  description: "Please take a seat. We call this number when the doctor is ready.",
});
