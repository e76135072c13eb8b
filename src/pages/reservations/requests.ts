import type { Kiv } from "../../core/kiv.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import type { Id, NumericValue, ResponseEnvelope } from "../../core/platform-data.ts";
import type { RequestMethod } from "../../core/requests/request-types.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../core/requests/requests.ts";
import type { CheckinConfiguration } from "../../records/checkin-code.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import {
  ReservationFilter,
  type ReservationFilterFields,
  type ReservationQuery,
} from "../../records/reservation-filter.ts";
import { replaceReservationById, updateReservation } from "../../records/reservation-requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { isPortalFamilySelectorVisible } from "./list-user.ts";

/** Settings by clinic. The key is the clinic's database name. */
export type SettingsByClinic<Settings> = Record<string, Settings | undefined>;

export interface AppointmentSettings {
  /** The patient can confirm from this many hours before the start. */
  confirmable_time_frame?: NumericValue;
}

/** Settings that the platform sends together with a list of appointments. */
export interface ReceivedClinicSettings {
  kiv_configurations?: SettingsByClinic<AppointmentSettings>;
  checkin_reservation_additional_fields_configurations_by_instance?: SettingsByClinic<CheckinConfiguration>;
}

export type ListQuery = Partial<ReservationFilterFields> & { exclude_relatives?: 1; return_documents_number?: true };

const createRequestOptions = (method: RequestMethod, data: Record<string, unknown>) => ({
  ajax: { options: { method }, data },
});

/**
 * Returns the query for all appointments of a patient: upcoming, past and cancelled. Includes family members, except on
 * pages where the user selects one person.
 */
export function getListQuery(KIV: Kiv, userid: Id | null): ListQuery {
  const query: ReservationQuery = {};
  const filter = new ReservationFilter();
  filter.formatDefaultParams(KIV, query);
  return {
    ...filter.load(query).getFiltersToSearch(KIV),
    userid: userid ?? undefined,
    return_documents_number: true,
    ...(isPortalFamilySelectorVisible(KIV) && { exclude_relatives: 1 }),
  };
}

/**
 * Fetches the current state of an appointment that is being paid, in the background and without using the cache.
 * Platforms need not return other appointments alone. Returns undefined if the request fails.
 */
export async function fetchReservationInPayment(
  KIV: Kiv,
  resid: Id,
  userid?: Id | null,
): Promise<ReservationFields | undefined> {
  const response = await KIV.ajaxRest<ReservationFields & { results?: ReservationFields }>({
    searchPath: `reservations/${encodePathSegment(resid)}`,
    querystring: empty(userid) ? {} : { userid },
    ajax: { options: { method: "GET", nocache: 1 } },
    background: true,
  }).catch(() => undefined);
  return response?.result === "OK" ? (response.return?.results ?? response.return) : undefined;
}

export const confirmReservation = (
  KIV: Kiv,
  reservation: ReservationFields,
  requestContext: RequestContext,
): Promise<ResponseEnvelope> =>
  updateReservation(KIV, reservation, { confirm_reservation: 1 }, { ...ALWAYS_SETTLE_OPTIONS, requestContext });

export const replaceReservation = (
  KIV: Kiv,
  resid: Id,
  replacedResid: Id,
  requestContext: RequestContext,
): Promise<ResponseEnvelope> =>
  replaceReservationById(KIV, resid, replacedResid, { ...ALWAYS_SETTLE_OPTIONS, requestContext });

/** Sends the patient's request to cancel an appointment that only the clinic can cancel. The response may be empty. */
export const requestCancellationByClinic = (
  KIV: Kiv,
  { activityid, resid }: ReservationFields,
  requestContext: RequestContext,
): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({
    searchPath: `activities/${encodePathSegment(activityid)}/_apprequest`,
    ...createRequestOptions("POST", { request_type: "cancel_request", resid }),
    loading: { enabled: true },
    acceptsEmptyResponse: true,
    ...ALWAYS_SETTLE_OPTIONS,
    requestContext,
  });
