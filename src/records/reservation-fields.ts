import type { Digits, Flag, Id } from "../core/envelope.ts";

type Text =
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
  /** The doctor's entrance; empty until it opens, missing where there is none. */
  | "meeting_start_url";

type Code =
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
  /** What the person who booked is at the clinic; 0 for a patient. */
  | "creator_profile";

type Switch =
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

type Identity =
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

/** What the clinic tells about a service, a doctor or an appointment; the first one counts. */
type Notices<Names extends string> = { [Name in Names]?: { description?: string | null }[] | null };

type Fields<Names extends string, Value> = { [Name in Names]?: Value | null };

/** One appointment as the platform sends it. Pages pass it on in this plain form too. */
export interface ReservationFields
  extends Fields<Text, string>,
    Fields<Code, Digits>,
    Fields<Switch, Flag>,
    Fields<Identity, Id> {
  /** Once checked in, the clinic tells here where to go. */
  checkin_info?: { code?: string | null; description?: string | null } | null;
  bundle_set_info?: object | null;
  notices?: Notices<"reservation"> | null;
  member_notices?: Notices<"reservation"> | null;
  /** Shown to the back office only. */
  operator_notices?: Notices<"activity" | "resource"> | null;
  /** `type` 0 is a percentage, anything else an amount. */
  surcharges?: { label?: string; type?: Digits; amount?: Digits }[] | null;
  refund_cancel_policy?: { cancellation_advance: Digits; refund_percent: Digits }[] | null;
  onlineReservationPaymentRefund?: unknown;
  messages?: unknown;
  reminders?: unknown;
}
