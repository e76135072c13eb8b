import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { BUNDLE_CART, COMBINED_CRITERION, CRITERION_SUBDATA_NO_SELECTION } from "./constants.ts";
import { type CriteriaAction, criteriaReducer } from "./criteria-reducer.ts";
import {
  canChooseSlot,
  findCriterion,
  findLocationCriterion,
  getCriterionIndex,
  hasMultipleServices,
  hasSelection,
  isBookable,
  reinsertionIndex,
} from "./criterion-helpers.ts";
import { isNoSelection } from "./criterion-items.ts";
import {
  type Criterion,
  type CriterionItem,
  type CriterionName,
  type CriterionSelection,
  type GroupedItem,
  isGroupedItem,
  type PlatformRecord,
} from "./criterion-types.ts";
import { getPendingCriterionFields, type SearchSelections } from "./search-fields.ts";
import type { SearchSettings } from "./search-settings.ts";
import { isLastBookedAreaSuggestion } from "./wizard-state.ts";

export interface VisibilityInput extends SearchSelections, Partial<Pick<SearchSettings, "lastBookedArea">> {
  criteriaSkeleton: readonly CriterionName[];
}

const isExactlyOne = (value: unknown) => toInteger(value) === 1;

const hidesDoctors = (record: PlatformRecord = {}): boolean =>
  [record.isHiddenResource, record.isHiddenResourceByActivity, record.isHiddenResourceByInsurance].some(isExactlyOne);

const findSelectedService = (criteria: readonly Criterion[]): GroupedItem | undefined => {
  const { selected } = findCriterion(criteria, "activities") ?? {};
  return isGroupedItem(selected) ? selected : undefined;
};

const findSelectedActivityRecord = (criteria: readonly Criterion[]): PlatformRecord | undefined =>
  findSelectedService(criteria)?.subItem.raw;

const findSelectedInsuranceRecord = (criteria: readonly Criterion[]): PlatformRecord | undefined => {
  const { selected } = findCriterion(criteria, "insurances") ?? {};
  return selected && !isGroupedItem(selected) ? selected.raw : undefined;
};

/**
 * Decides which criteria a selection hides or shows. For example, a service may have no choice of doctor or location,
 * or may only be requested from the clinic. Each rule works with the changes of the earlier rules.
 */
class VisibilityRules {
  readonly changes: CriteriaAction[] = [];
  private criteria: Criterion[];

  constructor(private readonly input: VisibilityInput) {
    this.criteria = [...input.criteria];
  }

  private applyAction(action: CriteriaAction): void {
    this.criteria = criteriaReducer(this.criteria, action);
    this.changes.push(action);
  }

  private setShown(isShown: boolean, ...names: CriterionName[]): void {
    for (const name of names) this.applyAction({ type: isShown ? "SHOW_CRITERION" : "HIDE_CRITERION", name });
  }

  private getLaterNames = (name: CriterionName) =>
    this.criteria.slice(getCriterionIndex(this.criteria, name) + 1).map((criterion) => criterion.name);

  /**
   * True if several locations are selected in an earlier criterion. Later locations don't count, because they will be
   * selected again.
   */
  private hasEarlierMultipleAreas(name: CriterionName): boolean {
    const index = getCriterionIndex(this.criteria, "areas");
    return index >= 0 && index < getCriterionIndex(this.criteria, name) && (this.criteria[index]?.cart.length ?? 0) > 1;
  }

  /**
   * Shows all criteria, except those that the selections of earlier criteria hide. Ignores the selections of this
   * criterion and the later ones.
   */
  clearSelection(name: CriterionName): void {
    const position = getCriterionIndex(this.criteria, name);
    if (position < 0) return;
    const earlierCriteria = this.criteria.slice(0, position);
    const clearedCriteria = this.criteria
      .slice(position)
      .map((criterion) => ({ ...criterion, selected: null, cart: [] }));
    this.criteria = [...earlierCriteria, ...clearedCriteria];
    this.setShown(true, ...this.criteria.map((criterion) => criterion.name));
    for (const { name: earlierName, selected, cart } of earlierCriteria) {
      const selection = selected ?? cart[0];
      if (selection) this.applyRules(earlierName, selection);
    }
  }

  applyRules(name: CriterionName, selection: CriterionSelection): void {
    if (name === "activities" && isGroupedItem(selection)) this.applyServiceRules(selection);
    else if (name === "insurances" && !isGroupedItem(selection)) this.applyInsuranceRules(selection);
    else if (name === "resources" && !isGroupedItem(selection)) this.applyDoctorRules(selection);
    else if (name === "areas" && !isGroupedItem(selection)) this.applyLocationRules(selection);
    if (hasMultipleServices(this.input.multipleCart)) this.applyCartRules();
  }

  private applyServiceRules({ subItem: { raw = {} } }: GroupedItem): void {
    if (!canChooseSlot(raw.kivBookability)) {
      for (const laterName of this.getLaterNames("activities")) {
        this.setShown(laterName === "insurances" && getCriterionIndex(this.criteria, laterName) === 1, laterName);
      }
      return;
    }
    this.setShown(true, "dates", "times", "insurances", COMBINED_CRITERION);
    const isInsuranceFirst =
      getCriterionIndex(this.criteria, "insurances") < getCriterionIndex(this.criteria, "activities");
    const insuranceHidesDoctors =
      isInsuranceFirst && isExactlyOne(findSelectedInsuranceRecord(this.criteria)?.isHiddenResource);
    if (hidesDoctors(raw) || insuranceHidesDoctors) this.setShown(false, "resources");
    else if (!this.hasEarlierMultipleAreas("activities")) this.setShown(true, "resources");
    const isRemote = [1, 2].includes(toInteger(raw.isHiddenArea));
    const location = findLocationCriterion(this.criteria);
    // Keeps the location criterion visible for a remote service if a location is selected, even while its list is
    // loading.
    if (isRemote && location && this.isLocationChosen(location)) return;
    this.setShown(!isRemote, "areas", "provinces_areas", "regions_areas");
  }

  private isLocationChosen(location: Criterion): boolean {
    const { lastBookedArea } = this.input;
    return (
      hasSelection(location) ||
      (!realEmpty(getPendingCriterionFields(location)) && !isLastBookedAreaSuggestion(location, { lastBookedArea }))
    );
  }

  private applyInsuranceRules({ raw = {}, bookability }: CriterionItem): void {
    const position = getCriterionIndex(this.criteria, "insurances");
    const activities = getCriterionIndex(this.criteria, "activities");
    if (position === 0) {
      this.setShown(isBookable(bookability), ...this.getLaterNames("insurances"));
      if (!isBookable(bookability)) return;
    }
    const hidesNothing = !isExactlyOne(raw.prescription_code_enabled) && empty(raw.isHiddenResource);
    if (activities < 0 && hidesNothing) return;
    const service = findSelectedService(this.criteria);
    const activity = service?.subItem.raw;
    if (service && activity && position === activities + 1) {
      if (!canChooseSlot(activity.kivBookability)) return;
      if (!canChooseSlot(raw.kivBookability)) {
        this.setShown(false, ...this.getLaterNames("insurances"));
        return;
      }
      // Shows the later criteria again, because a previous insurance that can only be requested may have hidden them.
      this.applyServiceRules(service);
      if (hidesDoctors(activity)) return;
    }
    this.setShown(true, "dates", "times", "activities");
    const serviceHidesDoctors = activities >= 0 && activities < position && hidesDoctors(activity);
    if (serviceHidesDoctors || isExactlyOne(raw.isHiddenResource)) this.setDoctorsShown(false);
    else if (!this.hasEarlierMultipleAreas("insurances")) this.setDoctorsShown(true);
  }

  private applyDoctorRules({ id, bookability }: CriterionItem): void {
    if (id !== CRITERION_SUBDATA_NO_SELECTION)
      this.setShown(isBookable(bookability), ...this.getLaterNames("resources"));
  }

  private applyLocationRules({ id }: CriterionItem): void {
    if (id === CRITERION_SUBDATA_NO_SELECTION) return;
    const isSingleArea = (findCriterion(this.criteria, "areas")?.cart.length ?? 0) <= 1;
    // Several locations hide the list of doctors, unless a doctor was selected before them. Several locations can be
    // searched for one doctor.
    const isDoctorChosen =
      getCriterionIndex(this.criteria, "resources") < getCriterionIndex(this.criteria, "areas") &&
      Boolean(findCriterion(this.criteria, "resources")?.selected);
    this.setShown(isSingleArea || isDoctorChosen, "resources");
    if (hidesDoctors(findSelectedActivityRecord(this.criteria))) this.setShown(false, "resources");
    if (isExactlyOne(findSelectedInsuranceRecord(this.criteria)?.isHiddenResource)) this.setDoctorsShown(false);
  }

  /** Shows or hides the list of doctors. To hide it, a combined criterion that contains doctors is split first. */
  private setDoctorsShown(isShown: boolean): void {
    const index = this.criteria.findIndex(({ combinedCriteria }) =>
      combinedCriteria.some(({ name }) => name === "resources"),
    );
    const [first, second] = this.criteria[index]?.combinedCriteria ?? [];
    if (!isShown && first && second) {
      this.applyAction({ type: "REPLACE_CRITERION_AT_INDEX", index, criterion: { ...first, insideCombined: false } });
      const { criteriaSkeleton } = this.input;
      this.applyAction({
        type: "ADD_CRITERION_AT_INDEX",
        index: reinsertionIndex(second.name, first.name, index, this.criteria, criteriaSkeleton),
        criterion: { ...second, insideCombined: false, response: null, data: null, hasFetched: false },
      });
    }
    this.setShown(isShown, "resources");
  }

  /**
   * Adds the rules for several services. Hides the doctors, unless the patient can choose a doctor for one service of a
   * bundle. Also hides the locations if the bundle needs none. Criteria before the services stay visible.
   */
  private applyCartRules(): void {
    const { multipleCart, bundle } = this.input;
    const isBundle = multipleCart.mode === BUNDLE_CART;
    const canChooseDoctor =
      isBundle &&
      !empty(bundle?.bundle_nominal_search_for) &&
      !isExactlyOne(bundle?.isHiddenResource) &&
      !isExactlyOne(bundle?.isHiddenResourceByInsurance) &&
      (findCriterion(this.criteria, "areas")?.cart.length ?? 0) <= 1;
    const isServiceBefore = (name: CriterionName) =>
      getCriterionIndex(this.criteria, "activities") < getCriterionIndex(this.criteria, name) &&
      getCriterionIndex(this.criteria, "activities") >= 0;
    this.setShown(canChooseDoctor || !isServiceBefore("resources"), "resources");
    if (isBundle && (toInteger(bundle?.isHiddenArea) || 0) !== 0 && isServiceBefore("areas"))
      this.setShown(false, "areas");
  }
}

/** Returns the actions that show or hide other criteria after a selection. */
export function getVisibilityChanges(
  input: VisibilityInput,
  name: CriterionName,
  selection: CriterionSelection,
): CriteriaAction[] {
  const rules = new VisibilityRules(input);
  if (isNoSelection(selection)) rules.clearSelection(name);
  else rules.applyRules(name, selection);
  return rules.changes;
}
