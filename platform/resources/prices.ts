import type { Activity, Amount } from "../demo/activities.ts";
import { catalogue } from "../demo/catalogue.ts";
import { type Insurance, selfPayer } from "../demo/insurances.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, text } from "../kernel/fields.ts";

const cents = (amount: number) => Math.round(amount * 100);

/** What an amount makes of a price, in cents. */
const share = ({ type, amount }: Amount, price: number) =>
  type === 0 ? Math.round((price * amount) / 100) : cents(amount);

export interface Reduction extends Amount {
  couponid?: string;
}

/** A price of the wire: "28.50", or nothing when there is none. */
export const priceText = (price: number): string => (price ? (price / 100).toFixed(2) : "");

/** All prices in cents. A coupon takes the place of the discount for paying online. */
export const priceOf = (activity: Activity, insurance: Pick<Insurance, "share">, coupon?: Reduction) => {
  const list = cents(activity.price * insurance.share);
  const reduction: Reduction | null = activity.payment && list ? (coupon ?? activity.discount) : null;
  const reduced = reduction ? Math.min(share(reduction, list), list) : 0;
  const surcharges = list
    ? activity.surcharges.map((one) => ({ ...one, total: share(one, list) / 100, cents: share(one, list) }))
    : [];
  return {
    list,
    reduction,
    reduced,
    surcharges: surcharges.map(({ cents: _, ...surcharge }) => surcharge),
    online: list - reduced + surcharges.reduce((sum, one) => sum + one.cents, 0),
  };
};

export type Price = ReturnType<typeof priceOf>;

/** The fields of a reduction as slots, coupons and appointments carry them. */
export const reductionFields = ({ reduction, reduced }: Price) =>
  reduction
    ? {
        ...(reduction.couponid ? { couponid: reduction.couponid } : {}),
        discount: priceText(reduced),
        discounted_type: reduction.type,
        discounted_amount: reduction.amount,
        discounted_label: reduction.label,
      }
    : {};

/** What a list of services says of a price: that of the insurance it is asked for. */
export function listedPrice(clinic: Clinic, activity: Activity | undefined, criteria: Fields) {
  const searched = text(criteria.insuranceid) || selfPayer;
  const insurance = catalogue(clinic).insurances.find((one) => one.insuranceid === searched);
  return {
    price: activity && insurance ? priceOf(activity, insurance).list / 100 : 0,
    isHiddenPriceByInsurance: insurance?.hidesPrice ? 1 : 0,
  };
}
