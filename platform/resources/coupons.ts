import { catalogue } from "../demo/catalogue.ts";
import { portalNumber } from "../demo/members.ts";
import { mayManage, people } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { text, whole } from "../kernel/fields.ts";
import { MINUTE } from "../kernel/time.ts";
import { couponApplies, couponWithCode } from "./coupons-store.ts";
import { priceOf, reductionFields } from "./prices.ts";

export const coupons: Endpoint[] = [
  rest(
    "POST",
    "coupons/_validate",
    "signedIn",
    { accepts: "code start_date startTime endTime resourceid activityid userid activity_price" },
    ({ clinic, data, person }) => {
      const coupon = couponWithCode(text(data.code));
      const { activities, doctors } = catalogue(clinic);
      const patient = people(clinic).get(text(data.userid));
      const start = whole(data.start_date) + whole(data.startTime) * MINUTE;
      const doctor = doctors.find((one) => one.resourceid === text(data.resourceid));
      const [areaid = ""] = doctor?.week[new Date(start * 1000).getUTCDay()] ?? [];
      const activityid = portalNumber(clinic, areaid, "activities", text(data.activityid));
      const activity = activities.find((one) => one.activityid === activityid);
      const allowed = patient && mayManage(person, patient);
      if (!coupon || !activity || !allowed || !couponApplies(clinic, coupon, { activity, start, userid: patient.id })) {
        throw refusal("This code cannot be used for this appointment.");
      }
      // The price is the patient's share already.
      const price = priceOf({ ...activity, price: Number(text(data.activity_price)) || 0 }, { share: 1 }, coupon);
      return ok({ ...reductionFields(price), online_activityPrice: price.online / 100 });
    },
  ),
];
