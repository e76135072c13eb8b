/*
 * Turns a stored appointment into the flat record that the app receives, and holds the rules for
 * check-in, confirmation and refunds. The record is built in two steps: the appointment is first
 * joined with its catalogue entries, patient, price and bundle, and then the form of its flags and
 * empty fields is varied. Rules about the start compare it with the clinic's wall-clock seconds,
 * whereas booking and payment times are Unix seconds, so the two must not be mixed. Everything is
 * computed anew at each call and nothing is stored.
 */
import type { Activity } from "../demo/activities.ts";
import { catalogue } from "../demo/catalogue.ts";
import { formatBirthday, people } from "../demo/people.ts";
import {
  getCheckInOverrides,
  getClinicCatalogueEntry,
  getClinicDbNames,
  isPortal,
  isUnknownToPortal,
} from "../demo/portal-clinics.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, isFlagOn, toText } from "../kernel/fields.ts";
import { defineRecordVariation } from "../kernel/response-variants.ts";
import { formatTime, getDateNameFields, getStartOfDay, HOUR_SECONDS, MINUTE_SECONDS } from "../kernel/time.ts";
import { getPaymentMethodApiName } from "../providers/payment-methods.ts";
import { type Appointment, appointmentStatus, getLocalId, paymentStatus } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";
import { getRequestFormUrl } from "./bookability.ts";
import { findCouponById } from "./coupons-store.ts";
import { createDiscountFields, formatPriceField, priceOf } from "./prices.ts";

/** Patients can confirm an appointment in the last 72 hours before it. */
const CONFIRMABLE_HOURS = 72;

/**
 * Both limits are in minutes: the first counts back from the start of the appointment, the second
 * forward from it. The app receives them in its settings, and `canCheckIn` applies them, so a
 * change here affects both.
 */
const checkInLimits = { checkinMaxMinutesBeforeAppointment: 90, checkinMaxAdvanceTime: 15 };

/** Groups the settings by the clinic's database name, because a portal has several clinics. */
export const getCheckInAndConfirmationSettings = (clinic: Clinic) => {
  const { settings } = clinic;
  // Calls the function once for each database name and uses the name as the key, so two clinics in
  // a portal give an object with two entries.
  const createForEachClinic = (createFields: (name: string) => Fields) =>
    Object.fromEntries(getClinicDbNames(clinic).map((name) => [name, createFields(name)]));
  // The order of the spreads matters for check-in: a clinic's overrides come last and so replace
  // the shared values before them. The confirmation period is the same for all clinics.
  return {
    checkin: createForEachClinic((name) => ({
      showCheckinCode: settings.showCheckinCode,
      checkinCodeType: settings.checkinCodeType,
      checkinMsgDesktop: settings.checkinMsgDesktop,
      checkinMsgMobile: settings.checkinMsgMobile,
      showCheckinCodeInAppointmentDetailPage: 1,
      showCheckinButtonInApp: 1,
      minDistanceToSelfCheckin: 300,
      ...checkInLimits,
      ...getCheckInOverrides(name),
    })),
    kiv_configurations: createForEachClinic(() => ({ confirmable_time_frame: CONFIRMABLE_HOURS })),
  };
};

/**
 * Completed, missed and cancelled appointments are not active. The type is `number[]` because
 * `includes` would otherwise not accept the plain number in `is_pending`.
 */
const active: number[] = [appointmentStatus.approved, appointmentStatus.toApprove, appointmentStatus.confirmed];

/**
 * Check-in, cancellation, rescheduling and the offer of an earlier slot all depend on this test,
 * so another status in the list above opens all four.
 */
export const hasActiveStatus = ({ is_pending }: Appointment): boolean => active.includes(is_pending);

/**
 * Combines the type of service, the status and the time window. It uses the shared limits
 * directly, without a clinic's overrides.
 */
export const canCheckIn = (clinic: Clinic, appointment: Appointment): boolean => {
  // Positive before the start and negative after it, which is why the lower limit below has a
  // minus sign.
  const secondsUntilStart = appointment.start - clinic.wallSeconds();
  const { checkinMaxMinutesBeforeAppointment, checkinMaxAdvanceTime } = checkInLimits;
  // A service that is missing from the catalogue does not count as on site, so its appointment
  // cannot be checked in.
  const isOnSite = catalogue(clinic).activities.some(
    (activity) => activity.activityid === appointment.activityid && !activity.remote,
  );
  // Both ends of the window are included. For an appointment at 10:00, check-in is possible from
  // 08:30 (5400 seconds before the start) until 10:15 (900 seconds after it).
  return (
    isOnSite &&
    !appointment.checked_in &&
    hasActiveStatus(appointment) &&
    secondsUntilStart <= checkinMaxMinutesBeforeAppointment * MINUTE_SECONDS &&
    secondsUntilStart >= -checkinMaxAdvanceTime * MINUTE_SECONDS
  );
};

/**
 * Returns 2 if the patient can confirm the appointment now and 1 if it is too early. Returns 0 if the appointment has
 * begun, was cancelled, is already confirmed or still needs the clinic's approval.
 */
export const getConfirmability = (clinic: Clinic, appointment: Appointment): 0 | 1 | 2 => {
  const secondsUntilStart = appointment.start - clinic.wallSeconds();
  // Comparing with `approved` alone excludes every other status at once, also completed and missed
  // appointments. At the exact start the difference is 0, so the appointment can still be
  // confirmed.
  if (appointment.is_pending !== appointmentStatus.approved || secondsUntilStart < 0) return 0;
  // The limit is 72 * 3600 = 259200 seconds. With exactly that much time left the result is 2,
  // with one second more it is 1.
  return secondsUntilStart <= CONFIRMABLE_HOURS * HOUR_SECONDS ? 2 : 1;
};

/** Seconds until the clinic's own system has imported a new appointment. */
const CLINIC_SYSTEM_DELAY_SECONDS = 10;

/**
 * A stored id takes precedence. Otherwise the id appears once the appointment is 10 seconds old,
 * and only while its status is `approved`: "7003@clinic_verona" gives "L7003". Until then the text
 * is empty, so callers must expect a new appointment without this id.
 */
const getClinicSystemId = (clinic: Clinic, appointment: Appointment): string =>
  appointment.legacyid ||
  (clinic.unixSeconds() - appointment.created >= CLINIC_SYSTEM_DELAY_SECONDS &&
  appointment.is_pending === appointmentStatus.approved
    ? `L${getLocalId(appointment.resid)}`
    : "");

/**
 * A service whose payment policy is 0 has no payment method, whatever its `method` says. The
 * parameter needs only two fields, so callers do not have to pass a whole service.
 */
export const getActivityPaymentMethod = ({ payment: policy, method }: Pick<Activity, "payment" | "method">): string =>
  policy ? getPaymentMethodApiName(method) : "";

/** Returns the payment fields of the receipt, or no fields if the patient has not paid. */
const createReceiptFields = (clinic: Clinic, appointment: Appointment) => {
  // Skips both null and `pending`, because `pending` is 0. All other statuses give a receipt,
  // including `submitted` and the two refund statuses.
  if (!appointment.payment_status) return {};
  // Derived from the appointment's id, so that repeated calls return the same payment id.
  // Appointment "7003" gives "PAY-7003" and the invoice "2-7003". `payment_info` is JSON text
  // rather than an object, and its key must equal `paymentid`.
  const paymentid = `PAY-${appointment.resid}`;
  return {
    paymentid,
    payment_info: JSON.stringify({ [paymentid]: { info: { invoiceid: `2-${appointment.resid}` } } }),
    payment_info_date: clinic.date(appointment.paidAt ?? appointment.created),
  };
};

/**
 * Returns the text that offers this earlier appointment instead of the patient's later one, and the later appointment's
 * id. Both fields are empty if this appointment cannot replace another.
 */
const createEarlierSlotOfferFields = (clinic: Clinic, appointment: Appointment) => {
  const laterAppointment = appointments(clinic).get(appointment.replaceable_resid);
  // Both appointments must still be active, so the offer disappears as soon as either of them is
  // cancelled or completed.
  return laterAppointment && hasActiveStatus(laterAppointment) && hasActiveStatus(appointment)
    ? {
        replaceable_resid: laterAppointment.resid,
        replace_reservation_text: `<p>This earlier time has become free. Would you like it instead of your appointment on ${clinic.date(laterAppointment.start)} at ${formatTime(laterAppointment.start)}?</p>`,
      }
    : { replaceable_resid: "", replace_reservation_text: "" };
};

/**
 * Appends a check digit to the local id: 7003 * 7 = 49021, whose last digit is 1, so the code is
 * "70031". The clinic's name has to be removed first, because `Number` would return NaN for an id
 * that contains it.
 */
export const getCheckInCode = ({ resid }: Appointment): string =>
  `${getLocalId(resid)}${(Number(getLocalId(resid)) * 7) % 10}`;

/**
 * Each list holds field names separated by spaces, and they must match the names in the record
 * exactly. A field in `flags` is not always just 0 or 1: `is_confirmable` can be 2, and
 * `payment_mode` can be 6.
 */
const varyAppointmentFieldForms = defineRecordVariation({
  flags:
    "reserved payment_with_sincro insurance_isHiddenPrice insurance_isHiddenResource insurance_payment_disabled insurance_checkin_disabled insurance_cancellation_disabled is_cancellable is_reschedulable is_confirmable deferred_cancel_enabled app_request_enable isHiddenResource is_machine checkin_disabled is_partially_refundable onlineReservationPaymentRefund talk_to_doctor_enabled sincro_on payment_required payment_mode checked_in checked_out",
  optional:
    "legacyid reservation_legacyid l_legacyid reserved_legacyid bundle_setid bundle_set_info start_date_day_abbr_week checkin_code deferred_cancel_url replaceable_resid replace_reservation_text meeting_join_url payment_method activity_web_title webTitle area_face_img_link face_img_link resource_face_img_link social_name waiting_list warnings ticket tags notice description preparation",
});

/**
 * The entries must stay sorted from the longest notice to the shortest, because the first one that
 * fits is used. The notice is in hours. A cancellation 30 hours ahead misses the first entry and
 * gets 50 percent from the second. At 10 hours the third gives 0, and after the start no entry
 * fits; `isRefundPeriodOver` treats both as no refund. The same list is sent to the app.
 */
const refundPolicy = [
  { cancellation_advance: 72, refund_percent: 100 },
  { cancellation_advance: 24, refund_percent: 50 },
  { cancellation_advance: 0, refund_percent: 0 },
];

/**
 * Returns true if the appointment is so near that the patient gets no refund for a cancellation. Always false if the
 * clinic has switched `onlineReservationPaymentRefund` off.
 */
export const isRefundPeriodOver = (clinic: Clinic, { start }: Appointment): boolean =>
  isFlagOn(clinic.settings.onlineReservationPaymentRefund) &&
  !refundPolicy.find(({ cancellation_advance }) => start - clinic.wallSeconds() >= cancellation_advance * HOUR_SECONDS)
    ?.refund_percent;

/** Creates the appointment's record as the platform sends it, with varying forms of flags and empty fields. */
export const createAppointmentRecord = (clinic: Clinic, appointment: Appointment, lang: string): Fields =>
  varyAppointmentFieldForms(appointment.resid, createUnvariedAppointmentRecord(clinic, appointment, lang));

/**
 * Builds the record with plain values, before any variation. Each lookup may find nothing, for
 * example if the catalogue lacks the service, so the fields below fall back to empty texts or 0
 * instead of failing.
 */
const createUnvariedAppointmentRecord = (clinic: Clinic, appointment: Appointment, lang: string): Fields => {
  const { activities, typologies, areas, doctors, insurances } = catalogue(clinic);
  const activity = activities.find((activity) => activity.activityid === appointment.activityid);
  const typology = typologies.find((typology) => typology.typologyid === activity?.typologyid);
  const area = areas.find((area) => area.areaid === appointment.areaid);
  const doctor = doctors.find((doctor) => doctor.resourceid === appointment.resourceid);
  const insurance = insurances.find((insurance) => insurance.insuranceid === appointment.insuranceid);
  const patient = people(clinic).get(appointment.userid);
  // Stays undefined if the service is unknown, and the discount fields and surcharges are then
  // left out of the record. Without a known insurance, the price is calculated with a share of 1.
  const price = activity && priceOf(activity, insurance ?? { share: 1 }, findCouponById(appointment.couponid));
  // Amounts are in hundredths, so an online amount of 2550 is sent as "25.50". The online price is
  // empty if the list price is 0 or the service is unknown.
  const listPrice = formatPriceField(price?.list ?? 0);
  // An online price of 0 is sent as "0.00", because a coupon can cover the whole amount.
  const onlinePrice = price?.list ? (price.online / 100).toFixed(2) : "";
  // Contains this appointment too, not just the others of the bundle. The check of `bundle_setid`
  // keeps appointments without a bundle from being grouped with each other.
  const bundle = appointment.bundle_setid
    ? [...appointments(clinic).values()].filter(
        (otherAppointment) => otherAppointment.bundle_setid === appointment.bundle_setid,
      )
    : [];
  // A service that is not in the catalogue counts as on site here, so its record still has a
  // check-in code.
  const isOnSite = !activity?.remote;
  const checkInCode = isOnSite ? getCheckInCode(appointment) : "";
  // Narrower than the condition for the receipt: a submitted or refunded payment has a receipt but
  // is not refundable.
  const isPaid =
    appointment.payment_status === paymentStatus.verified || appointment.payment_status === paymentStatus.authorised;

  // Several values go out under two names, such as `resid` and `id` or `resourceid` and `machid`,
  // so a change must reach both. Spread fields replace earlier ones of the same name. The answers
  // come last, so an answer named `phone` replaces the patient's phone number. Rescheduling needs
  // everything that cancelling needs, and also the clinic's setting and no bundle.
  // `payment_required` is the service's payment policy, but 0 if the insurance hides prices.
  return {
    resid: appointment.resid,
    id: appointment.resid,
    legacyid: getClinicSystemId(clinic, appointment),
    reservation_legacyid: getClinicSystemId(clinic, appointment),
    reserved: appointment.reserved_legacyid ? 1 : 0,
    reserved_legacyid: appointment.reserved_legacyid,
    bundle_setid: appointment.bundle_setid,
    bundle_set_info: bundle.length ? bundle.map(({ resid }) => ({ resid })) : null,

    userid: appointment.userid,
    // In a portal, `memberid` is the patient's id in the clinic's own system.
    memberid: isPortal(clinic) ? toText(patient?.legacyid) : appointment.userid,
    ...(isPortal(clinic) ? { portal_memberid: appointment.userid } : {}),
    l_legacyid: toText(patient?.legacyid),
    fname: patient?.fname ?? "",
    lname: patient?.lname ?? "",
    lname_2: toText(patient?.lname_2),
    lname2: toText(patient?.lname_2),
    social_name: toText(patient?.social_name),
    phone: patient?.phone ?? "",
    email: patient?.email ?? "",
    idnumber: patient?.idnumber ?? "",
    gender: toText(patient?.gender),
    birthday: patient ? formatBirthday(clinic, patient) : "",

    start_date: clinic.date(appointment.start),
    startTime: formatTime(appointment.start),
    end_date: clinic.date(appointment.end),
    endTime: formatTime(appointment.end),
    start_date_timestamp: getStartOfDay(appointment.start),
    start_datetime_timestamp: appointment.start,
    ...getDateNameFields(appointment.start, lang),
    created: appointment.created,
    modified: new Date(appointment.created * 1000).toISOString(),
    creator_profile: people(clinic).get(appointment.creatorid)?.is_admin ?? 0,

    // The id is empty for services that only the clinic knows, because the portal cannot search for them.
    activityid: isUnknownToPortal(clinic, appointment.areaid, "activities", appointment.activityid)
      ? ""
      : appointment.activityid,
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

    areaid: appointment.areaid,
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

    resourceid: appointment.resourceid,
    machid: appointment.resourceid,
    resource_legacyid: `D${appointment.resourceid}`,
    resourceName: doctor?.resourceName ?? "",
    name: doctor?.resourceName ?? "",
    resource_face_img_link: "",
    talk_to_doctor_enabled: doctor?.is_machine ? 0 : 1,
    resources_adminEmail: clinic.settings.adminEmail,
    isHiddenResource: doctor?.is_machine || insurance?.hidesDoctor ? 1 : 0,
    is_machine: doctor?.is_machine ?? 0,

    // In a portal, `insuranceid` is the clinic's id of the insurance, and `portal_insuranceid` the portal's. Services
    // have only the portal's id.
    insuranceid: getClinicCatalogueEntry(clinic, appointment.areaid, "insurances", appointment.insuranceid).id,
    ...(isPortal(clinic) ? { portal_insuranceid: appointment.insuranceid } : {}),
    insurance_title: insurance?.insurance_title ?? "",
    insuranceTitle: insurance?.insurance_title ?? "",
    insurance_isHiddenPrice: insurance?.hidesPrice ? 1 : 0,
    insurance_isHiddenResource: insurance?.hidesDoctor ? 1 : 0,
    insurance_payment_disabled: 0,
    insurance_checkin_disabled: 0,
    insurance_cancellation_disabled: 0,

    is_pending: appointment.is_pending,
    is_cancellable: hasActiveStatus(appointment) && appointment.start > clinic.wallSeconds() ? 1 : 0,
    is_reschedulable:
      hasActiveStatus(appointment) &&
      appointment.start > clinic.wallSeconds() &&
      isFlagOn(clinic.settings.allowRescheduling) &&
      !appointment.bundle_setid
        ? 1
        : 0,
    is_confirmable: getConfirmability(clinic, appointment),
    deferred_cancel_enabled: appointment.deferred_cancel_enabled,
    // If a physiotherapy appointment can be cancelled only by request, the patient uses a form on the clinic's website.
    deferred_cancel_url:
      appointment.deferred_cancel_enabled === 2 && activity?.typologyid === "70" ? getRequestFormUrl(clinic) : "",
    app_request_enable: 0,
    isHiddenArea: activity?.remote ?? 0,
    meeting_join_url: activity?.remote === 2 ? `http://${clinic.host}/demo/meeting/${appointment.resid}/join` : "",
    ...(activity?.remote === 2
      ? {
          meeting_start_url: `http://${clinic.host}/demo/meeting/${appointment.resid}`,
          meeting_status: appointment.meeting_status,
        }
      : {}),

    activityPrice: listPrice,
    online_activityPrice: onlinePrice,
    price_end: onlinePrice,
    ...(price ? { ...createDiscountFields(price), surcharges: price.surcharges } : {}),
    payment_required: listPrice && activity && !insurance?.hidesPrice ? activity.payment : 0,
    payment_status: appointment.payment_status,
    payment_method: appointment.payment_method || (activity ? getActivityPaymentMethod(activity) : ""),
    payment_mode: appointment.payment_mode,
    ...createReceiptFields(clinic, appointment),
    payment_with_sincro: activity?.needsClinicSync ? 1 : 0,
    is_refundable: isPaid,
    onlineReservationPaymentRefund: clinic.settings.onlineReservationPaymentRefund,
    is_partially_refundable: isPaid ? 1 : 0,
    refund_cancel_policy: refundPolicy,
    refund_cancel_policy_fromConfig: refundPolicy,

    checked_in: appointment.checked_in || 0,
    checked_out: appointment.checked_out || 0,
    checkin_code: checkInCode,
    checkin_disabled: 0,
    ...(appointment.checked_in ? { checkin_info: createCheckInInfo(appointment) } : {}),

    ...createEarlierSlotOfferFields(clinic, appointment),
    waiting_list: appointment.waiting_list,

    summary: appointment.summary,
    warnings: "",
    ticket: "",
    sincro_on: 0,
    tags: "",
    ...appointment.answers,
  };
};

/**
 * The number is the last two digits of the local id without a leading zero: 7003 gives "A3" and
 * 7012 gives "A12". Ids that differ by a multiple of 100 share a number.
 */
export const createCheckInInfo = (appointment: Appointment) => ({
  code: `A${Number(getLocalId(appointment.resid)) % 100}`,
  description: "Please take a seat. We call this number when the doctor is ready.",
});
