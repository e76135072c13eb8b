import type { Kiv } from "../../core/kiv.ts";
import { showErrorPage } from "../../core/navigation/error-page.ts";
import type { Id } from "../../core/platform-data.ts";
import { getBookingDraft } from "../../scheduling/booking-draft.ts";
import { addLastInsurance } from "../../scheduling/search-insurance.ts";
import { getAreaSearchStates, isSearchFailure } from "../../scheduling/search-responses.ts";
import { type Availability, getAppointmentsKey, getSlotsAndSolutions, getSlotsOfEntry } from "../../scheduling/slot.ts";
import { type AvailabilitiesStore, fetchSlotResponses, saveChosenSlot } from "../../scheduling/store/index.ts";
import { markAsOpenedFromList } from "../../shell/list-position.ts";
import { getRouteWithCriterion } from "../../utilities/query.ts";
import type { BookingSummaryOptions } from "./show-booking-summary.tsx";

/**
 * Opens the same slot with the user's own insurance, if the slot is free with that insurance. Users who search before
 * they sign in see slots without that insurance. Returns true if this summary is no longer shown or is replaced by
 * another page.
 */
export async function reopenWithOwnInsurance(
  KIV: Kiv,
  store: AvailabilitiesStore,
  slots: readonly Availability[],
  { querystring_obj }: BookingSummaryOptions,
  isShown: () => boolean,
): Promise<boolean> {
  const [slot] = slots;
  const { insuranceid } = addLastInsurance(KIV, querystring_obj);
  const isInsuranceChosen = getBookingDraft(KIV, "chosenSlot")?.isSearchWithInsurance;
  if (!slot || isInsuranceChosen || String(slot.insuranceid) === String(insuranceid)) return !isShown();
  const responses = await store.dispatch(fetchSlotResponses(KIV, slot.start_date, { insuranceid }));
  if (!isShown()) return true;
  const sameEntry = getSlotsAndSolutions(responses).find(
    (entry) => getAppointmentsKey(getSlotsOfEntry(entry)) === getAppointmentsKey(slots),
  );
  if (!sameEntry) {
    if (!responses.some(isSearchFailure)) return false;
    // The search has failed, so the slot may still be free with this insurance. Shows an error page, because the
    // summary would show the higher price without this insurance.
    showErrorPage(KIV, "availabilities", KIV.getCurrentRoute() ?? "");
    return true;
  }
  const id = "solutionid" in sameEntry ? sameEntry.solutionid : sameEntry.id;
  saveChosenSlot(KIV, sameEntry, {
    id,
    responses,
    areaStates: getAreaSearchStates(responses),
    isSearchWithInsurance: true,
    isInsurancePrefilled: true,
  });
  // Removes the store of the current search, so that the next summary creates one for the search with the user's
  // insurance.
  KIV.AvailabilitiesApp.store = undefined;
  const route = getRouteWithCriterion(KIV.getCurrentRoute() ?? "", "insuranceid", insuranceid as Id);
  const { isFromList } = window.history.state ?? {};
  KIV.navigate(route.replace(/[^/]*$/, String(id)), { trigger: true, replace: true });
  if (isFromList) markAsOpenedFromList();
  return true;
}
