import type { Digits, Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import type { RequestMethod } from "../../core/requests/request-types.ts";
import { certain } from "../../core/requests/requests.ts";
import type { CheckinConfiguration } from "../../records/checkin-code.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import {
  ReservationFilter,
  type ReservationFilterFields,
  type ReservationQuery,
} from "../../records/reservation-filter.ts";
import { replaceReservationById, updateReservation } from "../../records/reservation-requests.ts";
import { pathSegment } from "../../utilities/path-segment.ts";

/** Settings by the database name of the clinic that an appointment belongs to. */
export type ByInstance<Settings> = Record<string, Settings | undefined>;

export interface AppointmentSettings {
  /** Hours before the start from which on the patient can confirm. */
  confirmable_time_frame?: Digits;
}

/** What comes with a list of appointments. */
export interface AdditionalData {
  kiv_configurations?: ByInstance<AppointmentSettings>;
  checkin_reservation_additional_fields_configurations_by_instance?: ByInstance<CheckinConfiguration>;
}

export type ListQuery = Partial<ReservationFilterFields> & { exclude_relatives?: 1 };

const sending = (method: RequestMethod, data: Record<string, unknown>) => ({ ajax: { options: { method }, data } });

/**
 * Asks for everything that a patient ever had: what is to come, what is past and what was cancelled. The relatives'
 * appointments come along, but on a portal, where the patient chooses whose to see.
 */
export function listQuery(KIV: Kiv, userid: Id | null): ListQuery {
  const query: ReservationQuery = {};
  const filter = new ReservationFilter();
  filter.formatDefaultParams(KIV, query);
  const isOnePerson = KIV.config.isPortalInstance();
  return {
    ...filter.load(query).getFiltersToSearch(KIV),
    userid: userid ?? undefined,
    ...(isOnePerson && { exclude_relatives: 1 }),
  };
}

export const confirmReservation = (
  KIV: Kiv,
  reservation: ReservationFields,
  outcome: Outcome,
): Promise<ResponseEnvelope> =>
  updateReservation(KIV, reservation, { confirm_reservation: 1 }, { ...certain, outcome });

export const replaceReservation = (KIV: Kiv, resid: Id, replaced: Id, outcome: Outcome): Promise<ResponseEnvelope> =>
  replaceReservationById(KIV, resid, replaced, { ...certain, outcome });

/** For clinics that cancel by themselves: asks them to. Such a clinic may answer with nothing at all. */
export const requestCancellation = (
  KIV: Kiv,
  { activityid, resid }: ReservationFields,
  outcome: Outcome,
): Promise<ResponseEnvelope> =>
  KIV.ajaxRest({
    searchPath: `activities/${pathSegment(activityid)}/_apprequest`,
    ...sending("POST", { request_type: "cancel_request", resid }),
    loading: { enabled: true },
    acceptsEmptyAnswer: true,
    ...certain,
    outcome,
  });
