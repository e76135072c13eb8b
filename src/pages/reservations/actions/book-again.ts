import type { Flag } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { insuranceOf, patientOf } from "../../../records/reservation-patient.ts";
import {
  isReservationCancelled,
  isReservationNotDeferred,
  isReservationResourceVisible,
  isVisitPast,
} from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { encodeQuery } from "../../../utilities/query.ts";
import { searchSignedOut } from "../../../visit/search-signed-out.ts";
import { leaveLink } from "../../../visit/visit.ts";
import type { AppointmentAction } from "./action.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivHideBookAgainButton: Flag;
  }
}

const isBookAgainHidden = (KIV: Kiv): boolean =>
  KIV.config.isSettingOn("kivHideBookAgainButton") || !KIV.TM.isMenuPageVisibileForUserRole("search");

export const canBeBookedAgain = (KIV: Kiv, reservation: ReservationFields): boolean =>
  !isBookAgainHidden(KIV) &&
  (isVisitPast(KIV, reservation) || isReservationCancelled(reservation)) &&
  isReservationNotDeferred(reservation) &&
  // An earlier time that was only offered was no visit: the later one stands.
  empty(reservation.replaceable_resid) &&
  KIV.config.isSettingOn("usersReserve");

/** Nobody chooses somebody whom they have never been shown, such as who runs the machine. */
const doctorOf = (KIV: Kiv, reservation: ReservationFields) =>
  isReservationResourceVisible(KIV, reservation) ? reservation.resourceid : undefined;

/** The search with the same service, doctor and place; nothing when a portal does not know the service. */
export function searchRoute(KIV: Kiv, reservation: ReservationFields): string | undefined {
  const { typologyid, activityid, areaid, province, region } = reservation;
  const resourceid = doctorOf(KIV, reservation);
  if (KIV.config.isPortalInstance() && empty(activityid)) return undefined;
  const { config } = KIV;
  const criteria = Object.entries({
    typologyid,
    activityid,
    ...(resourceid !== undefined && { resourceid }),
    areaid,
    insuranceid: insuranceOf(KIV, reservation),
    ...(config.isSettingOn("activateProvincesResearch") &&
      !empty(province) && { province: encodeQuery(String(province)) }),
    ...(config.isSettingOn("activateRegionsResearch") && !empty(region) && { region: encodeQuery(String(region)) }),
  });
  return `search/query/${criteria.map(([name, value]) => `${name}=${value}`).join("&")}`;
}

export async function searchAgain(KIV: Kiv, reservation: ReservationFields): Promise<void> {
  const route = searchRoute(KIV, reservation);
  if (KIV.isFromKEZ111()) {
    await searchSignedOut(KIV, route);
    return;
  }
  const patient = patientOf(KIV, reservation);
  const { activityid, areaid } = reservation;
  const insuranceid = insuranceOf(KIV, reservation);
  leaveLink(KIV, { activityid, resourceid: doctorOf(KIV, reservation), areaid, insuranceid });
  const isRelatives = !empty(patient) && String(patient) !== String(KIV.getLoggedUserId());
  KIV.changePage("search", route && isRelatives ? `${route}&userid=${pathSegment(patient)}` : route);
}

export const bookAgain: AppointmentAction = {
  name: "book-again",
  place: "header",
  label: () => t("KIV Book Again"),
  isShown: (KIV, reservation) => isBlockAllowed(KIV, "book_again_button") && canBeBookedAgain(KIV, reservation),
  run: ({ KIV, reservation }) => void searchAgain(KIV, reservation),
};
