/*
 * Lets a patient search for a similar appointment once one is over or cancelled.
 * `canBeBookedAgain` decides whether this is possible, `getSimilarSearchRoute` turns the
 * reservation into search criteria, and `openSimilarSearch` goes to that route, directly or by way
 * of a sign-out. A doctor whose name is hidden must not reach the search, so both functions take
 * the id from `getVisibleDoctorId`.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { Flag } from "../../../core/platform-data.ts";
import { isPageBlockVisible } from "../../../records/appointment-page-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getInsuranceId, getPatientId } from "../../../records/reservation-patient.ts";
import {
  isReservationCancelled,
  isReservationNotDeferred,
  isReservationOver,
  isReservationResourceVisible,
} from "../../../records/reservation-status.ts";
import { clearPreviousCriteria } from "../../../scheduling/booking-draft.ts";
import { signOutAndSearch } from "../../../scheduling/sign-out-and-search.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { encodeQuery } from "../../../utilities/query.ts";
import type { AppointmentAction } from "./appointment-action.ts";

/**
 * Adds the setting to the shared interface by declaration merging. This affects types only, not
 * the running code.
 */
declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivHideBookAgainButton: Flag;
  }
}

const isBookAgainHidden = (KIV: Kiv): boolean =>
  KIV.config.isSettingOn("kivHideBookAgainButton") || !KIV.TM.isMenuPageVisibileForUserRole("search");

export const canBeBookedAgain = (KIV: Kiv, reservation: ReservationFields): boolean =>
  !isBookAgainHidden(KIV) &&
  (isReservationOver(KIV, reservation) || isReservationCancelled(reservation)) &&
  isReservationNotDeferred(reservation) &&
  // Excludes an offered earlier slot, because the patient's later appointment is still booked.
  empty(reservation.replaceable_resid) &&
  KIV.config.isSettingOn("usersReserve");

/** Returns the doctor's id, or undefined if the doctor's name is hidden. */
const getVisibleDoctorId = (KIV: Kiv, reservation: ReservationFields) =>
  isReservationResourceVisible(KIV, reservation) ? reservation.resourceid : undefined;

/**
 * Returns the route of a search for the same service, doctor and location. Returns undefined if the portal does not
 * know the service.
 */
export function getSimilarSearchRoute(KIV: Kiv, reservation: ReservationFields): string | undefined {
  const { typologyid, activityid, areaid, province, region } = reservation;
  const resourceid = getVisibleDoctorId(KIV, reservation);
  if (KIV.config.isPortalInstance() && empty(activityid)) return undefined;
  const { config } = KIV;
  // The province and region need both their setting and a value. They are encoded here because the
  // criteria are joined below without any encoding.
  const criteria = Object.entries({
    typologyid,
    activityid,
    ...(resourceid !== undefined && { resourceid }),
    areaid,
    insuranceid: getInsuranceId(KIV, reservation),
    ...(config.isSettingOn("activateProvincesResearch") &&
      !empty(province) && { province: encodeQuery(String(province)) }),
    ...(config.isSettingOn("activateRegionsResearch") && !empty(region) && { region: encodeQuery(String(region)) }),
  });
  return `search/query/${criteria.map(([name, value]) => `${name}=${value}`).join("&")}`;
}

export async function openSimilarSearch(KIV: Kiv, reservation: ReservationFields): Promise<void> {
  const route = getSimilarSearchRoute(KIV, reservation);
  // This path leaves early, so it neither clears the previous criteria nor adds a `userid`.
  if (KIV.isFromKEZ111()) {
    await signOutAndSearch(KIV, route);
    return;
  }
  const patient = getPatientId(KIV, reservation);
  const { activityid, areaid } = reservation;
  const insuranceid = getInsuranceId(KIV, reservation);
  clearPreviousCriteria(KIV, { activityid, resourceid: getVisibleDoctorId(KIV, reservation), areaid, insuranceid });
  // Compares the ids as strings, so that 5 and "5" count as the same person. The `userid` is added
  // only for somebody else, and only if there is a route to add it to.
  const isForFamilyMember = !empty(patient) && String(patient) !== String(KIV.getLoggedUserId());
  KIV.changePage("search", route && isForFamilyMember ? `${route}&userid=${encodePathSegment(patient)}` : route);
}

export const bookAgainAction: AppointmentAction = {
  name: "book-again",
  place: "header",
  label: () => t("KIV Book Again"),
  isShown: (KIV, reservation) => isPageBlockVisible(KIV, "book_again_button") && canBeBookedAgain(KIV, reservation),
  // Discards the promise, so the button shows no spinner during the search's opening.
  run: ({ KIV, reservation }) => void openSimilarSearch(KIV, reservation),
};
