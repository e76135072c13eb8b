import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { noteOrigin } from "../../shell/list-place.ts";
import { type Availability, type SlotAnswer, type Solution, slotsIn, slotsOf, solutionsOf } from "../slot.ts";
import { type ChosenTime, changeVisit, readVisit } from "../visit.ts";
import type { StoreAction } from "./hooks.ts";
import { chosenEntry, getAreaSearchResults, getSearchAnswers, isPayerChosen } from "./selectors.ts";
import { type AvailabilitiesState, COMPARED_VIEW, isMultipleRequest, type SearchResultSlice } from "./state.ts";

/** The same answers with only those of their free times, or solutions, that are wanted. */
export const answersWith = (answers: readonly SlotAnswer[], isWanted: (entry: Availability | Solution) => boolean) =>
  answers.map(
    (answer): SlotAnswer => ({
      ...answer,
      return: {
        ...answer.return,
        results: { availabilities: slotsOf(answer).filter(isWanted) },
        solutions: solutionsOf(answer).filter(isWanted),
      },
    }),
  );

type FoundTime = Omit<ChosenTime, "lang" | "at" | "sessionid">;

export function keepTime(KIV: Kiv, chosen: Availability | Solution, found: FoundTime, ownerid?: Id): void {
  // A whole week would not fit into the browser's storage.
  const answers = answersWith(found.answers, (entry) => entry === chosen).filter(
    (answer) => slotsOf(answer).length + solutionsOf(answer).length > 0,
  );
  const { at, sessionid } = recallTime(KIV, found.id) ?? { at: Date.now(), sessionid: KIV.getSessionid() };
  changeVisit(KIV, { time: { ...found, answers, lang: String(KIV.config.get("lang")), at, sessionid } }, ownerid);
}

export function searchedInsurance({ searchParams }: SearchResultSlice): unknown {
  return isMultipleRequest(searchParams) ? searchParams.querystring.insuranceid : searchParams?.insuranceid;
}

function comparisonFlow(state: AvailabilitiesState, chosen: Availability | Solution): ChosenTime["comparisonFlow"] {
  const [slot] = slotsIn(chosen);
  if (!slot || !state.comparedAvailabilities.searchParams) return undefined;
  if (String(slot.insuranceid) !== String(searchedInsurance(state.comparedAvailabilities))) return 0;
  // A day chosen in the columns of both insurances leads to the same view.
  return state.currentAvailabilitiesView === COMPARED_VIEW && !state.comparedSlots.selected ? 1 : 2;
}

/** Keeps the chosen entry as it was found, for whoever comes back to it from anywhere. */
export function rememberTime(KIV: Kiv, state: AvailabilitiesState, id: Id, ownerid?: Id): void {
  const chosen = chosenEntry(state, id);
  const [answers, areaStates] = [[...getSearchAnswers(state)], getAreaSearchResults(state)];
  if (!chosen) return;
  const payer = { isPayerChosen: isPayerChosen(state), comparisonFlow: comparisonFlow(state, chosen) };
  keepTime(KIV, chosen, { id, answers, areaStates, ...payer }, ownerid);
}

/** The entry as it was chosen, perhaps in another week or for another insurance than a new search would begin with. */
export function recallTime(KIV: Kiv, id: Id | null): (ChosenTime & { entry: Availability | Solution }) | undefined {
  const time = readVisit(KIV, "time");
  if (!time || String(time.id) !== String(id)) return undefined;
  const [entry] = [...time.answers.flatMap(solutionsOf), ...time.answers.flatMap(slotsOf)];
  return entry && { ...time, entry };
}

/** Keeps the booking while the patient is on a page that ends this one's state. */
function keepBooking(KIV: Kiv, state: AvailabilitiesState, id: Id | null, route: string): void {
  if (id !== null) rememberTime(KIV, state, id);
  const time = recallTime(KIV, id);
  const store = KIV.localStorage;
  if (time) {
    store.set("last_availabilities_searched", time.answers);
    changeVisit(KIV, { selected: time.entry, selectedFor: KIV.AvailabilitiesApp.searchObject?.toJSON() ?? {} });
  }
  store.set("last_availabilities_additional_parameters", {
    multipleData: getAreaSearchResults(state),
    page_route: { page: "availabilities", route },
  });
}

const currentRoute = (KIV: Kiv) => KIV.getCurrentRoute() ?? "availabilities";

/**
 * A visitor signs in and then finds the summary of the chosen slot again. `replace`: the list of slots stands in the
 * history already.
 */
export const handOffToLogin =
  (KIV: Kiv, id: Id, replace = false): StoreAction =>
  (_, getState) => {
    const route = currentRoute(KIV);
    const summary = route.includes("/summary/") ? route : `${route}/summary/${id}`;
    keepBooking(KIV, getState(), id, summary);
    KIV.changePage("login", null, { anchor: { page: "availabilities", route: summary }, replace });
    if (replace) KIV.pageOpening?.then(noteOrigin, KIV.log);
  };

/** Before the summary is left for a page of the profile, which leads back to it. */
export const saveBookingHandOff =
  (KIV: Kiv): StoreAction =>
  (_, getState) =>
    keepBooking(KIV, getState(), getState().id, currentRoute(KIV));
