import type { Activity, PriceAdjustment } from "../demo/activities.ts";
import { catalogue } from "../demo/catalogue.ts";
import { type Insurance, selfPayInsuranceid } from "../demo/insurances.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Fields, toText } from "../kernel/fields.ts";

const toCents = (amount: number) => Math.round(amount * 100);

/**
 * Returns the amount of a discount or surcharge in cents. With type 0, `amount` is a percentage of the price, otherwise
 * it is in euros.
 */
const getAdjustmentCents = ({ type, amount }: PriceAdjustment, priceInCents: number) =>
  type === 0 ? Math.round((priceInCents * amount) / 100) : toCents(amount);

export interface Discount extends PriceAdjustment {
  couponid?: string;
}

/** Formats a price in cents for the platform's records: "28.50", or an empty text for 0. */
export const formatPriceField = (price: number): string => (price ? (price / 100).toFixed(2) : "");

/**
 * Calculates all parts of a price. The amounts are in cents, except for the `total` of a surcharge, which is in euros.
 * A coupon replaces the discount for paying online.
 */
export const priceOf = (activity: Activity, insurance: Pick<Insurance, "share">, coupon?: Discount) => {
  const listPrice = toCents(activity.price * insurance.share);
  const reduction: Discount | null = activity.payment && listPrice ? (coupon ?? activity.discount) : null;
  const discountInCents = reduction ? Math.min(getAdjustmentCents(reduction, listPrice), listPrice) : 0;
  const surcharges = listPrice
    ? activity.surcharges.map((surcharge) => ({
        ...surcharge,
        total: getAdjustmentCents(surcharge, listPrice) / 100,
        cents: getAdjustmentCents(surcharge, listPrice),
      }))
    : [];
  return {
    list: listPrice,
    reduction,
    discountInCents,
    surcharges: surcharges.map(({ cents: _, ...surcharge }) => surcharge),
    online: listPrice - discountInCents + surcharges.reduce((sum, surcharge) => sum + surcharge.cents, 0),
  };
};

export type PriceParts = ReturnType<typeof priceOf>;

/** Creates the discount fields that slots, coupons and appointments contain. */
export const createDiscountFields = ({ reduction, discountInCents }: PriceParts) =>
  reduction
    ? {
        ...(reduction.couponid ? { couponid: reduction.couponid } : {}),
        discount: formatPriceField(discountInCents),
        discounted_type: reduction.type,
        discounted_amount: reduction.amount,
        discounted_label: reduction.label,
      }
    : {};

/**
 * Creates the price fields for lists of services. Without an insurance in the criteria, this is the price for patients
 * who pay themselves.
 */
export function createListPriceFields(clinic: Clinic, activity: Activity | undefined, criteria: Fields) {
  const insuranceid = toText(criteria.insuranceid) || selfPayInsuranceid;
  const insurance = catalogue(clinic).insurances.find((insurance) => insurance.insuranceid === insuranceid);
  return {
    price: activity && insurance ? priceOf(activity, insurance).list / 100 : 0,
    isHiddenPriceByInsurance: insurance?.hidesPrice ? 1 : 0,
  };
}
