import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { leaveTo } from "../../core/navigation/leave-page.ts";
import { type ReservationFields, wholeNumber } from "../../records/reservation-fields.ts";
import { changePageFromList, keepListPlace } from "../../shell/list-place.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodeFormData } from "../../utilities/query.ts";
import { startVisit } from "../../visit/visit.ts";
import type { PatientCard } from "./card.ts";

/** What belongs to the session that ends, and must not start the next one. */
const SESSION_PARAMETERS = ["forcePage", "token", "auth_mode", "token_dbName", "sessionid"];

const isSet = (KIV: Kiv, name: string): boolean => !empty(KIV.config.getInstanceConfig(name));

/** Where this page is, for the pages that lead back to it. */
export const here = (KIV: Kiv) => ({ page: "patients", route: KIV.getCurrentRoute() });

/** Provinces and regions are criteria only where the clinic searches by them. */
const placeFields = (KIV: Kiv, place: { province?: string | null; region?: string | null }) => ({
  ...(isSet(KIV, "activateProvincesResearch") && { province: place.province ?? "" }),
  ...(isSet(KIV, "activateRegionsResearch") && { region: place.region ?? "" }),
});

const planFields = ({ insurance_plan }: Partial<PatientCard>) =>
  empty(insurance_plan) ? {} : { cache_group: insurance_plan };

function usualPlace(KIV: Kiv, { infos = [], preSelectLastBookedArea: last }: Partial<PatientCard>) {
  const address = infos.find(({ name }) => name === "address");
  if (address && !empty(KIV.getLoggedUserDataField("is_operator_use_localization_research"))) {
    const selectedPatientAddress = address.values.map(({ value }) => `${value} `).join("");
    return { searchByAddress: 1, selectedPatientAddress };
  }
  if (!last || wholeNumber(KIV.config.getInstanceConfig("kivPrefilterFavoriteLocation")) !== 1) return {};
  return { areaid: last.areaid ?? "", ...placeFields(KIV, last) };
}

/** A new appointment, which begins with the patient's last choices. */
export function bookForPatient(KIV: Kiv, userid: Id, card: Partial<PatientCard>): void {
  const insuranceid = card.preSelectLastBookedInsurance;
  const keepsInsurance = wholeNumber(KIV.config.getInstanceConfig("preSelectLastBookedInsurance")) === 1;
  const answers = {
    userid,
    ...(insuranceid && keepsInsurance && { insuranceid }),
    ...usualPlace(KIV, card),
    ...planFields(card),
  };
  startVisit(KIV, answers, { anchor: here(KIV), isSuggestion: true });
}

/** The same service, doctor and place once more. */
export async function bookAgainForPatient(
  KIV: Kiv,
  userid: Id,
  reservation: ReservationFields,
  card: Partial<PatientCard>,
): Promise<void> {
  const { typologyid, activityid, resourceid, areaid, insuranceid, portal_insuranceid } = reservation;
  const isPortal = KIV.config.isPortalInstance();
  const isKnown = !isPortal || !empty(activityid);
  const answers = isKnown
    ? {
        userid,
        typologyid,
        activityid,
        resourceid,
        areaid,
        insuranceid: isPortal && !empty(portal_insuranceid) ? portal_insuranceid : insuranceid,
        ...placeFields(KIV, reservation),
        ...(isSet(KIV, "forceKivPatientSearchOnLegacy") && planFields(card)),
      }
    : { userid };
  if (!KIV.isFromKEZ111()) {
    keepListPlace(KIV);
    startVisit(KIV, answers, { anchor: here(KIV) });
    return;
  }
  // The clinic's own page signed this person in for one purpose only.
  const route = `search/query/${encodeFormData(answers)}`;
  const isSignedOut = await KIV.LM.doLogout(true);
  if (isSignedOut) leaveTo(KIV.getKivPageUrl({ page: "search", route }, {}, SESSION_PARAMETERS));
}

/** The free times show what is being moved, and find it by its id. */
export function moveAppointment(
  KIV: Kiv,
  userid: Id,
  reservation: ReservationFields,
  card: Partial<PatientCard> = {},
): void {
  KIV.localStorage.set("rescheduleReservation", reservation);
  const plan = isSet(KIV, "forceKivPatientSearchOnLegacy") ? planFields(card) : {};
  const query = encodeFormData({ reservationid: reservation.resid, userid, ...plan });
  void changePageFromList(KIV, "availabilities", `query/${query}`, { anchor: here(KIV) });
}
