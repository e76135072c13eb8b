import type { Kiv } from "../../core/kiv.ts";
import { secondaryConstants } from "../../core/secondary-constants.ts";
import { isExternalPayment } from "../../services/instance.ts";
import { answeredRequest } from "../../staff/linked-request.ts";
import { empty } from "../../utilities/emptiness.ts";
import { writtenPhone } from "../../utilities/person-data.ts";
import { givenFields } from "../../utilities/record-keys.ts";
import { noAreaRequestKey } from "../../visit/search-requests.ts";
import { type Availability, bookingFieldsOf } from "../../visit/slot.ts";
import {
  type AvailabilitiesState,
  type BookingData,
  bookingFieldNames,
  getAreaSearchResults,
  recallTime,
  searchedInsurance,
} from "../../visit/store/index.ts";
import type { ReservationRequest } from "./requests.ts";
import { goesWithPrescription, isPaymentCompulsory, isPrescriptionOfOther, searchedPrescription } from "./rules.ts";

const { CUSTOM_FIELD_CONSENT, CUSTOM_FIELD_UPLOAD } = secondaryConstants;

function answers({ config }: Kiv, bookingData: BookingData, id: string): ReservationRequest {
  const given: ReservationRequest = {};
  for (const name of bookingFieldNames) {
    const field = bookingData[name];
    // An unticked box must not arrive as the text "false".
    if (field) given[name] = name === "waiting_list" && empty(field.data) ? "" : field.data;
  }
  const { communication_phone: phone } = given;
  if (phone) given.communication_phone = writtenPhone(String(phone), config.getInstanceConfig("defaultPrefix"));
  for (const [key, { type, data }] of Object.entries(bookingData.customFields?.[id] ?? {})) {
    // Files are sent once there is an appointment to send them to.
    if (type !== CUSTOM_FIELD_UPLOAD) given[key] = type === CUSTOM_FIELD_CONSENT ? (empty(data) ? "0" : "1") : data;
  }
  if (bookingData.summary) given.summary = bookingData.summary[id]?.data ?? "";
  return given;
}

/** The code stands in the form, too, where the clinic asks for it: what the patient has made of it there is booked. */
function prescriptionToBook(KIV: Kiv, slot: Availability, { prescription_code: field }: BookingData) {
  const searched = searchedPrescription(KIV, [slot]);
  if (!field) return searched;
  return empty(field.data) ? {} : { ...searched, prescription_code: field.data };
}

/** What only a booking of a single appointment sends. */
function buildSingleRequestExtras(KIV: Kiv, slot: Availability, state: AvailabilitiesState): ReservationRequest {
  const { bookingData, bookingMode } = state;
  const { RES_PENDING_PAYMENT, RES_TO_APPROVE } = KIV.constants;
  const paysNow = bookingMode === "PAY";
  const { booking_requestid } = answeredRequest(KIV);
  return {
    ...(!empty(bookingData.waiting_list?.data) && { waiting_list: slot.machid }),
    ...(paysNow && { payment_status: RES_PENDING_PAYMENT }),
    ...(paysNow && isPaymentCompulsory(slot) && { is_pending: RES_TO_APPROVE }),
    isExternalPayment: paysNow && isExternalPayment(KIV, slot.payment_method ?? "", true),
    ...(!empty(booking_requestid) && { booking_requestid }),
    ...(goesWithPrescription(slot) && !isPrescriptionOfOther(KIV, state) && prescriptionToBook(KIV, slot, bookingData)),
  };
}

/** One request for each chosen slot, by the slot's `client_availabilityid`. */
export function buildRequests(KIV: Kiv, state: AvailabilitiesState): Record<string, ReservationRequest> {
  const { selectedAvailabilities, bookingData, isMultiple, querystring } = state;
  const { reservation_tags } = KIV.querystring;
  const { lead_id } = answeredRequest(KIV);
  const areas = getAreaSearchResults(state);
  const common = {
    userid: bookingData.userid,
    kiv_original_searched_insurance: searchedInsurance(state.availabilities) || "",
    kiv_insurance_comparison_flow: recallTime(KIV, state.id)?.comparisonFlow,
    ...(!empty(reservation_tags) && { tags: reservation_tags }),
    ...(!empty(lead_id) && { lead_id }),
  };
  return Object.fromEntries(
    selectedAvailabilities.map((slot) => {
      const id = slot.client_availabilityid ?? "";
      const { bundle_activityid } = querystring;
      const own = isMultiple
        ? {
            current_activityid: KIV.config.isPortalInstance() ? slot.portal_activityid : slot.activityid,
            ...(!empty(bundle_activityid) && { bundle_activityid }),
          }
        : buildSingleRequestExtras(KIV, slot, state);
      const { searchid } = areas[String(slot.areaid)] ?? areas[noAreaRequestKey] ?? {};
      return [
        id,
        givenFields({ ...bookingFieldsOf(slot), ...answers(KIV, bookingData, id), ...common, searchid, ...own }),
      ];
    }),
  );
}
