/*
 * Turns what staff choose for a patient into the start of a new appointment, a repeat of an
 * earlier one, or a move. Each exported action gathers a flat set of search criteria around the
 * patient's id and hands it on together with `here`, the route to lead back to. The criteria are
 * spread together from small helpers, and a helper with nothing to add returns an empty object, so
 * no blank key reaches the search.
 */
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { insuranceOf } from "../../records/reservation-patient.ts";
import { keepListPlace } from "../../shell/list-place.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodeFormData } from "../../utilities/query.ts";
import { beginMove } from "../../visit/begin-move.ts";
import { searchSignedOut } from "../../visit/search-signed-out.ts";
import { startVisit } from "../../visit/visit.ts";
import type { PatientCard } from "./card.ts";

/** Where this page is, for the pages that lead back to it. */
export const here = (KIV: Kiv) => ({ page: "patients", route: KIV.getCurrentRoute() });

/** Provinces and regions are criteria only where the clinic searches by them. */
const placeFields = (KIV: Kiv, place: { province?: string | null; region?: string | null }) => ({
  ...(KIV.config.isSettingOn("activateProvincesResearch") && { province: place.province ?? "" }),
  ...(KIV.config.isSettingOn("activateRegionsResearch") && { region: place.region ?? "" }),
});

const planFields = ({ insurance_plan }: Partial<PatientCard>) =>
  empty(insurance_plan) ? {} : { cache_group: insurance_plan };

/**
 * The patient's address wins over the last booked area: when both could apply, only the address is
 * used and no `areaid` is sent.
 */
function usualPlace(KIV: Kiv, { infos = [], preSelectLastBookedArea: last }: Partial<PatientCard>) {
  const address = infos.find(({ name }) => name === "address");
  if (address && !empty(KIV.getLoggedUserDataField("is_operator_use_localization_research"))) {
    // Each part is followed by a space, the last one too: "Main Street" and "1010" give "Main
    // Street 1010 ".
    const selectedPatientAddress = address.values.map(({ value }) => `${value} `).join("");
    return { searchByAddress: 1, selectedPatientAddress };
  }
  if (!last || !KIV.config.isSettingOn("kivPrefilterFavoriteLocation")) return {};
  return { areaid: last.areaid ?? "", ...placeFields(KIV, last) };
}

/** A new appointment, which begins with the patient's last choices. */
export function bookForPatient(KIV: Kiv, userid: Id, card: Partial<PatientCard>): void {
  const insuranceid = card.preSelectLastBookedInsurance;
  const keepsInsurance = KIV.config.isSettingOn("preSelectLastBookedInsurance");
  // A condition that fails spreads a falsy value, which adds no key. The insurance therefore needs
  // both a last booked one and the setting.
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
  const { typologyid, activityid, resourceid, areaid } = reservation;
  // Outside a portal the service counts as known even without an `activityid`. In a portal that
  // lacks one, the other ids are dropped too and only the patient is kept.
  const isKnown = !KIV.config.isPortalInstance() || !empty(activityid);
  const answers = isKnown
    ? {
        userid,
        typologyid,
        activityid,
        resourceid,
        areaid,
        insuranceid: insuranceOf(KIV, reservation),
        ...placeFields(KIV, reservation),
        ...(KIV.config.isSettingOn("forceKivPatientSearchOnLegacy") && planFields(card)),
      }
    : { userid };
  // Here the criteria travel inside the search route itself. The return keeps a second visit from
  // being started below.
  if (KIV.isFromKEZ111()) {
    await searchSignedOut(KIV, `search/query/${encodeFormData(answers)}`);
    return;
  }
  keepListPlace(KIV);
  startVisit(KIV, answers, { anchor: here(KIV) });
}

export function moveAppointment(
  KIV: Kiv,
  userid: Id,
  reservation: ReservationFields,
  card: Partial<PatientCard> = {},
): void {
  // The plan is looked at only with this setting on. A caller that passes no card gets no plan
  // criterion either way.
  const plan = KIV.config.isSettingOn("forceKivPatientSearchOnLegacy") ? planFields(card) : {};
  beginMove(KIV, reservation, { userid, ...plan }, { anchor: here(KIV) });
}
