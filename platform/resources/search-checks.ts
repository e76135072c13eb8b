import { catalogue } from "../demo/catalogue.ts";
import { people } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import { perClinic } from "../kernel/clinic.ts";
import { type Call, type Endpoint, fn, rest } from "../kernel/endpoint.ts";
import { type Fields, isRecord, list, text } from "../kernel/fields.ts";
import { DAY } from "../kernel/time.ts";
import { criteriaFields, distinct, fittingOffers } from "./criteria.ts";
import { type FreeTime, freeTimes } from "./schedule.ts";

const daysAhead = 60;

/** The first free time that fits the criteria. */
const firstFree = ({ clinic, data, session }: Call): FreeTime | undefined => {
  const offers = fittingOffers(clinic, data, false).filter(({ activity }) => !activity.byRequest);
  const areaids = distinct(offers.map((offer) => offer.area.areaid));
  const from = clinic.parseDate(text(data.start_date)) ?? clinic.wall();
  return distinct(offers.map((offer) => offer.activity))
    .flatMap((activity) => {
      const own = offers.filter((offer) => offer.activity === activity);
      const resourceids = distinct(own.map((offer) => offer.doctor.resourceid));
      const sessionid = session?.sessionid ?? "";
      return freeTimes(clinic, { activity, resourceids, areaids, from, days: daysAhead, sessionid }).slice(0, 1);
    })
    .sort((a, b) => a.start - b.start)[0];
};

/** Requests to be called back, as the clinic's front desk would see them. */
export const callBackRequests = perClinic(() => new Map<string, Fields>());

const requestFields =
  "insuranceid areaid activityid activityTitle typologyTitle areaTitle areaAddress areaRegion areaProvince resourceid resourceName requested_for_userid activityTags prescription_code prescription_doctor prescription_priority prescription_summary from_fallback communication_phone communication_email email phone custom_0 custom_1 custom_2 custom_3 custom_4 insuranceTitle originInsuranceTitle kivBookability kivBookabilityOptions res_custom_policy app_request_url price request_type resid";

export const searchChecks: Endpoint[] = [
  fn("GET", "check_availabilities", "anyone", { accepts: `${criteriaFields} mergerType` }, (call) => {
    if (firstFree(call)) return ok();
    throw refusal("There is no free time for this choice.", "VELQUIN_CHECK_NO_AVAILABILITIES");
  }),

  rest("GET", "availabilities/_firstdate", "anyone", {}, (call) => {
    const first = firstFree(call);
    return ok(first ? { start_date: first.start, formatted_start_date: call.clinic.date(first.start) } : {});
  }),

  rest("GET", "resources/_workingtime", "anyone", { accepts: criteriaFields }, ({ clinic, data }) => {
    const day = clinic.parseDate(text(data.start_date));
    const weekdays = day === undefined ? [0, 1, 2, 3, 4, 5, 6] : [Math.floor(day / DAY + 4) % 7];
    const hours = fittingOffers(clinic, data, false).flatMap(({ doctor, area }) =>
      weekdays.flatMap((weekday) => {
        const own = doctor.week[weekday];
        return own?.[0] === area.areaid ? [own] : [];
      }),
    );
    return ok(
      hours.length
        ? {
            dayStart: Math.min(...hours.map(([, from]) => from)) * 60,
            dayEnd: Math.max(...hours.map(([, , to]) => to)) * 60,
          }
        : { dayStart: 1440, dayEnd: 0 },
    );
  }),

  rest("POST", "activities/:id/_apprequest", "signedIn", { accepts: requestFields }, ({ clinic, path, data }) => {
    if (!catalogue(clinic).activities.some((one) => one.activityid === path.id)) {
      throw refusal("We could not find this service.");
    }
    const cancels = text(data.request_type) === "cancel_request";
    if (!cancels && !people(clinic).has(text(data.requested_for_userid))) {
      throw refusal("Please choose whom the request is for.");
    }
    const id = clinic.newId();
    callBackRequests(clinic).set(id, { ...data, activityid: path.id });
    return ok(id, { msg: cancels ? "The clinic has received your request." : "We will call you back." });
  }),

  // Patients whom the clinic does not know well enough to book online write to it instead; they send a bare list.
  rest("POST", "users/_untrustablemail", "signedIn", { accepts: "*" }, ({ clinic, data, person }) => {
    const wishes = list(data).filter(isRecord);
    if (!wishes.length) throw refusal("Please choose at least one time.");
    callBackRequests(clinic).set(clinic.newId(), { requested_for_userid: person.id, wishes });
    return ok(undefined, { msg: "The clinic has received your request and will call you." });
  }),
];
