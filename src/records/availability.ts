import type { Flag, Id, NumericValue } from "../core/platform-data.ts";

export interface Surcharge {
  label: string;
  /** 0: `amount` is a percentage. */
  type?: NumericValue;
  amount?: NumericValue;
  /** The surcharge as an amount of money, also if `amount` is a percentage. */
  total?: NumericValue;
}

/** A slot of a doctor or a machine at a location. Timestamps contain the clinic's local time as if it were UTC. */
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
  activityPrice?: NumericValue | null;
  activityPriceInfo?: string;
  description?: string;
  preparation?: string;

  resourceid: Id;
  resourceName?: string;
  resource_is_machine?: Flag;
  resource_face_img_link?: string;
  resource_cv_link?: string;
  resources_langs?: string[];
  resources_avg_review?: NumericValue;
  resources_privacy_review?: Flag;
  resource_score?: NumericValue;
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
  distance?: NumericValue;
  member_name?: string;
  memberid?: Id;

  insuranceid?: Id;
  insurance_title?: string;
  insurance_isHiddenResource?: Flag;
  insurance_isHiddenPrice?: Flag;
  typologies_isHiddenResource?: Flag;
  /** 0: at a location. Other values mark remote services, for which no location is shown. */
  isHiddenArea?: NumericValue;
  insurance_card_auth_enabled?: Flag;
  insurance_card_auth_digit_number?: NumericValue;
  insurance_card_auth_image_upload?: NumericValue;
  insurance_prescription_code_enabled?: Flag;

  portal_activityid?: Id;
  portal_activityTitle?: string;
  portal_typologyid?: Id;
  portal_typologyTitle?: string;
  portal_insuranceid?: Id;
  portal_insurance_title?: string;
  /**
   * The ids and titles that the clinic itself uses. The app saves them here when it replaces them by those of the
   * portal.
   */
  clinicIdsAndTitles?: Partial<Availability>;

  payment_required?: NumericValue;
  /** 1: the appointment can only be paid after it has reached the clinic's own system. */
  payment_with_sincro?: Flag;
  payment_method_required?: Flag;
  payment_method?: string;
  payment_message?: string;
  /** The price for an online payment, after discount and surcharges. */
  online_activityPrice?: NumericValue;
  discount?: unknown;
  /** 0: `discounted_amount` is a percentage. */
  discounted_type?: NumericValue;
  discounted_amount?: NumericValue;
  discounted_label?: string;
  surcharges?: Surcharge[];
  coupon?: Flag;
  couponid?: Id | null;
  /** 1: reserved for the front desk. */
  reserved?: NumericValue;
  kivClientsWaitingList?: Flag;
  kivClientsWaitingListDefaultValue?: Flag;
  res_custom_policy?: string[];
  res_custom_survey_field?: Record<string, Id>;
  privacy_url?: string;
  generalPrivacyCommunicationType?: NumericValue;

  /** Identifies the slot within a booking. Set by the booking summary. */
  client_availabilityid?: string;
}
