import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { getInsuranceId } from "../../records/reservation-patient.ts";
import { openSearchForNewBooking } from "../../scheduling/booking-draft.ts";
import { signOutAndSearch } from "../../scheduling/sign-out-and-search.ts";
import { startRescheduling } from "../../scheduling/start-rescheduling.ts";
import { saveListPosition } from "../../shell/list-position.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodePlatformQuery } from "../../utilities/query.ts";
import type { PatientCard } from "./patient-card.ts";

/** Returns the current route of the patients page, so that the next page can lead back here. */
export const getPatientsReturnRoute = (KIV: Kiv) => ({ page: "patients", route: KIV.getCurrentRoute() });

/** Returns province and region as search criteria, if the clinic searches by them. */
const getRegionCriteria = (KIV: Kiv, location: { province?: string | null; region?: string | null }) => ({
  ...(KIV.config.isSettingOn("activateProvincesResearch") && { province: location.province ?? "" }),
  ...(KIV.config.isSettingOn("activateRegionsResearch") && { region: location.region ?? "" }),
});

const getInsurancePlanCriteria = ({ insurance_plan }: Partial<PatientCard>) =>
  empty(insurance_plan) ? {} : { cache_group: insurance_plan };

function getPreferredLocationCriteria(
  KIV: Kiv,
  { infos = [], preSelectLastBookedArea: lastBookedArea }: Partial<PatientCard>,
) {
  const addressGroup = infos.find(({ name }) => name === "address");
  if (addressGroup && !empty(KIV.getLoggedUserDataField("is_operator_use_localization_research"))) {
    const selectedPatientAddress = addressGroup.values.map(({ value }) => `${value} `).join("");
    return { searchByAddress: 1, selectedPatientAddress };
  }
  if (!lastBookedArea || !KIV.config.isSettingOn("kivPrefilterFavoriteLocation")) return {};
  return { areaid: lastBookedArea.areaid ?? "", ...getRegionCriteria(KIV, lastBookedArea) };
}

/**
 * Starts a new booking for the patient. Depending on the settings, preselects the insurance and location of the last
 * booking, or searches near the patient's address.
 */
export function startBookingForPatient(KIV: Kiv, userid: Id, card: Partial<PatientCard>): void {
  const insuranceid = card.preSelectLastBookedInsurance;
  const isInsurancePreselected = KIV.config.isSettingOn("preSelectLastBookedInsurance");
  const criteria = {
    userid,
    ...(insuranceid && isInsurancePreselected && { insuranceid }),
    ...getPreferredLocationCriteria(KIV, card),
    ...getInsurancePlanCriteria(card),
  };
  openSearchForNewBooking(KIV, criteria, { anchor: getPatientsReturnRoute(KIV), isSuggestion: true });
}

/**
 * Starts a new booking with the service, doctor and location of an earlier appointment. In a portal the service may be
 * unknown. Then only the patient is preselected.
 */
export async function bookAgainForPatient(
  KIV: Kiv,
  userid: Id,
  reservation: ReservationFields,
  card: Partial<PatientCard>,
): Promise<void> {
  const { typologyid, activityid, resourceid, areaid } = reservation;
  const isServiceKnown = !KIV.config.isPortalInstance() || !empty(activityid);
  const criteria = isServiceKnown
    ? {
        userid,
        typologyid,
        activityid,
        resourceid,
        areaid,
        insuranceid: getInsuranceId(KIV, reservation),
        ...getRegionCriteria(KIV, reservation),
        ...(KIV.config.isSettingOn("forceKivPatientSearchOnLegacy") && getInsurancePlanCriteria(card)),
      }
    : { userid };
  if (KIV.isFromKEZ111()) {
    await signOutAndSearch(KIV, `search/query/${encodePlatformQuery(criteria)}`);
    return;
  }
  saveListPosition(KIV);
  openSearchForNewBooking(KIV, criteria, { anchor: getPatientsReturnRoute(KIV) });
}

export function startReschedulingForPatient(
  KIV: Kiv,
  userid: Id,
  reservation: ReservationFields,
  card: Partial<PatientCard> = {},
): void {
  const planCriteria = KIV.config.isSettingOn("forceKivPatientSearchOnLegacy") ? getInsurancePlanCriteria(card) : {};
  startRescheduling(KIV, reservation, { userid, ...planCriteria }, { anchor: getPatientsReturnRoute(KIV) });
}
