import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { showFailedPage } from "../../core/navigation/page-problem.ts";
import { routeWith } from "../../utilities/query.ts";
import { withLastInsurance } from "../../visit/payer.ts";
import { areaStatesOf, isSearchFailure } from "../../visit/search-answers.ts";
import { type Availability, insuranceIdOf, type Solution, slotsIn, slotsOf, solutionsOf } from "../../visit/slot.ts";
import {
  type AvailabilitiesStore,
  chosenEntry,
  keepTime,
  recallTime,
  type StoreAction,
  searchBeside,
} from "../../visit/store/index.ts";
import { readVisit } from "../../visit/visit.ts";
import type { SummaryOptions } from "./controller.tsx";

/** Whether two entries are the same visits, whatever the platform calls them and whoever pays. */
function isSameTime(one: Availability | Solution, other: Availability | Solution): boolean {
  const visitsOf = (entry: Availability | Solution) =>
    slotsIn(entry).map((slot) => [slot.activityid, slot.resourceid, slot.areaid, slot.start_datetime_timestamp].join());
  return String(visitsOf(one)) === String(visitsOf(other));
}

const UNANSWERED = Symbol();

/**
 * Takes a time that was chosen before anybody had said who pays under the patient's own insurance, where that has it too.
 * Answers under which id.
 */
const takeWithInsurance =
  (KIV: Kiv, id: Id, insuranceid: unknown): StoreAction<Promise<Id | typeof UNANSWERED | undefined>> =>
  async (dispatch, getState) => {
    const chosen = chosenEntry(getState(), id) ?? recallTime(KIV, id)?.entry;
    if (!chosen) return undefined;
    const answers = await dispatch(searchBeside(KIV, slotsIn(chosen)[0]?.start_date, { insuranceid }));
    const same = [...answers.flatMap(solutionsOf), ...answers.flatMap(slotsOf)].find((one) => isSameTime(one, chosen));
    if (!same) return answers.some(isSearchFailure) ? UNANSWERED : undefined;
    const own = "solutionid" in same ? same.solutionid : same.id;
    keepTime(KIV, same, { id: own, answers, areaStates: areaStatesOf(answers), isPayerChosen: true });
    return own;
  };

/**
 * Whoever has looked for times before signing in pays with their own insurance: the same time is opened with it, where it
 * is free there, too. True when another summary takes the place of this one.
 */
export async function opensWithInsurance(
  KIV: Kiv,
  store: AvailabilitiesStore,
  [slot]: readonly Availability[],
  { id, querystring_obj }: SummaryOptions,
  isShown: () => boolean,
): Promise<boolean> {
  const { insuranceid } = withLastInsurance(KIV, querystring_obj);
  const isChosen = readVisit(KIV, "time")?.isPayerChosen;
  if (!slot || isChosen || String(insuranceIdOf(KIV, slot)) === String(insuranceid)) return !isShown();
  const own = await store.dispatch(takeWithInsurance(KIV, id, insuranceid));
  if (!isShown()) return true;
  if (own === UNANSWERED) {
    // Nobody pays more because the platform was busy for a moment.
    showFailedPage(KIV, "availabilities", KIV.getCurrentRoute() ?? "");
    return true;
  }
  if (own === undefined) return false;
  // That summary has a search of its own to go back to.
  KIV.AvailabilitiesApp.store = undefined;
  const route = routeWith(KIV.getCurrentRoute() ?? "", "insuranceid", insuranceid as Id);
  KIV.navigate(route.replace(/[^/]*$/, String(own)), { trigger: true, replace: true });
  return true;
}
