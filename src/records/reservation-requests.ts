import type { Id, ListReturn, ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Outcome } from "../core/page/outcome.ts";
import type { RequestData, RequestMethod, RequestOptions } from "../core/requests/request-types.ts";
import { certain } from "../core/requests/requests.ts";
import { empty } from "../utilities/emptiness.ts";
import { wholeNumber } from "../utilities/numbers.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import type { Reservations } from "./reservation.ts";
import type { ReservationFields } from "./reservation-fields.ts";

/** Single requests about appointments. Each resolves with the platform's answer, also with a refusal. */

export interface CancellationReason {
  value: Id;
  label: string;
}

type Data = ReservationFields & RequestData;
export type ChangeOptions = Pick<RequestOptions, "preventThrowException" | "handlesNoAnswer" | "outcome">;

const sending = (method: RequestMethod, data?: RequestData) => ({ options: { method }, data });

/** An appointment that the platform knows only through the clinic's system has a collection of its own. */
const collectionOf = ({ reserved }: Data) => (wholeNumber(reserved) === 1 ? "reserved" : "reservations");

const withPatient = (userid: Id | null | undefined, query: RequestData): RequestData => ({
  ...query,
  ...(!empty(userid) && { userid }),
});

export const createReservation = (KIV: Kiv, data: Data): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({ searchPath: collectionOf(data), ajax: sending("POST", data) });

/** `reservation` is the appointment as it stands; a new time among the data may belong to the other collection. */
export const updateReservation = (
  KIV: Kiv,
  reservation: ReservationFields,
  data: Data,
  options: ChangeOptions = {},
): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({ ...options, searchPath: reservationPath(reservation), ajax: sending("PUT", data) });

/** The first appointment takes the place of the second. */
export const replaceReservationById = (
  KIV: Kiv,
  resid: Id,
  replaceable_resid: Id,
  options: ChangeOptions = {},
): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({
    ...options,
    searchPath: `reservations/${pathSegment(resid)}/_replace`,
    ajax: sending("PUT", { replaceable_resid }),
  });

/** Where an appointment is changed and cancelled. */
export const reservationPath = ({ reserved, reserved_legacyid, resid }: ReservationFields): string =>
  wholeNumber(reserved) === 1 ? `reserved/${pathSegment(reserved_legacyid)}` : `reservations/${pathSegment(resid)}`;

/** Cancels this appointment alone, also where it belongs to a set. */
export const deleteReservation = (
  KIV: Kiv,
  reservation: ReservationFields,
  options: ChangeOptions = {},
): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({ ...options, searchPath: reservationPath(reservation), ajax: sending("DELETE") });

export const getReservationById = (
  KIV: Kiv,
  resid: Id,
  userid?: Id | null,
  query: RequestData = {},
): Promise<ResponseEnvelope<ReservationFields>> =>
  KIV.ajaxRest({
    searchPath: `reservations/${pathSegment(resid)}`,
    querystring: withPatient(userid, query),
    ajax: sending("GET"),
  });

export const searchReservations = (
  KIV: Kiv,
  userid?: Id | null,
  query: RequestData = {},
): Promise<ResponseEnvelope<ListReturn<ReservationFields>>> =>
  KIV.ajaxRest({ searchPath: "reservations", querystring: withPatient(userid, query), ajax: sending("GET") });

interface ReservationList {
  answer: ResponseEnvelope & { additional_data?: object };
  reservations: ReservationFields[];
  /** The same appointments as records. */
  list: Reservations;
}

/** The list of appointments for patients and staff alike. Rejects after an exception, of which the person has heard. */
export async function fetchReservations(
  KIV: Kiv,
  querystring: RequestData,
  options: RequestOptions = certain,
): Promise<ReservationList> {
  const list = KIV.request("reservation:entities:new");
  const answer = await list.fetch(KIV, { ...options, querystring });
  return { answer, reservations: list.toJSON(), list };
}

export function cancelReservation(
  KIV: Kiv,
  fields: ReservationFields,
  reason?: Id | null,
  outcome?: Outcome,
): Promise<ResponseEnvelope> {
  return KIV.request("reservation:entity:new")
    .set(fields)
    .cancel(reason, { ...certain, outcome });
}

/** The appointment as it is at this moment, asked behind the page unless told otherwise; nothing after an exception. */
export async function readReservation(
  KIV: Kiv,
  resid: Id,
  options: RequestOptions = { background: true },
): Promise<ResponseEnvelope<ReservationFields> | undefined> {
  const answer = await KIV.ajaxRest<ReservationFields & { results?: ReservationFields }>({
    searchPath: `reservations/${pathSegment(resid)}`,
    ajax: { options: { method: "GET", nocache: 1 } },
    ...options,
  }).catch(() => undefined);
  // The very same answer: what is known of its request goes with it.
  return answer && Object.assign(answer, { return: answer.return?.results ?? answer.return });
}

/** The reasons are the same for everybody, so the request names no session. */
export const getCancellationReasons = (KIV: Kiv): Promise<ResponseEnvelope<CancellationReason[]>> =>
  KIV.ajaxRest({ searchPath: "reservations/_cancellation_reasons", ajax: sending("GET"), background: true }, false);

/** Holds a free slot while its booking is being completed. */
export const lockAvailability = (KIV: Kiv, slot: RequestData): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({
    searchPath: "availabilities/_lock",
    ajax: sending("POST", slot),
    loading: { enabled: true },
    preventThrowException: true,
  });

/** Rejects once the patient has been told of an exception; a missing answer is for the caller to speak of. */
export const setReservationPaymentTimeout = (KIV: Kiv, resid: Id): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({
    searchPath: `reservations/${pathSegment(resid)}/_payment_timeout`,
    ajax: sending("PUT"),
    ...certain,
  });

/** The caller examines the answer, exceptions included. */
export const uploadReservationDocument = (
  KIV: Kiv,
  document: RequestData | FormData,
  resid: Id,
  outcome?: ChangeOptions["outcome"],
): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({
    outcome,
    searchPath: `reservations/${pathSegment(resid)}/downloads`,
    ajax: {
      options: { method: "POST" },
      data: document,
      headers: { "Content-Type": "application/x-www-form-urlencoded" },
    },
    bypassCheckResponse: true,
    handlesNoAnswer: true,
  });
