import { catalogue } from "../demo/catalogue.ts";
import { people } from "../demo/people.ts";
import { defineClinicState } from "../kernel/clinic.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { type Fields, isRecord, toItemList, toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { parseUploadedFile } from "./uploads.ts";

/** Requests that patients have sent to the clinic, by id. */
export const requestsToClinic = defineClinicState(() => new Map<string, Fields>());

const requestFields =
  "insuranceid areaid activityid activityTitle typologyTitle areaTitle areaAddress areaRegion areaProvince resourceid resourceName requested_for_userid activityTags prescription_code prescription_doctor prescription_priority prescription_summary from_fallback communication_phone communication_email email phone custom_0 custom_1 custom_2 custom_3 custom_4 insuranceTitle originInsuranceTitle kivBookability kivBookabilityOptions res_custom_policy app_request_url price request_type resid";

const patientAnswersByWebsiteRequest: Record<string, Fields> = {
  "demo-request": { custom_0: "Yes", custom_1: "Allergic to penicillin" },
  "demo-request-2": { custom_0: "No", custom_1: "Takes blood thinners" },
};

export const requestToClinicEndpoints: Endpoint[] = [
  rest("POST", "activities/:id/_apprequest", "signedIn", { accepts: requestFields }, ({ clinic, path, data }) => {
    if (!catalogue(clinic).activities.some((activity) => activity.activityid === path.id)) {
      throw refusal("We could not find this service.");
    }
    const isCancellation = toText(data.request_type) === "cancel_request";
    if (!isCancellation && !people(clinic).has(toText(data.requested_for_userid))) {
      throw refusal("Please choose whom the request is for.");
    }
    const id = clinic.newId();
    requestsToClinic(clinic).set(id, { ...data, activityid: path.id });
    return ok(id, { msg: isCancellation ? "The clinic has received your request." : "We will call you back." });
  }),

  // Saves the slots that a patient would like, so that the clinic can call the patient. Patients below the clinic's
  // trust threshold use this for services that they cannot book. The request body is a list, not an object.
  rest("POST", "users/_untrustablemail", "signedIn", { accepts: "*" }, ({ clinic, data, person }) => {
    const requestedSlots = toItemList(data).filter(isRecord);
    if (!requestedSlots.length) throw refusal("Please choose at least one time.");
    requestsToClinic(clinic).set(clinic.newId(), { requested_for_userid: person.id, wishes: requestedSlots });
    return ok(undefined, { msg: "The clinic has received your request and will call you." });
  }),

  rest(
    "POST",
    "apprequest/:id/downloads",
    "signedIn",
    { accepts: "filename content type custom_field" },
    ({ clinic, data, path }) => {
      const request = requestsToClinic(clinic).get(path.id ?? "");
      if (!request) throw refusal("We could not find this request.");
      request.documents = [...toItemList(request.documents), parseUploadedFile(data)];
      return ok();
    },
  ),

  // Returns the booking answers that a patient has already given on the clinic's website.
  rest("GET", "booking_requests/:id", "signedIn", {}, ({ path }) => {
    const answers = patientAnswersByWebsiteRequest[path.id ?? ""];
    if (!answers) throw refusal("This request has expired.");
    return ok(answers);
  }),

  /**
   * Returns the name of somebody who has phoned the front desk. The name of a known patient is empty, because the app
   * loads the patient's record.
   */
  rest("GET", "lead_contacts/:id", "backOffice", {}, ({ clinic, path }) => {
    if (path.id === "demo-caller") return ok({ contact_fullname: "Karin Moser", contact_phone: "" });
    if (!people(clinic).has(path.id ?? "")) throw refusal("We do not know this caller.");
    return ok({ contact_fullname: "", contact_phone: "" });
  }),
];
