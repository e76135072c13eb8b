/*
 * Checks whether a coupon can be used for a planned appointment and answers with the discounted
 * price. It rebuilds the appointment's start, location and service from the request, leaves the
 * coupon's own rules to `canUseCoupon`, and saves nothing.
 */
import { catalogue } from "../demo/catalogue.ts";
import { mayManage, people } from "../demo/people.ts";
import { getPortalCatalogueEntryId } from "../demo/portal-clinics.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { toInteger, toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { MINUTE_SECONDS } from "../kernel/time.ts";
import { canUseCoupon, findCouponByCode } from "./coupons-store.ts";
import { createDiscountFields, priceOf } from "./prices.ts";

export const couponEndpoints: Endpoint[] = [
  rest(
    "POST",
    "coupons/_validate",
    "signedIn",
    { accepts: "code start_date startTime endTime resourceid activityid userid activity_price" },
    ({ clinic, data, person }) => {
      const coupon = findCouponByCode(toText(data.code));
      const { activities, doctors } = catalogue(clinic);
      const patient = people(clinic).get(toText(data.userid));
      // `startTime` counts minutes: 570 adds 34,200 seconds, which is 09:30 and passes a coupon
      // limited to starts before 11.
      const start = toInteger(data.start_date) + toInteger(data.startTime) * MINUTE_SECONDS;
      const doctor = doctors.find((doctor) => doctor.resourceid === toText(data.resourceid));
      // The start is clock time stored as seconds, so the UTC weekday is the right one. The first
      // entry of that day's hours is the location's id; it stays "" if the doctor is unknown or
      // does not work that day.
      const [areaid = ""] = doctor?.weeklyHours[new Date(start * 1000).getUTCDay()] ?? [];
      const activityid = getPortalCatalogueEntryId(clinic, areaid, "activities", toText(data.activityid));
      const activity = activities.find((activity) => activity.activityid === activityid);
      const canManage = patient && mayManage(person, patient);
      // The order matters: `canUseCoupon` runs only once coupon, service and patient are known.
      // All failures share one refusal.
      if (
        !coupon ||
        !activity ||
        !canManage ||
        !canUseCoupon(clinic, coupon, { activity, start, userid: patient.id })
      ) {
        throw refusal("This code cannot be used for this appointment.");
      }
      // Uses 1 (the whole price) as the patient's share, because the price in the request already is the patient's
      // share.
      const price = priceOf({ ...activity, price: Number(toText(data.activity_price)) || 0 }, { share: 1 }, coupon);
      return ok({ ...createDiscountFields(price), online_activityPrice: price.online / 100 });
    },
  ),
];
