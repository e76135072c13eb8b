import { type Id, itemsOf, type ListReturn, type ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { WindowValues } from "../../core/memory/remembered.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { answerOrNothing, checked } from "../../core/requests/certain-answer.ts";
import type { RequestData, RequestMethod, RequestOptions } from "../../core/requests/request-types.ts";
import { certain } from "../../core/requests/requests.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { readReservation } from "../../records/reservation-requests.ts";
import { type UserFields, withClinicsBirthday } from "../../records/user-fields.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import type { Availability } from "../../visit/slot.ts";

/** What is sent for one chosen slot. */
export type ReservationRequest = Record<string, unknown>;

export interface BookedReservation extends ReservationFields {
  msg?: string;
  payment_expiration_from_start_time?: unknown;
  owner_name?: string;
}

export interface InsertAnswer extends ResponseEnvelope<unknown> {
  resid?: Id;
  warnings?: string;
  sincro_on?: number | string;
  additional_return?: {
    reservations?: Record<string, BookedReservation | undefined>;
    checkin?: WindowValues["last_reservation_added_checkin_configs"];
    kiv_configurations?: WindowValues["last_reservation_added_kiv_configurations"];
  };
  /** Of a booking of several appointments: the ids by `client_availabilityid`. */
  client_return?: Record<string, Id | undefined>;
}

const sending = (method: RequestMethod, data?: RequestData) => ({ options: { method }, data });
const unseen = { loading: { enabled: false } };

type Heard = Pick<RequestOptions, "outcome" | "onWithheld">;

/** Nothing when it is unknown what has become of the booking. */
export const postReservation = (
  KIV: Kiv,
  request: ReservationRequest,
  heard: Heard,
): Promise<InsertAnswer | undefined> =>
  answerOrNothing(KIV, {
    ...heard,
    searchPath: wholeNumber(request.reserved) === 1 ? "reserved" : "reservations",
    ajax: sending("POST", request),
  }) as Promise<InsertAnswer | undefined>;

export const postReservations = (
  KIV: Kiv,
  availabilities: ReservationRequest[],
  heard: Heard,
): Promise<InsertAnswer | undefined> =>
  answerOrNothing(KIV, {
    ...heard,
    searchPath: "reservations",
    ajax: sending("POST", { availabilities }),
  }) as Promise<InsertAnswer | undefined>;

/** A patient's appointments of one day, fresh from the platform; nothing when it cannot be asked. */
export async function findReservations(
  KIV: Kiv,
  userid: Id | undefined,
  date: string,
): Promise<BookedReservation[] | undefined> {
  const received = await answerOrNothing(KIV, {
    searchPath: "reservations",
    querystring: { userid, start_date: date, end_date: date },
    ajax: { options: { method: "GET", nocache: 1 } },
  });
  const answer = received && checked(KIV, received);
  if (answer?.result !== "OK") return undefined;
  return itemsOf(answer.return as ListReturn<BookedReservation> | undefined);
}

export const uploadDocument = (KIV: Kiv, document: RequestData, resid: Id): Promise<ResponseEnvelope | undefined> =>
  answerOrNothing(KIV, {
    searchPath: `reservations/${pathSegment(resid)}/downloads`,
    ajax: { ...sending("POST", document), headers: { "Content-Type": "application/x-www-form-urlencoded" } },
  });

const getFresh = (KIV: Kiv, searchPath: string) =>
  answerOrNothing(KIV, { searchPath, ajax: { options: { method: "GET", nocache: 1 } } });

/** How many files an appointment has; nothing when the platform cannot tell. */
export async function countDocuments(KIV: Kiv, resid: Id): Promise<number | undefined> {
  const answer = await getFresh(KIV, `reservations/${pathSegment(resid)}/downloads`);
  return answer?.result === "OK" ? itemsOf(answer.return as ListReturn<unknown> | undefined).length : undefined;
}

/**
 * The patient's record as it is now; nothing when the platform cannot or will not tell. An exception, which the patient
 * has been told of, ends in a `HandledException`.
 */
export async function getPatientRecord(KIV: Kiv, id: Id): Promise<UserFields | undefined> {
  const received = await getFresh(KIV, `users/${pathSegment(id)}`);
  const answer = received && KIV.checkAjaxResponse(received);
  return answer?.result === "OK" ? withClinicsBirthday(answer.return as UserFields) : undefined;
}

/** Asked for again and again after a booking, so that an exception is no news for the patient. */
export async function getBookedReservation(KIV: Kiv, resid: Id): Promise<BookedReservation | undefined> {
  const answer = await readReservation(KIV, resid);
  return answer?.result === "OK" ? answer.return : undefined;
}

/** Answers to the clinic's questions that came with a link to this booking. */
export const getBookingRequest = (KIV: Kiv, id: Id): Promise<ResponseEnvelope<Record<string, unknown>>> =>
  KIV.ajaxRest({
    searchPath: `booking_requests/${pathSegment(id)}`,
    ajax: sending("GET"),
    ...unseen,
    bypassCheckResponse: true,
  });

export interface LeadContact {
  contact_fullname?: string;
  contact_phone?: string;
}

/** A caller whom the front desk has noted down. Rejects with the id and, where there is one, the failure. */
export async function getLeadContact(KIV: Kiv, id: Id): Promise<LeadContact> {
  const answer = await KIV.ajaxRest<LeadContact>({
    searchPath: `lead_contacts/${pathSegment(id)}`,
    ajax: sending("GET"),
    ...unseen,
    preventThrowException: true,
  }).catch((error): Promise<never> => Promise.reject({ payload: id, error }));
  return answer.result === "OK" ? (answer.return ?? {}) : Promise.reject({ payload: id, error: undefined });
}

/** Asks what a coupon makes of a slot. Nothing when the platform could not be asked. */
export const checkCoupon = (KIV: Kiv, data: RequestData, outcome: Outcome) =>
  answerOrNothing(KIV, { searchPath: "coupons/_validate", ajax: sending("POST", data), outcome }) as Promise<
    ResponseEnvelope<Partial<Availability>> | undefined
  >;

/** Tells the clinic which slots a patient would like to have who may not book them. */
export const sendUntrustableMail = (KIV: Kiv, slots: readonly object[], outcome: Outcome): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({
    searchPath: "users/_untrustablemail",
    ajax: sending("POST", { ...slots }),
    ...certain,
    outcome,
  });
