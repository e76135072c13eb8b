/*
 * Describes an appointment record as four lists of field names, one for each kind of value, which
 * `ReservationFields` joins with a few nested fields. A name added to a list becomes a field of
 * the interface. Every field may be missing or null, so code that reads one has to handle both.
 */
import type { Flag, Id, NumericValue } from "../core/platform-data.ts";

type TextFieldName =
  | "fname"
  | "lname"
  | "lname2"
  | "lname_2"
  | "social_name"
  | "phone"
  | "email"
  | "idnumber"
  | "gender"
  | "birthday"
  | "start_date"
  | "startTime"
  | "end_date"
  | "endTime"
  | "start_date_day_week"
  | "start_date_day_abbr_week"
  | "start_date_month"
  | "modified"
  | "activityTitle"
  | "activity_web_title"
  | "typologyTitle"
  | "areaTitle"
  | "webTitle"
  | "address"
  | "city"
  | "province"
  | "region"
  | "country"
  | "area_phone"
  | "area_face_img_link"
  | "face_img_link"
  | "resourceName"
  | "name"
  | "resource_face_img_link"
  | "resources_adminEmail"
  | "insurance_title"
  | "insuranceTitle"
  | "payment_method"
  | "deferred_cancel_url"
  | "checkin_code"
  | "res_custom_policy"
  | "prescription_code"
  | "prescription_priority"
  | "prescription_doctor"
  | "prescription_summary"
  | "summary"
  | "description"
  | "member_description"
  | "preparation"
  | "member_preparation"
  | "notice"
  | "insurance_instructions_for_appointment"
  | "printReservationAdditionalInfo"
  | "replace_reservation_text"
  | "warnings"
  | "ticket"
  | "tags"
  | "discounted_label"
  | "payment_info"
  | "payment_info_date"
  | "ot_printReservationAdditionalInfo"
  | "start_date_month_abbr"
  | "cp"
  | "meeting_join_url"
  /** The doctor's link to the video meeting. Empty until the meeting can be opened, missing if there is none. */
  | "meeting_start_url";

/**
 * Code that compares these with constants converts them with `wholeNumber` first, as
 * `isPaymentDue` does with `is_pending` and `payment_required`.
 */
type NumberFieldName =
  | "start_date_timestamp"
  | "start_datetime_timestamp"
  | "created"
  | "latitude"
  | "longitude"
  | "is_pending"
  | "payment_status"
  | "payment_required"
  | "payment_with_sincro"
  | "payment_mode"
  | "activityPrice"
  | "online_activityPrice"
  | "price_end"
  | "discount"
  | "discounted_amount"
  | "discounted_type"
  | "is_confirmable"
  | "deferred_cancel_enabled"
  | "app_request_enable"
  | "isHiddenArea"
  | "isHiddenResource"
  | "documents_number"
  | "checked_in"
  | "checked_out"
  | "meeting_status"
  /** The role of the person who has booked the appointment. 0: patient. */
  | "creator_profile";

/**
 * Readers treat a missing flag differently. `is_refundable` is compared with `false` itself, so a
 * missing value does not rule out a refund, while `insurance_isHiddenPrice` goes through `empty`,
 * so a missing value leaves the price visible.
 */
type FlagFieldName =
  | "reserved"
  | "insurance_isHiddenPrice"
  | "insurance_payment_disabled"
  | "insurance_checkin_disabled"
  | "insurance_cancellation_disabled"
  | "is_refundable"
  | "is_partially_refundable"
  | "is_cancellable"
  | "is_reschedulable"
  | "is_machine"
  | "talk_to_doctor_enabled"
  | "checkin_disabled"
  | "sincro_on"
  | "isCustomButtonVisible"
  | "isCustomButton2Visible";

/**
 * Compare ids as text, as `isAppointmentAtSlot` does with `resourceid`: 7 and "7" are then the
 * same doctor or room. `patientOf` prefers `portal_memberid` to `memberid`, but only in a portal
 * and if it is not empty.
 */
type IdFieldName =
  | "id"
  | "resid"
  | "legacyid"
  | "l_legacyid"
  | "resource_legacyid"
  | "reservation_legacyid"
  | "replaceable_resid"
  | "reserved_legacyid"
  | "userid"
  | "memberid"
  | "portal_memberid"
  | "activityid"
  | "typologyid"
  | "areaid"
  | "resourceid"
  | "machid"
  | "insuranceid"
  | "portal_insuranceid"
  | "bundle_setid"
  | "couponid"
  | "paymentid";

/** Notices of the clinic about a service, a doctor or an appointment. Only the first one is used. */
type Notices<Names extends string> = { [Name in Names]?: { description?: string | null }[] | null };

type NullableFields<Names extends string, Value> = { [Name in Names]?: Value | null };

/** An appointment as the platform sends it. */
export interface ReservationFields
  extends NullableFields<TextFieldName, string>,
    NullableFields<NumberFieldName, NumericValue>,
    NullableFields<FlagFieldName, Flag>,
    NullableFields<IdFieldName, Id> {
  /** Set after the check-in: where the patient should go. */
  checkin_info?: { code?: string | null; description?: string | null } | null;
  bundle_set_info?: object | null;
  /**
   * The list is under the key `reservation`. The object, the list and each description can be
   * missing separately.
   */
  notices?: Notices<"reservation"> | null;
  member_notices?: Notices<"reservation"> | null;
  /** Only visible to staff. */
  operator_notices?: Notices<"activity" | "resource"> | null;
  /** `type` 0: a percentage. Otherwise an amount of money. */
  surcharges?: { label?: string; type?: NumericValue; amount?: NumericValue }[] | null;
  /**
   * `getRefundByPolicy` converts both values to integers. With a price of 40, a tier of 24 hours
   * and 50 percent refunds 2000 of 4000 cents. The position matters too: a full refund at 0 hours
   * overrides the other tiers if it comes first, or third of exactly three.
   */
  refund_cancel_policy?: { cancellation_advance: NumericValue; refund_percent: NumericValue }[] | null;
  /**
   * If this is empty, `getRefundByPolicy` returns undefined without reading the tiers.
   */
  onlineReservationPaymentRefund?: unknown;
  messages?: unknown;
  reminders?: unknown;
}
