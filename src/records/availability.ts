import type { Digits, Flag, Id } from "../core/envelope.ts";

export interface Surcharge {
  label: string;
  /** 0: `amount` is a percentage. */
  type?: Digits;
  amount?: Digits;
  /** In currency. */
  total?: Digits;
}

/** One free time of a doctor or a machine at a place. Stamps hold the clinic's clock, counted as if it were UTC. */
export interface Availability {
  id: Id;
  start_date: string;
  end_date?: string;
  startTime: string;
  endTime: string;
  start_datetime_timestamp: number;
  end_datetime_timestamp: number;
  start_date_timestamp: number;
  start_date_day_week?: string;
  start_date_day_abbr_week?: string;
  start_date_month?: string;
  start_date_month_abbr?: string;
  start_date_num_week?: number;

  activityid: Id;
  activityTitle?: string;
  typologyid?: Id;
  typologyTitle?: string;
  activityPrice?: Digits | null;
  activityPriceInfo?: string;
  description?: string;
  preparation?: string;

  resourceid: Id;
  resourceName?: string;
  resource_is_machine?: Flag;
  resource_face_img_link?: string;
  resource_cv_link?: string;
  resources_langs?: string[];
  resources_avg_review?: Digits;
  resources_privacy_review?: Flag;
  resource_score?: Digits;
  machid?: Id;
  notice?: string;
  operator_notices?: { activity?: { description?: string }[]; resource?: { description?: string }[] };

  areaid: Id;
  areaTitle?: string;
  webTitle?: string;
  resourceid_areaid?: string;
  address?: string;
  city?: string;
  cp?: string;
  province?: string;
  region?: string;
  country?: string;
  area_face_img_link?: string;
  distance?: Digits;
  member_name?: string;
  memberid?: Id;

  insuranceid?: Id;
  insurance_title?: string;
  insurance_isHiddenResource?: Flag;
  insurance_isHiddenPrice?: Flag;
  typologies_isHiddenResource?: Flag;
  /** Set for services at a distance, for which there is no place to go to. */
  isHiddenArea?: Digits;
  insurance_card_auth_enabled?: Flag;
  insurance_card_auth_digit_number?: Digits;
  insurance_card_auth_image_upload?: Digits;
  insurance_prescription_code_enabled?: Flag;

  portal_activityid?: Id;
  portal_activityTitle?: string;
  portal_typologyid?: Id;
  portal_typologyTitle?: string;
  portal_insuranceid?: Id;
  portal_insurance_title?: string;
  /** Kept by the app: how the clinic of a portal has listed what the portal calls otherwise. */
  atClinic?: Partial<Availability>;

  payment_required?: Digits;
  /** The clinic's own system has to have the appointment before it can be paid. */
  payment_with_sincro?: Flag;
  payment_method_required?: Flag;
  payment_method?: string;
  payment_message?: string;
  /** After discount and surcharges. */
  online_activityPrice?: Digits;
  discount?: unknown;
  /** 0: `discounted_amount` is a percentage. */
  discounted_type?: Digits;
  discounted_amount?: Digits;
  discounted_label?: string;
  surcharges?: Surcharge[];
  coupon?: Flag;
  couponid?: Id | null;
  /** The number 1: kept for the front desk. */
  reserved?: Digits;
  kivClientsWaitingList?: Flag;
  kivClientsWaitingListDefaultValue?: Flag;
  res_custom_policy?: string[];
  res_custom_survey_field?: Record<string, Id>;
  privacy_url?: string;
  generalPrivacyCommunicationType?: Digits;

  /** Names the slot within a booking; given by the booking summary. */
  client_availabilityid?: string;
}
