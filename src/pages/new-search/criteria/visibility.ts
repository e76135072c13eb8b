/*
 * Works out which criteria have to be shown, hidden or split after an answer is given or taken
 * back, and returns this as a list of reducer actions. Each call to visibilityChanges creates its
 * own Rules, which applies every action to a working copy of the criteria and records it. Later
 * rules therefore build on earlier ones, and for the same criterion the last action wins. The
 * returned actions fit only if they are replayed in order on the criteria that were passed in.
 */
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { BUNDLE_CART, COMBINED_CRITERION, CRITERION_SUBDATA_NO_SELECTION } from "./constants.ts";
import { isNoSelection } from "./items.ts";
import {
  findCriterion,
  hasFreeTimes,
  hasSeveralServices,
  isAnswered,
  isBookable,
  locationIn,
  positionOf,
  reinsertionIndex,
} from "./keys.ts";
import { type CriteriaAction, criteriaReducer } from "./reducer.ts";
import { type Answers, waitingFields } from "./search-fields.ts";
import type { SearchSettings } from "./settings.ts";
import {
  type Criterion,
  type CriterionName,
  type Item,
  isPair,
  type PairChoice,
  type PlatformRecord,
  type Selection,
} from "./types.ts";
import { isSuggested } from "./wizard.ts";

export interface Situation extends Answers, Partial<Pick<SearchSettings, "lastArea">> {
  criteriaSkeleton: readonly CriterionName[];
}

/**
 * Flags may come as numbers or texts, so both 1 and "1" count. A missing flag does not.
 */
const isOne = (value: unknown) => wholeNumber(value) === 1;

/**
 * One of the three flags is enough. Without a record nothing is hidden.
 */
const hidesResource = (record: PlatformRecord = {}): boolean =>
  [record.isHiddenResource, record.isHiddenResourceByActivity, record.isHiddenResourceByInsurance].some(isOne);

const chosenService = (criteria: readonly Criterion[]): PairChoice | undefined => {
  const { selected } = findCriterion(criteria, "activities") ?? {};
  return isPair(selected) ? selected : undefined;
};

/** The record of the chosen service. */
const chosenActivity = (criteria: readonly Criterion[]): PlatformRecord | undefined =>
  chosenService(criteria)?.subItem.raw;

const chosenInsurance = (criteria: readonly Criterion[]): PlatformRecord | undefined => {
  const { selected } = findCriterion(criteria, "insurances") ?? {};
  return selected && !isPair(selected) ? selected.raw : undefined;
};

/**
 * An answer can make later questions pointless: a service that only the clinic arranges, one without a choice of doctor
 * or place. Collects what has to change; each rule sees what the earlier ones have changed.
 */
class Rules {
  readonly changes: CriteriaAction[] = [];
  private criteria: Criterion[];

  constructor(private readonly situation: Situation) {
    this.criteria = [...situation.criteria];
  }

  /**
   * Keeps the working copy and the recorded actions in step. An action that changed only one of
   * them would make later positions wrong for whoever replays the list.
   */
  private apply(action: CriteriaAction): void {
    this.criteria = criteriaReducer(this.criteria, action);
    this.changes.push(action);
  }

  private show(isShown: boolean, ...names: CriterionName[]): void {
    for (const name of names) this.apply({ type: isShown ? "SHOW_CRITERION" : "HIDE_CRITERION", name });
  }

  /**
   * Returns a finished list of names, so callers can loop over it while show replaces the
   * criteria.
   */
  private later = (name: CriterionName) =>
    this.criteria.slice(positionOf(this.criteria, name) + 1).map((criterion) => criterion.name);

  /** Places chosen after the question that is being answered are about to be asked for again. */
  private severalAreasBefore(name: CriterionName): boolean {
    const index = positionOf(this.criteria, "areas");
    return index >= 0 && index < positionOf(this.criteria, name) && (this.criteria[index]?.cart.length ?? 0) > 1;
  }

  /** Takes an answer back: what it had hidden shows again, as far as the earlier answers allow. */
  withdraw(name: CriterionName): void {
    const position = positionOf(this.criteria, name);
    if (position < 0) return;
    const earlier = this.criteria.slice(0, position);
    // The answers are emptied in the working copy only. No action records this, so the result
    // carries the visibility but not the cleared answers.
    const unanswered = this.criteria.slice(position).map((one) => ({ ...one, selected: null, cart: [] }));
    this.criteria = [...earlier, ...unanswered];
    // Has to come before the replay below, since it would otherwise undo what the earlier answers
    // hide.
    this.show(true, ...this.criteria.map((criterion) => criterion.name));
    for (const { name: other, selected, cart } of earlier) {
      // The first cart entry is enough to start a rule, because the area rule counts the cart
      // itself.
      const answer = selected ?? cart[0];
      if (answer) this.answer(other, answer);
    }
  }

  answer(name: CriterionName, selection: Selection): void {
    if (name === "activities" && isPair(selection)) this.activity(selection);
    else if (name === "insurances" && !isPair(selection)) this.insurance(selection);
    else if (name === "resources" && !isPair(selection)) this.resource(selection);
    else if (name === "areas" && !isPair(selection)) this.area(selection);
    // Runs last so that it can overrule the doctors or places that the rule for the answer has
    // just shown.
    if (hasSeveralServices(this.situation.multipleCart)) this.cart();
  }

  private activity({ subItem: { raw = {} } }: PairChoice): void {
    if (!hasFreeTimes(raw.kivBookability)) {
      // An insurance directly after a service at position 0 has position 1 and stays visible. At
      // position 2 it is hidden like the rest.
      for (const later of this.later("activities")) {
        this.show(later === "insurances" && positionOf(this.criteria, later) === 1, later);
      }
      return;
    }
    // Undoes what a previous service may have hidden, as hidden criteria would otherwise stay so
    // after a change of service.
    this.show(true, "dates", "times", "insurances", COMBINED_CRITERION);
    const isInsuredBefore = positionOf(this.criteria, "insurances") < positionOf(this.criteria, "activities");
    const isWithoutDoctor = isInsuredBefore && isOne(chosenInsurance(this.criteria)?.isHiddenResource);
    // With several places chosen before the service, neither branch applies and the doctors stay
    // as they are.
    if (hidesResource(raw) || isWithoutDoctor) this.show(false, "resources");
    else if (!this.severalAreasBefore("activities")) this.show(true, "resources");
    const isRemote = [1, 2].includes(wholeNumber(raw.isHiddenArea));
    const location = locationIn(this.criteria);
    // A place that was already chosen stays to be seen, also while its list is on its way.
    if (isRemote && location && this.isChosen(location)) return;
    this.show(!isRemote, "areas", "provinces_areas", "regions_areas");
  }

  /**
   * Fields still waiting for their list count as a choice, unless the place is merely suggested.
   */
  private isChosen(location: Criterion): boolean {
    const { lastArea } = this.situation;
    return isAnswered(location) || (!realEmpty(waitingFields(location)) && !isSuggested(location, { lastArea }));
  }

  /**
   * Position matters: a first insurance can hide everything after it, and one directly after the
   * service has to respect that service. Flags are read from the argument, since the criteria may
   * still hold the previous insurance.
   */
  private insurance({ raw = {}, bookability }: Item): void {
    const position = positionOf(this.criteria, "insurances");
    const activities = positionOf(this.criteria, "activities");
    if (position === 0) {
      this.show(isBookable(bookability), ...this.later("insurances"));
      if (!isBookable(bookability)) return;
    }
    const isPlain = !isOne(raw.prescription_code_enabled) && empty(raw.isHiddenResource);
    if (activities < 0 && isPlain) return;
    const service = chosenService(this.criteria);
    const activity = service?.subItem.raw;
    if (service && activity && position === activities + 1) {
      // A service without free times has already settled the later criteria, so the insurance must
      // not show them again.
      if (!hasFreeTimes(activity.kivBookability)) return;
      if (!hasFreeTimes(raw.kivBookability)) {
        this.show(false, ...this.later("insurances"));
        return;
      }
      // The insurance before may have been one by request, which has left nothing to ask.
      this.activity(service);
      if (hidesResource(activity)) return;
    }
    this.show(true, "dates", "times", "activities");
    // Still needed when the insurance stands further on, for example at position 2 after a service
    // at 0, where the block above is skipped.
    const isWithoutDoctor = activities >= 0 && activities < position && hidesResource(activity);
    if (isWithoutDoctor || isOne(raw.isHiddenResource)) this.resources(false);
    else if (!this.severalAreasBefore("insurances")) this.resources(true);
  }

  private resource({ id, bookability }: Item): void {
    if (id !== CRITERION_SUBDATA_NO_SELECTION) this.show(isBookable(bookability), ...this.later("resources"));
  }

  private area({ id }: Item): void {
    if (id === CRITERION_SUBDATA_NO_SELECTION) return;
    const isOnePlace = (findCriterion(this.criteria, "areas")?.cart.length ?? 0) <= 1;
    // Whoever began with a doctor looks for that doctor at all of the places.
    const isDoctorChosen =
      positionOf(this.criteria, "resources") < positionOf(this.criteria, "areas") &&
      Boolean(findCriterion(this.criteria, "resources")?.selected);
    // The order counts: this may show the doctors, and the two checks below hide them again if the
    // service or insurance demands it.
    this.show(isOnePlace || isDoctorChosen, "resources");
    if (hidesResource(chosenActivity(this.criteria))) this.show(false, "resources");
    if (isOne(chosenInsurance(this.criteria)?.isHiddenResource)) this.resources(false);
  }

  /** A doctor who cannot be chosen cannot be looked for either: the box for two criteria falls into its parts. */
  private resources(isShown: boolean): void {
    const index = this.criteria.findIndex(({ combinedCriteria }) =>
      combinedCriteria.some(({ name }) => name === "resources"),
    );
    // If no box contains doctors, the index finds nothing, both parts are undefined and the split
    // is skipped.
    const [first, second] = this.criteria[index]?.combinedCriteria ?? [];
    if (!isShown && first && second) {
      // The first part takes the place of the box before the position of the second is worked out,
      // so reinsertionIndex sees the updated list. The second part starts without fetched data.
      this.apply({ type: "REPLACE_CRITERION_AT_INDEX", index, criterion: { ...first, insideCombined: false } });
      const { criteriaSkeleton } = this.situation;
      this.apply({
        type: "ADD_CRITERION_AT_INDEX",
        index: reinsertionIndex(second.name, first.name, index, this.criteria, criteriaSkeleton),
        criterion: { ...second, insideCombined: false, response: null, data: null, hasFetched: false },
      });
    }
    // Comes after the split, so that it acts on the doctors as a criterion of their own.
    this.show(isShown, "resources");
  }

  /** With several services at once there is no doctor to choose, unless the set names the service he is chosen for. */
  private cart(): void {
    const { multipleCart, bundle } = this.situation;
    const isBundle = multipleCart.mode === BUNDLE_CART;
    // For one doctor to fit, the set must name a service, neither flag may forbid the choice, and
    // at most one place may be chosen.
    const isNominal =
      isBundle &&
      !empty(bundle?.bundle_nominal_search_for) &&
      !isOne(bundle?.isHiddenResource) &&
      !isOne(bundle?.isHiddenResourceByInsurance) &&
      (findCriterion(this.criteria, "areas")?.cart.length ?? 0) <= 1;
    const isBefore = (name: CriterionName) =>
      positionOf(this.criteria, "activities") < positionOf(this.criteria, name) &&
      positionOf(this.criteria, "activities") >= 0;
    this.show(isNominal || !isBefore("resources"), "resources");
    // A flag that gives no number counts as 0 and hides nothing, while "1" gives 1 and hides the
    // places. This rule never shows them.
    if (isBundle && (wholeNumber(bundle?.isHiddenArea) || 0) !== 0 && isBefore("areas")) this.show(false, "areas");
  }
}

/** What an answer hides or shows of the other questions. */
export function visibilityChanges(situation: Situation, name: CriterionName, selection: Selection): CriteriaAction[] {
  const rules = new Rules(situation);
  // Taking back replays the earlier answers, whereas a new answer runs only its own rule and the
  // cart rule on the criteria as they stand.
  if (isNoSelection(selection)) rules.withdraw(name);
  else rules.answer(name, selection);
  return rules.changes;
}
