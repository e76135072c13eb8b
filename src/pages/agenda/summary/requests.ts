import type { Id, ListReturn, ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import type { RequestData, RequestMethod, RequestOptions } from "../../../core/requests/request-types.ts";
import { certain } from "../../../core/requests/requests.ts";
import { ReservationFilter } from "../../../records/reservation-filter.ts";
import { fetchReservations } from "../../../records/reservation-requests.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import type { Observation } from "./note.ts";

const background = { background: true } as const;

const send = <Value = unknown>(
  KIV: Kiv,
  method: RequestMethod,
  searchPath: string,
  data?: RequestData,
  options: RequestOptions = certain,
): Promise<ResponseEnvelope<Value>> =>
  KIV.ajaxRest<Value>({ ...options, searchPath, ajax: { options: { method }, ...(data && { data }) } });

/** One of them, unless something is wrong. */
export const fetchAppointment = (KIV: Kiv, resid: Id, silent: boolean) =>
  fetchReservations(KIV, { ...new ReservationFilter().getFiltersToSearch(KIV), resid }, silent ? background : certain);

/** What is still to come for a patient, as far as the doctor sees it. */
export const fetchOthers = (KIV: Kiv, userid: Id) => {
  const wanted = { userid, exclude_relatives: 1, futureRes: true, pager_limit: 0 };
  return fetchReservations(KIV, { ...new ReservationFilter().getFiltersToSearch(KIV), ...wanted }, background);
};

export const fetchNotes = (
  KIV: Kiv,
  resid: Id,
  memberid: Id | null,
  silent: boolean,
): Promise<ResponseEnvelope<ListReturn<Observation>>> =>
  KIV.ajaxRest({
    ...(silent ? background : certain),
    searchPath: "observations",
    querystring: { resid, memberid },
    ajax: { options: { method: "GET" } },
  });

export const createNote = (KIV: Kiv, resid: Id, memberid: Id | null, body: string, outcome: Outcome) =>
  send<Observation>(KIV, "POST", "observations", { resid, memberid, body }, { ...certain, outcome });
export const changeNote = (KIV: Kiv, id: Id, body: string, outcome: Outcome) =>
  send<Observation>(KIV, "PUT", `observations/${pathSegment(id)}`, { body }, { ...certain, outcome });
export const removeNote = (KIV: Kiv, id: Id, outcome: Outcome) =>
  send<Pick<Observation, "observationid">>(KIV, "DELETE", `observations/${pathSegment(id)}`, undefined, {
    ...certain,
    outcome,
  });

export const sendMessage = (
  KIV: Kiv,
  resid: Id,
  message: { reason: string; media: string; address?: string },
  outcome: Outcome,
) => send(KIV, "POST", `reservations/${pathSegment(resid)}/_sendmessage`, message, { ...certain, outcome });

/** `resid` is asked for by one service only. */
export const requestPrescriptionToken = (KIV: Kiv, resourceid: Id, resid?: Id) =>
  send<{ token: string }>(
    KIV,
    "POST",
    `resources/${pathSegment(resourceid)}/prescriptions/_token`,
    resid === undefined ? {} : { resid },
  );

export const storePrescription = (KIV: Kiv, resourceid: Id, prescription: Id, data: { resid: Id; token: string }) =>
  send(KIV, "POST", `resources/${pathSegment(resourceid)}/prescriptions/${pathSegment(prescription)}/_upload`, data);

/** The caller examines the answer, since a prescription that was never stored is no failure. */
export const removePrescription = (KIV: Kiv, resourceid: Id, prescription: Id, data: { resid: Id; token: string }) =>
  send(KIV, "DELETE", `resources/${pathSegment(resourceid)}/prescriptions/${pathSegment(prescription)}`, data, {
    bypassCheckResponse: true,
    handlesNoAnswer: true,
  });

export const requestHealthRecordAddress = (KIV: Kiv, resourceid: Id, memberid: Id) =>
  send<{ redirection_url: string }>(KIV, "POST", `resources/${pathSegment(resourceid)}/ehr/_getredirectionurl`, {
    memberid,
  });
