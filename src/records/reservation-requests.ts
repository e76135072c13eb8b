import type { Kiv } from "../core/kiv.ts";
import type { RequestContext } from "../core/page/request-context.ts";
import type { Id, ResponseEnvelope, ResponseList } from "../core/platform-data.ts";
import type { RequestData, RequestMethod, RequestOptions } from "../core/requests/request-types.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../core/requests/requests.ts";
import { fetchFromReservationLists } from "../core/requests/reservation-lists.ts";
import { fetchUncheckedResponse } from "../core/requests/unchecked-response.ts";
import { empty } from "../utilities/emptiness.ts";
import { toInteger } from "../utilities/numbers.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import type { Reservations } from "./reservation.ts";
import type { ReservationFields } from "./reservation-fields.ts";

/** Requests about appointments. They do not reject if the platform refuses, so callers have to check the `result`. */

export interface CancellationReason {
  value: Id;
  label: string;
}

type ReservationRequestBody = ReservationFields & RequestData;
export type ReservationChangeOptions = Pick<
  RequestOptions,
  "preventThrowException" | "handlesNoResponse" | "requestContext"
>;

const createAjaxOptions = (method: RequestMethod, data?: RequestData) => ({ options: { method }, data });

/** Returns "reserved" for appointments that exist only in the clinic's own system, otherwise "reservations". */
const getCollectionPath = ({ reserved }: ReservationRequestBody) =>
  toInteger(reserved) === 1 ? "reserved" : "reservations";

const addPatientToQuery = (userid: Id | null | undefined, query: RequestData): RequestData => ({
  ...query,
  ...(!empty(userid) && { userid }),
});

export const createReservation = (KIV: Kiv, data: ReservationRequestBody): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({ searchPath: getCollectionPath(data), ajax: createAjaxOptions("POST", data) });

/**
 * Changes an appointment. `reservation` is the appointment before the change. It determines the path, because `data`
 * may contain another value of `reserved`.
 */
export const updateReservation = (
  KIV: Kiv,
  reservation: ReservationFields,
  data: ReservationRequestBody,
  options: ReservationChangeOptions = {},
): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({ ...options, searchPath: getReservationPath(reservation), ajax: createAjaxOptions("PUT", data) });

/** Replaces the appointment `replaceable_resid` by the appointment `resid`. */
export const replaceReservationById = (
  KIV: Kiv,
  resid: Id,
  replaceable_resid: Id,
  options: ReservationChangeOptions = {},
): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({
    ...options,
    searchPath: `reservations/${encodePathSegment(resid)}/_replace`,
    ajax: createAjaxOptions("PUT", { replaceable_resid }),
  });

/** The path for changing or cancelling an appointment. */
export const getReservationPath = ({ reserved, reserved_legacyid, resid }: ReservationFields): string =>
  toInteger(reserved) === 1
    ? `reserved/${encodePathSegment(reserved_legacyid)}`
    : `reservations/${encodePathSegment(resid)}`;

/** Cancels only this appointment, even if it belongs to a bundle. */
export const deleteReservation = (
  KIV: Kiv,
  reservation: ReservationFields,
  options: ReservationChangeOptions = {},
): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({ ...options, searchPath: getReservationPath(reservation), ajax: createAjaxOptions("DELETE") });

export const getReservationById = (
  KIV: Kiv,
  resid: Id,
  userid?: Id | null,
  query: RequestData = {},
): Promise<ResponseEnvelope<ReservationFields>> =>
  KIV.ajaxRest({
    searchPath: `reservations/${encodePathSegment(resid)}`,
    querystring: addPatientToQuery(userid, query),
    ajax: createAjaxOptions("GET"),
  });

export const searchReservations = (
  KIV: Kiv,
  userid?: Id | null,
  query: RequestData = {},
): Promise<ResponseEnvelope<ResponseList<ReservationFields>>> =>
  KIV.ajaxRest({
    searchPath: "reservations",
    querystring: addPatientToQuery(userid, query),
    ajax: createAjaxOptions("GET"),
  });

interface ReservationListResult {
  response: ResponseEnvelope & { additional_data?: object };
  reservations: ReservationFields[];
  /** The same appointments as a collection of models. */
  list: Reservations;
}

/**
 * Fetches the list of appointments for patients or staff. By default, rejects after an exception, of which the user has
 * been notified.
 */
export async function fetchReservations(
  KIV: Kiv,
  querystring: RequestData,
  options: RequestOptions = ALWAYS_SETTLE_OPTIONS,
): Promise<ReservationListResult> {
  const list = KIV.request("reservation:entities:new");
  const response = await list.fetch(KIV, { ...options, querystring });
  return { response, reservations: list.toJSON(), list };
}

export function cancelReservation(
  KIV: Kiv,
  fields: ReservationFields,
  reason?: Id | null,
  requestContext?: RequestContext,
): Promise<ResponseEnvelope> {
  return KIV.request("reservation:entity:new")
    .set(fields)
    .cancel(reason, { ...ALWAYS_SETTLE_OPTIONS, requestContext });
}

/** Fetches the current state of appointments. See `fetchFromReservationLists`. */
export const fetchUncachedReservations = fetchFromReservationLists<ReservationFields>;

/** Fetches the current state of one appointment. See `fetchFromReservationLists`. */
export const fetchUncachedReservation = async (
  KIV: Kiv,
  resid: Id,
  options?: RequestOptions,
): Promise<ResponseEnvelope<ReservationFields> | undefined> =>
  (await fetchUncachedReservations(KIV, [resid], options))[0];

/** Sends no session, because the reasons are the same for all users. */
export const getCancellationReasons = (KIV: Kiv): Promise<ResponseEnvelope<CancellationReason[]>> =>
  KIV.ajaxRest(
    { searchPath: "reservations/_cancellation_reasons", ajax: createAjaxOptions("GET"), background: true },
    false,
  );

/**
 * Locks a slot while the user completes the booking. Returns the unchecked response, or undefined if none has arrived.
 */
export const lockAvailability = (KIV: Kiv, slot: RequestData): Promise<ResponseEnvelope | undefined> =>
  fetchUncheckedResponse(KIV, {
    searchPath: "availabilities/_lock",
    ajax: createAjaxOptions("POST", slot),
    isOptional: true,
  });

/**
 * Asks the platform whether there is still time to pay for the appointment. Rejects after an exception, of which the
 * user has been notified. Without a response, the caller has to notify the user.
 */
export const setReservationPaymentTimeout = (KIV: Kiv, resid: Id): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({
    searchPath: `reservations/${encodePathSegment(resid)}/_payment_timeout`,
    ajax: createAjaxOptions("PUT"),
    ...ALWAYS_SETTLE_OPTIONS,
  });

/** Uploads a document for an appointment. The caller has to check the response, including exceptions. */
export const uploadReservationDocument = (
  KIV: Kiv,
  document: RequestData | FormData,
  resid: Id,
  requestContext?: ReservationChangeOptions["requestContext"],
): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({
    requestContext,
    searchPath: `reservations/${encodePathSegment(resid)}/downloads`,
    ajax: {
      options: { method: "POST" },
      data: document,
      headers: { "Content-Type": "application/x-www-form-urlencoded" },
    },
    bypassCheckResponse: true,
    handlesNoResponse: true,
  });
