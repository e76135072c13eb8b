/*
 * Turns the booking state into the requests for the chosen slots, keyed by slot id. Each request
 * merges fields of the slot, the form values for that slot, fields shared by the whole booking and
 * the id of the search for the slot's area. A single appointment also gets payment, waiting list
 * and prescription fields, whereas a multiple booking gets activity ids instead. Nothing is sent
 * from here, and the state is only read.
 */
import { appConstants } from "../../core/app-constants.ts";
import type { Kiv } from "../../core/kiv.ts";
import { noAreaRequestKey } from "../../scheduling/search-requests.ts";
import { type Availability, getSlotFieldsToSend } from "../../scheduling/slot.ts";
import {
  type AvailabilitiesState,
  type BookingData,
  bookingFormFieldNames,
  findChosenSlotInDraft,
  getAreaSearchResults,
  getSearchedInsuranceId,
} from "../../scheduling/store/index.ts";
import { isExternalPayment } from "../../services/instance.ts";
import { getWebsiteRequestOfBooking } from "../../staff/website-request.ts";
import { empty } from "../../utilities/emptiness.ts";
import { normalizePhone } from "../../utilities/person-data.ts";
import { omitMissingFields } from "../../utilities/record-keys.ts";
import type { ReservationRequest } from "./requests.ts";
import {
  acceptsPrescriptionCodes,
  getSearchedPrescription,
  isOtherPatientsPrescription,
  isPaymentCompulsory,
} from "./rules.ts";

const { CUSTOM_FIELD_CONSENT, CUSTOM_FIELD_UPLOAD } = appConstants;

/**
 * `id` selects the slot's own custom fields and note. The fields in `bookingFormFieldNames` are
 * shared, so they are the same in the request of each slot.
 */
function getFormValues({ config }: Kiv, bookingData: BookingData, id: string): ReservationRequest {
  const values: ReservationRequest = {};
  for (const name of bookingFormFieldNames) {
    const field = bookingData[name];
    // Sends "" for an unticked checkbox, because `false` would arrive as the text "false".
    if (field) values[name] = name === "waiting_list" && empty(field.data) ? "" : field.data;
  }
  const { communication_phone: phone } = values;
  if (phone) values.communication_phone = normalizePhone(String(phone), config.getInstanceConfig("defaultPrefix"));
  for (const [key, { type, data }] of Object.entries(bookingData.customFields?.[id] ?? {})) {
    // Files are uploaded later, because they need an existing appointment.
    if (type !== CUSTOM_FIELD_UPLOAD) values[key] = type === CUSTOM_FIELD_CONSENT ? (empty(data) ? "0" : "1") : data;
  }
  // If the form has notes but none for this slot, the request carries "". Without any notes in the
  // form, the key is not set at all.
  if (bookingData.summary) values.summary = bookingData.summary[id]?.data ?? "";
  return values;
}

/**
 * Returns the searched prescription. If the form has a field for the code, the code in that field replaces the searched
 * one. If that field is empty, no prescription is sent.
 */
function getPrescriptionFieldsToSend(KIV: Kiv, slot: Availability, { prescription_code: field }: BookingData) {
  const searchedFields = getSearchedPrescription(KIV, [slot]);
  if (!field) return searchedFields;
  // Only the code is replaced, so an identity number from the search stays. With "A1" and a
  // `user_idnumber` from the search and "B2" in the field, "B2" is sent with that same
  // `user_idnumber`.
  return empty(field.data) ? {} : { ...searchedFields, prescription_code: field.data };
}

/** Fields that are only sent for a single appointment. */
function buildSingleRequestExtras(KIV: Kiv, slot: Availability, state: AvailabilitiesState): ReservationRequest {
  const { bookingData, bookingMode } = state;
  const { RES_PENDING_PAYMENT, RES_TO_APPROVE } = KIV.constants;
  const paysNow = bookingMode === "PAY";
  const { booking_requestid } = getWebsiteRequestOfBooking(KIV);
  // A condition that fails spreads `false`, which adds no key. `isExternalPayment` is the
  // exception and is present even when false.
  return {
    ...(!empty(bookingData.waiting_list?.data) && { waiting_list: slot.machid }),
    ...(paysNow && { payment_status: RES_PENDING_PAYMENT }),
    ...(paysNow && isPaymentCompulsory(slot) && { is_pending: RES_TO_APPROVE }),
    isExternalPayment: paysNow && isExternalPayment(KIV, slot.payment_method ?? "", true),
    ...(!empty(booking_requestid) && { booking_requestid }),
    ...(acceptsPrescriptionCodes(slot) &&
      !isOtherPatientsPrescription(KIV, state) &&
      getPrescriptionFieldsToSend(KIV, slot, bookingData)),
  };
}

/** Creates one request for each chosen slot, by the slot's `client_availabilityid`. */
export function buildReservationRequests(KIV: Kiv, state: AvailabilitiesState): Record<string, ReservationRequest> {
  const { selectedAvailabilities, bookingData, isMultiple, querystring } = state;
  const { reservation_tags } = KIV.querystring;
  const { lead_id } = getWebsiteRequestOfBooking(KIV);
  const areaResults = getAreaSearchResults(state);
  const commonFields = {
    userid: bookingData.userid,
    kiv_original_searched_insurance: getSearchedInsuranceId(state.availabilities) || "",
    kiv_insurance_comparison_flow: findChosenSlotInDraft(KIV, state.id)?.comparisonFlow,
    ...(!empty(reservation_tags) && { tags: reservation_tags }),
    ...(!empty(lead_id) && { lead_id }),
  };
  // Slot ids must differ, because with equal keys only the last request is kept.
  return Object.fromEntries(
    selectedAvailabilities.map((slot) => {
      const id = slot.client_availabilityid ?? "";
      const { bundle_activityid } = querystring;
      const extraFields = isMultiple
        ? {
            current_activityid: KIV.config.isPortalInstance() ? slot.portal_activityid : slot.activityid,
            ...(!empty(bundle_activityid) && { bundle_activityid }),
          }
        : buildSingleRequestExtras(KIV, slot, state);
      // Falls back to the result of the search without an area if the slot's area has none of its
      // own. If both are absent, `searchid` is undefined.
      const { searchid } = areaResults[String(slot.areaid)] ?? areaResults[noAreaRequestKey] ?? {};
      // The order of the spreads matters, because later fields win, even with an undefined value.
      // `extraFields` comes last so that, for a single appointment, the slot's `machid` replaces
      // the form's own `waiting_list` value.
      return [
        id,
        omitMissingFields({
          ...getSlotFieldsToSend(slot),
          ...getFormValues(KIV, bookingData, id),
          ...commonFields,
          searchid,
          ...extraFields,
        }),
      ];
    }),
  );
}
