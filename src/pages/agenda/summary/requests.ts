/*
 * Builds the requests of the appointment page: reading appointments and notes, and writing notes,
 * messages and prescriptions. Appointment lists go through the shared `fetchReservations`, and
 * everything else ends in `KIV.ajaxRest`, mostly by way of `send`. Silent reads use the background
 * options, while requests that the doctor waits for mostly use `ALWAYS_SETTLE_OPTIONS`. Nothing is
 * stored or repeated here, so callers must judge the response and decide what a lost one means.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { RequestContext } from "../../../core/page/request-context.ts";
import type { Id, ResponseEnvelope, ResponseList } from "../../../core/platform-data.ts";
import type { RequestData, RequestMethod, RequestOptions } from "../../../core/requests/request-types.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../../core/requests/requests.ts";
import { ReservationFilter } from "../../../records/reservation-filter.ts";
import { fetchReservations } from "../../../records/reservation-requests.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import type { Observation } from "./note.ts";

/**
 * Shared by the silent refreshes and by the upcoming appointments, which are fetched this way
 * whoever asks.
 */
const BACKGROUND_OPTIONS = { background: true } as const;

/**
 * Passing `options` replaces the default instead of adding to it, so a caller that wants both must
 * spread `ALWAYS_SETTLE_OPTIONS` itself. Without `data` the request has no data field, but an
 * empty object is still sent as data.
 */
const send = <Value = unknown>(
  KIV: Kiv,
  method: RequestMethod,
  searchPath: string,
  data?: RequestData,
  options: RequestOptions = ALWAYS_SETTLE_OPTIONS,
): Promise<ResponseEnvelope<Value>> =>
  KIV.ajaxRest<Value>({ ...options, searchPath, ajax: { options: { method }, ...(data && { data }) } });

/** Fetches the appointment as a list, which normally contains exactly one record. */
export const fetchAppointment = (KIV: Kiv, resid: Id, silent: boolean) =>
  fetchReservations(
    KIV,
    { ...new ReservationFilter().getFiltersToSearch(KIV), resid, return_documents_number: true },
    silent ? BACKGROUND_OPTIONS : ALWAYS_SETTLE_OPTIONS,
  );

/** Fetches the patient's upcoming appointments that the doctor may see. */
export const fetchUpcomingReservations = (KIV: Kiv, userid: Id) => {
  // These filters are spread after the general ones, so they win where both set the same field.
  const filters = { userid, exclude_relatives: 1, futureRes: true, pager_limit: 0 };
  return fetchReservations(KIV, { ...new ReservationFilter().getFiltersToSearch(KIV), ...filters }, BACKGROUND_OPTIONS);
};

/**
 * `memberid` is null until the store has received the patient's id, so the appointment should be
 * received before its notes are requested.
 */
export const fetchNotes = (
  KIV: Kiv,
  resid: Id,
  memberid: Id | null,
  silent: boolean,
): Promise<ResponseEnvelope<ResponseList<Observation>>> =>
  KIV.ajaxRest({
    ...(silent ? BACKGROUND_OPTIONS : ALWAYS_SETTLE_OPTIONS),
    searchPath: "observations",
    querystring: { resid, memberid },
    ajax: { options: { method: "GET" } },
  });

/**
 * Each successful call creates another note. After a lost response, read the notes before calling
 * this again, or the note may exist twice.
 */
export const createNote = (KIV: Kiv, resid: Id, memberid: Id | null, body: string, requestContext: RequestContext) =>
  send<Observation>(
    KIV,
    "POST",
    "observations",
    { resid, memberid, body },
    { ...ALWAYS_SETTLE_OPTIONS, requestContext },
  );
/**
 * Sends only the new text and not the text it was based on. Whether a colleague has changed the
 * note meanwhile must therefore be checked before the call.
 */
export const updateNote = (KIV: Kiv, id: Id, body: string, requestContext: RequestContext) =>
  send<Observation>(
    KIV,
    "PUT",
    `observations/${encodePathSegment(id)}`,
    { body },
    { ...ALWAYS_SETTLE_OPTIONS, requestContext },
  );
/**
 * `undefined` fills the place of `data`, so that the options reach the last parameter and the
 * request carries no data.
 */
export const deleteNote = (KIV: Kiv, id: Id, requestContext: RequestContext) =>
  send<Pick<Observation, "observationid">>(KIV, "DELETE", `observations/${encodePathSegment(id)}`, undefined, {
    ...ALWAYS_SETTLE_OPTIONS,
    requestContext,
  });

/**
 * `address` is meant for a recipient that was typed in. The caller leaves the field out, instead
 * of sending it empty, if there is none.
 */
export const sendMessage = (
  KIV: Kiv,
  resid: Id,
  message: { reason: string; media: string; address?: string },
  requestContext: RequestContext,
) =>
  send(KIV, "POST", `reservations/${encodePathSegment(resid)}/_sendmessage`, message, {
    ...ALWAYS_SETTLE_OPTIONS,
    requestContext,
  });

/**
 * Requests a token for the prescription service. For Osigu, the token is the doctor's licence number. For Nexodata, it
 * is the URL of the service's page, and `resid` is required.
 */
export const requestPrescriptionToken = (KIV: Kiv, resourceid: Id, resid?: Id) =>
  send<{ token: string }>(
    KIV,
    "POST",
    `resources/${encodePathSegment(resourceid)}/prescriptions/_token`,
    resid === undefined ? {} : { resid },
  );

/**
 * Keeps the default options of `send`, unlike `deletePrescription`, whose own options replace
 * them.
 */
export const savePrescription = (KIV: Kiv, resourceid: Id, prescription: Id, data: { resid: Id; token: string }) =>
  send(
    KIV,
    "POST",
    `resources/${encodePathSegment(resourceid)}/prescriptions/${encodePathSegment(prescription)}/_upload`,
    data,
  );

/**
 * Deletes the prescription from the appointment's documents. The caller checks the response, because the platform also
 * reports an error for a prescription that was never saved.
 */
export const deletePrescription = (KIV: Kiv, resourceid: Id, prescription: Id, data: { resid: Id; token: string }) =>
  send(
    KIV,
    "DELETE",
    `resources/${encodePathSegment(resourceid)}/prescriptions/${encodePathSegment(prescription)}`,
    data,
    {
      bypassCheckResponse: true,
      handlesNoResponse: true,
    },
  );

/**
 * Needs a known patient: `memberid` may not be null here, although the note requests accept that.
 */
export const requestHealthRecordUrl = (KIV: Kiv, resourceid: Id, memberid: Id) =>
  send<{ redirection_url: string }>(KIV, "POST", `resources/${encodePathSegment(resourceid)}/ehr/_getredirectionurl`, {
    memberid,
  });
