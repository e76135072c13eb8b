import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { BOOKABILITY_DEFERRED_LINK, BUNDLE_CART } from "./constants.ts";
import {
  findCriterion,
  getCriterionIndex,
  hasSelection,
  isBookable,
  isDeferredBookability,
  isLocationCriterion,
} from "./criterion-helpers.ts";
import { isNoSelection, joinSelectionTitles } from "./criterion-items.ts";
import { type Criterion, type CriterionName, isGroupedItem, type MultipleCart } from "./criterion-types.ts";
import { getPendingCriterionFields } from "./search-fields.ts";
import type { SearchSettings } from "./search-settings.ts";

const needsSelection = (criterion: Criterion) => criterion.compulsory && !hasSelection(criterion);

/**
 * Returns the criteria that the page shows: those up to the first compulsory one without a selection. Leaves out hidden
 * criteria.
 */
export function visibleWizardCriteria(criteria: readonly Criterion[], isOnlyFirstShown = false): Criterion[] {
  const shownCriteria = criteria.filter(({ isHidden }) => !isHidden);
  const nextIndex = isOnlyFirstShown ? 0 : shownCriteria.findIndex(needsSelection);
  return nextIndex < 0 ? shownCriteria : shownCriteria.slice(0, nextIndex + 1);
}

export interface HiddenSelection {
  name: CriterionName;
  title: string;
  /** True if the item is not available with the other selections. */
  isUnavailable: boolean;
}

/**
 * True if the selected service or insurance can only be requested. The clinic then arranges the rest of the
 * appointment.
 */
const isArrangedByClinic = (criteria: readonly Criterion[]): boolean =>
  criteria.some(({ name, selected }) => {
    const selectedItem = isGroupedItem(selected) ? selected.subItem : selected;
    return (name === "activities" || name === "insurances") && isDeferredBookability(selectedItem?.bookability);
  });

const isDoctorOrLocation = ({ name }: Criterion) => name === "resources" || isLocationCriterion(name);

/**
 * True if the location that the app will select is the one of the patient's last appointment. The app treats this
 * location as a suggestion, and not as the user's choice.
 */
export const isLastBookedAreaSuggestion = (
  criterion: Criterion,
  { lastBookedArea }: Pick<SearchSettings, "lastBookedArea">,
): boolean =>
  isLocationCriterion(criterion.name) &&
  lastBookedArea !== undefined &&
  String(getPendingCriterionFields(criterion).areaid ?? "") === String(lastBookedArea.areaid ?? "");

export const isLastBookedAreaAutoSelected = (
  criterion: Criterion,
  settings: Pick<SearchSettings, "lastBookedArea">,
): boolean => {
  const { autoSelect, selected, cart } = criterion;
  const prevSelection = selected ?? { type: "CART" as const, values: cart };
  return autoSelect && isLastBookedAreaSuggestion({ ...criterion, selected: null, cart: [], prevSelection }, settings);
};

/** Returns the search fields for a doctor and a location that the user wants, but whose criteria are hidden. */
export const getHiddenSearchFields = (
  criteria: readonly Criterion[],
  settings: SearchSettings,
): Record<string, unknown> =>
  Object.assign(
    {},
    ...criteria
      .filter(
        (criterion) =>
          criterion.isHidden && isDoctorOrLocation(criterion) && !isLastBookedAreaSuggestion(criterion, settings),
      )
      .map(getPendingCriterionFields),
  );

/** Returns the doctor and the location that the user wants, if the page does not show their criteria. */
export function getHiddenSelections(criteria: readonly Criterion[]): HiddenSelection[] {
  const visibleCriteria = visibleWizardCriteria(criteria);
  const arrangedByClinic = isArrangedByClinic(criteria);
  return criteria.flatMap((criterion) => {
    const { name, isHidden, isPrefilled, prevSelection, selected, selectedTitle, cart } = criterion;
    if (!isDoctorOrLocation(criterion) || visibleCriteria.includes(criterion) || isPrefilled) return [];
    // Leaves out selections that the appointment does not need: the clinic arranges everything, or the appointment by
    // phone or video has no location.
    if (isHidden && (arrangedByClinic || isLocationCriterion(name))) return [];
    const selection = cart.length > 0 ? { type: "CART" as const, values: cart } : prevSelection;
    const title = selected
      ? selectedTitle
      : selection && !isNoSelection(selection)
        ? joinSelectionTitles(selection)
        : "";
    return title ? { name, title, isUnavailable: isHidden } : [];
  });
}

export interface DeferredButtonState {
  showDeferredButton: boolean;
  deferredButtonLabel: string;
  notBookable: boolean;
  /** True if the request is necessary because of the insurance. */
  readFromInsurance: boolean;
}

function deferredButtonText(code: unknown, isLoggedIn: boolean): string {
  if (!isLoggedIn) return t("Kiv Log In To Continue");
  if (!isDeferredBookability(code)) return "";
  return code === BOOKABILITY_DEFERRED_LINK ? t("Deferred Url Btn") : t("Deferred Email Btn");
}

/** Decides whether the selections lead to free slots or to a request, or cannot be booked. */
export function deferredButtonState(criteria: readonly Criterion[], isLoggedIn: boolean): DeferredButtonState {
  const hiddenButton = {
    showDeferredButton: false,
    deferredButtonLabel: "",
    notBookable: false,
    readFromInsurance: false,
  };
  const createButton = (code: unknown, readFromInsurance: boolean): DeferredButtonState => ({
    ...hiddenButton,
    showDeferredButton: true,
    deferredButtonLabel: deferredButtonText(code, isLoggedIn),
    readFromInsurance,
  });
  const notBookableState = { ...hiddenButton, notBookable: true };
  const activities = findCriterion(criteria, "activities");
  const insurances = findCriterion(criteria, "insurances");
  const resource = findCriterion(criteria, "resources")?.selected;
  const insuranceOffset = getCriterionIndex(criteria, "insurances") - getCriterionIndex(criteria, "activities");

  const service = activities?.selected;
  const serviceCode = isGroupedItem(service) ? service.subItem.bookability : undefined;
  if (isDeferredBookability(serviceCode)) {
    const isInsuranceNext = insurances && !insurances.isHidden && insuranceOffset === 1 && needsSelection(insurances);
    return isInsuranceNext ? hiddenButton : createButton(serviceCode, false);
  }
  if (!isBookable(serviceCode)) return notBookableState;
  if (resource && !isGroupedItem(resource) && !isBookable(resource.bookability)) return notBookableState;

  const insurance = insurances?.selected;
  const insuranceCode = insurance && !isGroupedItem(insurance) ? insurance.bookability : undefined;
  if (!isBookable(insuranceCode)) return notBookableState;
  if (!isDeferredBookability(insuranceCode)) return hiddenButton;
  const isServiceLater = activities !== undefined && insuranceOffset < 0;
  return isServiceLater && !(activities.compulsory && service) ? hiddenButton : createButton(insuranceCode, true);
}

/**
 * True if free slots can be searched: all lists have loaded, nothing compulsory is missing, and everything can be
 * booked.
 */
export function searchButtonEnabled(
  criteria: readonly Criterion[],
  { cart, mode }: MultipleCart,
  notBookable: boolean,
): boolean {
  const shownCriteria = criteria.filter(({ isHidden }) => !isHidden);
  const isReady = shownCriteria.every((criterion) => criterion.hasFetched && !needsSelection(criterion));
  const isBundleBookable = mode !== BUNDLE_CART || cart.every(({ bundle_error }) => empty(bundle_error));
  return isReady && isBundleBookable && !notBookable;
}

export interface PrescriptionFlow {
  /**
   * True if the patient must enter the code of a prescription next, because the first criterion is the insurance and
   * the selected insurance covers prescriptions.
   */
  isInsuranceNRESelected: boolean;
  prescriptionCode: string;
  /** True if the patient is asked whether to start with a prescription. */
  prescriptionFormSelectorVisible: boolean;
  prescriptionInsuranceId: string | null;
  prescriptionInsuranceTags: string | null;
}

export function derivePrescriptionFlow(
  criteria: readonly Criterion[],
  prescriptionCode: string,
  isEnabled: boolean,
): PrescriptionFlow {
  const flow: PrescriptionFlow = {
    isInsuranceNRESelected: false,
    prescriptionCode,
    prescriptionFormSelectorVisible: false,
    prescriptionInsuranceId: null,
    prescriptionInsuranceTags: null,
  };
  const position = getCriterionIndex(criteria, "insurances");
  if (!isEnabled || prescriptionCode || position < 0) return flow;
  if (position > 0) return { ...flow, prescriptionFormSelectorVisible: true };
  const { selected } = criteria[0] as Criterion;
  if (!selected || isGroupedItem(selected) || toInteger(selected.raw?.prescription_code_enabled) !== 1) return flow;
  return {
    ...flow,
    isInsuranceNRESelected: true,
    prescriptionInsuranceId: selected.insurance_id ?? selected.id,
    prescriptionInsuranceTags: selected.insurance_tags ?? null,
  };
}
