import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { BOOKABILITY_DEFERRED_LINK, BUNDLE_CART } from "./constants.ts";
import { isNoSelection, wishTitle } from "./items.ts";
import { findCriterion, isAnswered, isBookable, isDeferredBookability, isLocation, positionOf } from "./keys.ts";
import { waitingFields } from "./search-fields.ts";
import type { SearchSettings } from "./settings.ts";
import { type Criterion, type CriterionName, isPair, type MultipleCart } from "./types.ts";

const isOpen = (criterion: Criterion) => criterion.compulsory && !isAnswered(criterion);

/** The questions on the page: those up to the first that has to be answered and is not. */
export function visibleWizardCriteria(criteria: readonly Criterion[], onlyFirst = false): Criterion[] {
  const asked = criteria.filter(({ isHidden }) => !isHidden);
  const next = onlyFirst ? 0 : asked.findIndex(isOpen);
  return next < 0 ? asked : asked.slice(0, next + 1);
}

export interface OpenWish {
  name: CriterionName;
  title: string;
  /** The answers so far leave no such choice. */
  isLost: boolean;
}

/** Service or insurance leave the rest to the clinic, so that nothing else is asked. */
const isArranged = (criteria: readonly Criterion[]): boolean =>
  criteria.some(({ name, selected }) => {
    const answer = isPair(selected) ? selected.subItem : selected;
    return (name === "activities" || name === "insurances") && isDeferredBookability(answer?.bookability);
  });

const namesWish = ({ name }: Criterion) => name === "resources" || isLocation(name);

/** Where the patient was last time is only a suggestion. */
export const isSuggested = (criterion: Criterion, { lastArea }: Pick<SearchSettings, "lastArea">): boolean =>
  isLocation(criterion.name) &&
  lastArea !== undefined &&
  String(waitingFields(criterion).areaid ?? "") === String(lastArea.areaid ?? "");

/** The page has answered so by itself: nobody has chosen the place of the last visit. */
export const isLastPlace = (criterion: Criterion, settings: Pick<SearchSettings, "lastArea">): boolean => {
  const { autoSelect, selected, cart } = criterion;
  const prevSelection = selected ?? { type: "CART" as const, values: cart };
  return autoSelect && isSuggested({ ...criterion, selected: null, cart: [], prevSelection }, settings);
};

/** The doctor and the place that hidden questions would show, by the search's own names. */
export const wishesBehind = (criteria: readonly Criterion[], settings: SearchSettings): Record<string, unknown> =>
  Object.assign(
    {},
    ...criteria
      .filter((criterion) => criterion.isHidden && namesWish(criterion) && !isSuggested(criterion, settings))
      .map(waitingFields),
  );

/** The doctor or place that the person wants and that no question on the page shows. */
export function openWishes(criteria: readonly Criterion[]): OpenWish[] {
  const onPage = visibleWizardCriteria(criteria);
  const isForClinic = isArranged(criteria);
  return criteria.flatMap((criterion) => {
    const { name, isHidden, isFilledIn, prevSelection, selected, selectedTitle, cart } = criterion;
    if (!namesWish(criterion) || onPage.includes(criterion) || isFilledIn) return [];
    // A visit by telephone or video has no place that anybody could miss.
    if (isHidden && (isForClinic || isLocation(name))) return [];
    const wish = cart.length > 0 ? { type: "CART" as const, values: cart } : prevSelection;
    const title = selected ? selectedTitle : wish && !isNoSelection(wish) ? wishTitle(wish) : "";
    return title ? { name, title, isLost: isHidden } : [];
  });
}

export interface DeferredButtonState {
  showDeferredButton: boolean;
  deferredButtonLabel: string;
  notBookable: boolean;
  /** The clinic arranges it because of the insurance. */
  readFromInsurance: boolean;
}

function deferredButtonText(code: unknown, isLoggedIn: boolean): string {
  if (!isLoggedIn) return t("Kiv Log In To Continue");
  if (!isDeferredBookability(code)) return "";
  return code === BOOKABILITY_DEFERRED_LINK ? t("Deferred Url Btn") : t("Deferred Email Btn");
}

/** Whether the answers lead to free times, to a request, or nowhere. */
export function deferredButtonState(criteria: readonly Criterion[], isLoggedIn: boolean): DeferredButtonState {
  const none = { showDeferredButton: false, deferredButtonLabel: "", notBookable: false, readFromInsurance: false };
  const button = (code: unknown, readFromInsurance: boolean): DeferredButtonState => ({
    ...none,
    showDeferredButton: true,
    deferredButtonLabel: deferredButtonText(code, isLoggedIn),
    readFromInsurance,
  });
  const blocked = { ...none, notBookable: true };
  const activities = findCriterion(criteria, "activities");
  const insurances = findCriterion(criteria, "insurances");
  const resource = findCriterion(criteria, "resources")?.selected;
  const order = positionOf(criteria, "insurances") - positionOf(criteria, "activities");

  const service = activities?.selected;
  const serviceCode = isPair(service) ? service.subItem.bookability : undefined;
  if (isDeferredBookability(serviceCode)) {
    const isInsuranceNext = insurances && !insurances.isHidden && order === 1 && isOpen(insurances);
    return isInsuranceNext ? none : button(serviceCode, false);
  }
  if (!isBookable(serviceCode)) return blocked;
  if (resource && !isPair(resource) && !isBookable(resource.bookability)) return blocked;

  const insurance = insurances?.selected;
  const insuranceCode = insurance && !isPair(insurance) ? insurance.bookability : undefined;
  if (!isBookable(insuranceCode)) return blocked;
  if (!isDeferredBookability(insuranceCode)) return none;
  const isServiceLater = activities !== undefined && order < 0;
  return isServiceLater && !(activities.compulsory && service) ? none : button(insuranceCode, true);
}

/** Free times can be looked for: nothing is on its way, missing or impossible. */
export function searchButtonEnabled(
  criteria: readonly Criterion[],
  { cart, mode }: MultipleCart,
  notBookable: boolean,
): boolean {
  const asked = criteria.filter(({ isHidden }) => !isHidden);
  const isReady = asked.every((criterion) => criterion.hasFetched && !isOpen(criterion));
  const isBundleBookable = mode !== BUNDLE_CART || cart.every(({ bundle_error }) => empty(bundle_error));
  return isReady && isBundleBookable && !notBookable;
}

export interface PrescriptionFlow {
  /** The chosen insurance works with a prescription's code. */
  isInsuranceNRESelected: boolean;
  prescriptionCode: string;
  /** The patient is asked whether to begin with a prescription. */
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
  const position = positionOf(criteria, "insurances");
  if (!isEnabled || prescriptionCode || position < 0) return flow;
  if (position > 0) return { ...flow, prescriptionFormSelectorVisible: true };
  const { selected } = criteria[0] as Criterion;
  if (!selected || isPair(selected) || wholeNumber(selected.raw?.prescription_code_enabled) !== 1) return flow;
  return {
    ...flow,
    isInsuranceNRESelected: true,
    prescriptionInsuranceId: selected.insurance_id ?? selected.id,
    prescriptionInsuranceTags: selected.insurance_tags ?? null,
  };
}
