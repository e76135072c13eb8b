import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { showFailedPage } from "../../core/navigation/page-problem.ts";
import { noteOrigin } from "../../shell/list-place.ts";
import { routeWith } from "../../utilities/query.ts";
import { withLastInsurance } from "../../visit/payer.ts";
import { areaStatesOf, isSearchFailure } from "../../visit/search-answers.ts";
import { type Availability, slotsIn, slotsOf, solutionsOf } from "../../visit/slot.ts";
import { type AvailabilitiesStore, keepTime, searchBeside } from "../../visit/store/index.ts";
import { readVisit } from "../../visit/visit.ts";
import type { SummaryOptions } from "./controller.tsx";

/** The same for the same visits, whatever the platform calls them and whoever pays. */
const visitsOf = (slots: readonly Availability[]): string =>
  slots.map((slot) => [slot.activityid, slot.resourceid, slot.areaid, slot.start_datetime_timestamp].join()).join();

/**
 * Whoever has looked for times before signing in pays with their own insurance: the same time is opened with it, where it
 * is free there, too. True when another summary takes the place of this one.
 */
export async function opensWithInsurance(
  KIV: Kiv,
  store: AvailabilitiesStore,
  slots: readonly Availability[],
  { querystring_obj }: SummaryOptions,
  isShown: () => boolean,
): Promise<boolean> {
  const [slot] = slots;
  const { insuranceid } = withLastInsurance(KIV, querystring_obj);
  const isChosen = readVisit(KIV, "time")?.isPayerChosen;
  if (!slot || isChosen || String(slot.insuranceid) === String(insuranceid)) return !isShown();
  const answers = await store.dispatch(searchBeside(KIV, slot.start_date, { insuranceid }));
  if (!isShown()) return true;
  const found = [...answers.flatMap(solutionsOf), ...answers.flatMap(slotsOf)];
  const same = found.find((one) => visitsOf(slotsIn(one)) === visitsOf(slots));
  if (!same) {
    if (!answers.some(isSearchFailure)) return false;
    // Nobody pays more because the platform was busy for a moment.
    showFailedPage(KIV, "availabilities", KIV.getCurrentRoute() ?? "");
    return true;
  }
  const id = "solutionid" in same ? same.solutionid : same.id;
  keepTime(KIV, same, { id, answers, areaStates: areaStatesOf(answers), isPayerChosen: true, isPayerFilledIn: true });
  // That summary has a search of its own to go back to.
  KIV.AvailabilitiesApp.store = undefined;
  const route = routeWith(KIV.getCurrentRoute() ?? "", "insuranceid", insuranceid as Id);
  const { isFromList } = window.history.state ?? {};
  KIV.navigate(route.replace(/[^/]*$/, String(id)), { trigger: true, replace: true });
  if (isFromList) noteOrigin();
  return true;
}
