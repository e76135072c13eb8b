import type { Activity } from "../demo/activities.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { DAY_SECONDS, HOUR_SECONDS, type WallSeconds } from "../kernel/time.ts";
import { isNotCancelled } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";
import type { Discount } from "./prices.ts";

interface Coupon extends Discount {
  couponid: string;
  code: string;
  /** Ids of the service categories for which the coupon is valid. Undefined if it is valid for all. */
  typologies?: string[];
  /** The coupon is valid only for appointments that start before this hour. */
  beforeHour?: number;
  /** True if each patient can use the coupon for only one appointment. */
  once?: boolean;
}

const coupons: Coupon[] = [
  { couponid: "1", code: "WELCOME10", label: "Welcome to Tre Tigli", type: 0, amount: 10 },
  { couponid: "2", code: "HEART15", label: "Heart week", type: 1, amount: 15, typologies: ["20"] },
  { couponid: "3", code: "EARLY", label: "Early bird", type: 0, amount: 20, beforeHour: 11 },
  { couponid: "5", code: "GIFT", label: "Gift from the clinic", type: 0, amount: 100 },
  { couponid: "4", code: "ONCE5", label: "Thank you", type: 1, amount: 5, once: true },
];

export const findCouponById = (couponid: string): Coupon | undefined =>
  coupons.find((coupon) => coupon.couponid === couponid);

export const findCouponByCode = (code: string): Coupon | undefined =>
  coupons.find((coupon) => coupon.code === code.trim().toUpperCase());

export const canUseCoupon = (
  clinic: Clinic,
  coupon: Coupon,
  { activity, start, userid }: { activity: Activity; start: WallSeconds; userid: string },
): boolean =>
  activity.payment > 0 &&
  (!coupon.typologies || coupon.typologies.includes(activity.typologyid)) &&
  (!coupon.beforeHour || start % DAY_SECONDS < coupon.beforeHour * HOUR_SECONDS) &&
  !(
    coupon.once &&
    [...appointments(clinic).values()].some(
      (appointment) =>
        appointment.couponid === coupon.couponid && appointment.userid === userid && isNotCancelled(appointment),
    )
  );
