import type { Activity } from "../demo/activities.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { DAY, HOUR, type WallSeconds } from "../kernel/time.ts";
import { stands } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";
import type { Reduction } from "./prices.ts";

interface Coupon extends Reduction {
  couponid: string;
  code: string;
  /** Groups of services that it is for; missing is all. */
  typologies?: string[];
  /** Only for times that begin before this hour. */
  beforeHour?: number;
  /** Each patient can use it for one appointment. */
  once?: boolean;
}

const coupons: Coupon[] = [
  { couponid: "1", code: "WELCOME10", label: "Welcome to Tre Tigli", type: 0, amount: 10 },
  { couponid: "2", code: "HEART15", label: "Heart week", type: 1, amount: 15, typologies: ["20"] },
  { couponid: "3", code: "EARLY", label: "Early bird", type: 0, amount: 20, beforeHour: 11 },
  { couponid: "5", code: "GIFT", label: "Gift from the clinic", type: 0, amount: 100 },
  { couponid: "4", code: "ONCE5", label: "Thank you", type: 1, amount: 5, once: true },
];

export const couponOf = (couponid: string): Coupon | undefined => coupons.find((one) => one.couponid === couponid);

export const couponWithCode = (code: string): Coupon | undefined =>
  coupons.find((one) => one.code === code.trim().toUpperCase());

export const couponApplies = (
  clinic: Clinic,
  coupon: Coupon,
  { activity, start, userid }: { activity: Activity; start: WallSeconds; userid: string },
): boolean =>
  activity.payment > 0 &&
  (!coupon.typologies || coupon.typologies.includes(activity.typologyid)) &&
  (!coupon.beforeHour || start % DAY < coupon.beforeHour * HOUR) &&
  !(
    coupon.once &&
    [...appointments(clinic).values()].some(
      (one) => one.couponid === coupon.couponid && one.userid === userid && stands(one),
    )
  );
