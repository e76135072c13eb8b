import type { Kiv } from "../../core/kiv.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import { getResponseItems, type Id, type ResponseEnvelope, type ResponseList } from "../../core/platform-data.ts";
import type { RequestData, RequestMethod, RequestOptions } from "../../core/requests/request-types.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../core/requests/requests.ts";
import { checkResponseOrUndefined, fetchUncheckedResponse } from "../../core/requests/unchecked-response.ts";
import type { WindowValues } from "../../core/storage/stored-values.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { applyClinicBirthdayFormat, type UserFields } from "../../records/user-fields.ts";
import type { Availability } from "../../scheduling/slot.ts";
import { toInteger } from "../../utilities/numbers.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";

/** The fields that are sent for one chosen slot. */
export type ReservationRequest = Record<string, unknown>;

export interface BookedReservation extends ReservationFields {
  msg?: string;
  payment_expiration_from_start_time?: unknown;
  owner_name?: string;
}

export interface InsertResponse extends ResponseEnvelope<unknown> {
  resid?: Id;
  warnings?: string;
  sincro_on?: number | string;
  additional_return?: {
    reservations?: Record<string, BookedReservation | undefined>;
    checkin?: WindowValues["last_reservation_added_checkin_configs"];
    kiv_configurations?: WindowValues["last_reservation_added_kiv_configurations"];
  };
  /** The ids of the new appointments by `client_availabilityid`, if several were booked together. */
  client_return?: Record<string, Id | undefined>;
}

const createAjaxOptions = (method: RequestMethod, data?: RequestData) => ({ options: { method }, data });
const NO_LOADER = { loading: { enabled: false } };

type DiscardableRequestOptions = Pick<RequestOptions, "requestContext" | "onResponseDiscarded">;

/** Resolves with undefined if there is no response. The appointment may exist all the same. */
export const postReservation = (
  KIV: Kiv,
  request: ReservationRequest,
  contextOptions: DiscardableRequestOptions,
): Promise<InsertResponse | undefined> =>
  fetchUncheckedResponse(KIV, {
    ...contextOptions,
    searchPath: toInteger(request.reserved) === 1 ? "reserved" : "reservations",
    ajax: createAjaxOptions("POST", request),
  }) as Promise<InsertResponse | undefined>;

export const postReservations = (
  KIV: Kiv,
  availabilities: ReservationRequest[],
  contextOptions: DiscardableRequestOptions,
): Promise<InsertResponse | undefined> =>
  fetchUncheckedResponse(KIV, {
    ...contextOptions,
    searchPath: "reservations",
    ajax: createAjaxOptions("POST", { availabilities }),
  }) as Promise<InsertResponse | undefined>;

/** Fetches a patient's appointments of one day without cache. Returns undefined if that fails. */
export async function fetchReservationsOfDay(
  KIV: Kiv,
  userid: Id | undefined,
  date: string,
): Promise<BookedReservation[] | undefined> {
  const rawResponse = await fetchUncheckedResponse(KIV, {
    searchPath: "reservations",
    querystring: { userid, start_date: date, end_date: date },
    ajax: { options: { method: "GET", nocache: 1 } },
  });
  const response = rawResponse && checkResponseOrUndefined(KIV, rawResponse);
  if (response?.result !== "OK") return undefined;
  return getResponseItems(response.return as ResponseList<BookedReservation> | undefined);
}

export const uploadDocument = (KIV: Kiv, document: RequestData, resid: Id): Promise<ResponseEnvelope | undefined> =>
  fetchUncheckedResponse(KIV, {
    searchPath: `reservations/${encodePathSegment(resid)}/downloads`,
    ajax: { ...createAjaxOptions("POST", document), headers: { "Content-Type": "application/x-www-form-urlencoded" } },
  });

const fetchWithoutCache = (KIV: Kiv, searchPath: string) =>
  fetchUncheckedResponse(KIV, { searchPath, ajax: { options: { method: "GET", nocache: 1 } } });

/** Counts the files of an appointment. Returns undefined if the request fails. */
export async function fetchDocumentCount(KIV: Kiv, resid: Id): Promise<number | undefined> {
  const response = await fetchWithoutCache(KIV, `reservations/${encodePathSegment(resid)}/downloads`);
  return response?.result === "OK"
    ? getResponseItems(response.return as ResponseList<unknown> | undefined).length
    : undefined;
}

/**
 * Fetches a patient's record without cache. Returns undefined if that fails. Throws a `HandledException` if the
 * platform's exception was already shown to the user.
 */
export async function fetchPatientRecord(KIV: Kiv, id: Id): Promise<UserFields | undefined> {
  const rawResponse = await fetchWithoutCache(KIV, `users/${encodePathSegment(id)}`);
  const response = rawResponse && KIV.checkAjaxResponse(rawResponse);
  return response?.result === "OK" ? applyClinicBirthdayFormat(response.return as UserFields) : undefined;
}

/** Fetches the answers to the clinic's questions that belong to a website request. */
export const getBookingRequest = (KIV: Kiv, id: Id): Promise<ResponseEnvelope<Record<string, unknown>>> =>
  KIV.ajaxRest({
    searchPath: `booking_requests/${encodePathSegment(id)}`,
    ajax: createAjaxOptions("GET"),
    ...NO_LOADER,
    bypassCheckResponse: true,
  });

export interface LeadContact {
  contact_fullname?: string;
  contact_phone?: string;
}

/** Fetches a caller whom the front desk has saved. Rejects with the id, and with the error if there is one. */
export async function getLeadContact(KIV: Kiv, id: Id): Promise<LeadContact> {
  const response = await KIV.ajaxRest<LeadContact>({
    searchPath: `lead_contacts/${encodePathSegment(id)}`,
    ajax: createAjaxOptions("GET"),
    ...NO_LOADER,
    preventThrowException: true,
  }).catch((error): Promise<never> => Promise.reject({ payload: id, error }));
  return response.result === "OK" ? (response.return ?? {}) : Promise.reject({ payload: id, error: undefined });
}

/** Checks whether a coupon applies to a slot. Resolves with undefined if there is no response. */
export const checkCoupon = (KIV: Kiv, data: RequestData, requestContext: RequestContext) =>
  fetchUncheckedResponse(KIV, {
    searchPath: "coupons/_validate",
    ajax: createAjaxOptions("POST", data),
    requestContext,
  }) as Promise<ResponseEnvelope<Partial<Availability>> | undefined>;

/** Emails the clinic which slots a patient would like, because this patient may not book online. */
export const sendUntrustableMail = (
  KIV: Kiv,
  slots: readonly object[],
  requestContext: RequestContext,
): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({
    searchPath: "users/_untrustablemail",
    ajax: createAjaxOptions("POST", { ...slots }),
    ...ALWAYS_SETTLE_OPTIONS,
    requestContext,
  });
