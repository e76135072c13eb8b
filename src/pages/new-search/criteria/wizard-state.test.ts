/*
 * Checks the pure functions that turn a list of criteria into what the search page shows: which
 * criteria are visible, whether the visitor gets slots or a request button, when the search button
 * works, and when a prescription code is asked for. Each case builds a fresh criteria list from
 * settings, lays its selections over it and passes the result to one function. Because the
 * settings decide the order of criteria and which are compulsory, the same selections can lead to
 * different results. The tables compare names, labels and flags and need no rendered page.
 */
import { expect, test } from "vitest";
import { applySelections, buildCriteria, createItem, createServiceItem } from "../testing.ts";
import type { Criterion, CriterionName, MultipleCart } from "./criterion-types.ts";
import type { SearchSettings } from "./search-settings.ts";
import {
  deferredButtonState,
  derivePrescriptionFlow,
  searchButtonEnabled,
  visibleWizardCriteria,
} from "./wizard-state.ts";

type Selections = Partial<Record<CriterionName, Partial<Criterion>>>;
/**
 * Settings go in first, since they fix order and compulsory flags; the selections are then laid
 * over the finished list.
 */
const createCriteria = (selections: Selections, settings?: Partial<SearchSettings>) =>
  applySelections(buildCriteria(settings).criteria, selections);
/**
 * The code sits on the sub-item because `deferredButtonState` reads a grouped service's
 * bookability there. Without an argument it stays undefined, which counts as bookable and not
 * deferred, so later checks of the doctor and insurance are reached.
 */
const createServiceSelection = (bookability?: number) => ({
  selected: { ...createServiceItem(), subItem: { ...createItem("101"), bookability } },
});
/**
 * Builds an ungrouped item with the code on the item itself. The doctor and insurance checks skip
 * grouped items, so a service-shaped selection would not trigger them.
 */
const createSelection = (bookability?: number) => ({ selected: { ...createItem("1"), bookability } });

// The list is cut just after the first visible compulsory criterion that lacks a selection. With
// `areas` compulsory and unanswered, its index is 2, so `slice(0, 3)` leaves three names. A filled
// cart counts as a selection too, which lets the list run to its end.
test.each<[string, Selections, Partial<SearchSettings>, string]>([
  ["only the first compulsory criterion", {}, {}, "activities"],
  [
    "all criteria after a selection in the compulsory one",
    { activities: createServiceSelection() },
    {},
    "activities,insurances,areas,resources,dates,times",
  ],
  [
    "the criteria up to the next compulsory one",
    { activities: createServiceSelection() },
    { isCompulsory: (name) => name === "areas" },
    "activities,insurances,areas",
  ],
  [
    "all criteria if the compulsory location is in the cart",
    { activities: createServiceSelection(), areas: { cart: [createItem("4")] } },
    { isCompulsory: (name) => name === "areas" },
    "activities,insurances,areas,resources,dates,times",
  ],
  [
    "no hidden criteria",
    { activities: createServiceSelection(), insurances: { isHidden: true } },
    {},
    "activities,areas,resources,dates,times",
  ],
])("shows %s", (_, selections, settings, expectedNames) => {
  expect(
    visibleWizardCriteria(createCriteria(selections, settings))
      .map(({ name }) => name)
      .join(),
  ).toBe(expectedNames);
});

const createButtonState = (deferredButtonLabel: string, readFromInsurance = false) => ({
  showDeferredButton: true,
  deferredButtonLabel,
  notBookable: false,
  readFromInsurance,
});
/**
 * Moves the insurance ahead of the service. The offset between the two turns negative in
 * `deferredButtonState`, and the insurance gets position 0 in `derivePrescriptionFlow`.
 */
const insurancesFirst: Partial<SearchSettings> = { insurancesOrder: 0 };

// The service's code is judged before the doctor's and the insurance's. Code 2 with everything
// compulsory gives no button yet, as the insurance directly after the service (offset 1) is
// unanswered; hiding that insurance brings the button back. An insurance with code 4 that precedes
// the service has to wait until a service is selected.
test.each<[string, Selections, object, Partial<SearchSettings>?]>([
  [
    "slots, but no deferred request, for a bookable service",
    { activities: createServiceSelection(1) },
    { showDeferredButton: false, notBookable: false },
  ],
  ["a deferred request by email", { activities: createServiceSelection(2) }, createButtonState("Deferred Email Btn")],
  [
    "a deferred request on the clinic's own form",
    { activities: createServiceSelection(3) },
    createButtonState("Deferred Url Btn"),
  ],
  [
    "no deferred request while a compulsory insurance is missing",
    { activities: createServiceSelection(2) },
    { showDeferredButton: false, notBookable: false },
    { isCompulsory: () => true },
  ],
  [
    "a deferred request if the service hides the compulsory insurance",
    { activities: createServiceSelection(2), insurances: { isHidden: true } },
    createButtonState("Deferred Email Btn"),
    { isCompulsory: () => true },
  ],
  [
    "neither slots nor a request if the service cannot be booked",
    { activities: createServiceSelection(0) },
    { notBookable: true },
  ],
  [
    "neither slots nor a request if the doctor cannot be booked",
    { activities: createServiceSelection(), resources: createSelection(0) },
    { notBookable: true },
  ],
  [
    "a deferred request because of the insurance",
    { activities: createServiceSelection(), insurances: createSelection(4) },
    createButtonState("Deferred Email Btn", true),
  ],
  [
    "no deferred request while the service is missing",
    { insurances: createSelection(4) },
    { showDeferredButton: false },
    insurancesFirst,
  ],
  [
    "a deferred request because of an insurance that was selected before the service",
    { insurances: createSelection(4), activities: createServiceSelection() },
    createButtonState("Deferred Email Btn", true),
    insurancesFirst,
  ],
])("offers %s", (_, selections, expectedState, settings) => {
  // `toMatchObject` compares just the listed fields, so a row such as `{ notBookable: true }` says
  // nothing about the label.
  expect(deferredButtonState(createCriteria(selections, settings), true)).toMatchObject(expectedState);
});

test("the button for deferred requests asks visitors to sign in", () => {
  // The sign-in label is chosen before the bookability code is looked at, so code 2 does not
  // produce the email label here.
  const { deferredButtonLabel } = deferredButtonState(createCriteria({ activities: createServiceSelection(2) }), false);
  expect(deferredButtonLabel).toBe("Kiv Log In To Continue");
});

test("enables the search once all lists have loaded and all compulsory criteria have a selection", () => {
  const loadedCriteria = createCriteria({ activities: createServiceSelection() }).map((criterion) => ({
    ...criterion,
    hasFetched: true,
  }));
  // The cast admits an item with a single field, which is enough because `searchButtonEnabled`
  // reads nothing else from cart items.
  const createBundleCart = (bundle_error: string): MultipleCart => ({
    cart: [{ bundle_error } as never],
    mode: "BUNDLE_CART",
  });
  const emptyCart: MultipleCart = { cart: [], mode: null };
  expect(searchButtonEnabled(loadedCriteria, emptyCart, false)).toBe(true);
  expect(searchButtonEnabled(loadedCriteria, emptyCart, true)).toBe(false);
  expect(searchButtonEnabled(loadedCriteria, createBundleCart("full"), false)).toBe(false);
  expect(searchButtonEnabled(loadedCriteria, createBundleCart(""), false)).toBe(true);
  // `dates` is not compulsory here, yet a visible list that is still loading blocks the search.
  expect(searchButtonEnabled(applySelections(loadedCriteria, { dates: { hasFetched: false } }), emptyCart, false)).toBe(
    false,
  );
  expect(
    searchButtonEnabled(applySelections(loadedCriteria, { activities: { selected: null } }), emptyCart, false),
  ).toBe(false);
});

test.each<[string, Partial<SearchSettings>, string, boolean, object]>([
  [
    "does not ask for a prescription if the clinic has turned that off",
    insurancesFirst,
    "",
    false,
    { isInsuranceNRESelected: false, prescriptionFormSelectorVisible: false },
  ],
  [
    "does not ask again for a prescription whose code is known",
    insurancesFirst,
    "12",
    true,
    { isInsuranceNRESelected: false, prescriptionCode: "12" },
  ],
  [
    "asks for the code after an insurance that covers prescriptions",
    insurancesFirst,
    "",
    true,
    { isInsuranceNRESelected: true, prescriptionInsuranceId: "1" },
  ],
  [
    "asks first whether there is a prescription if the insurance comes later",
    {},
    "",
    true,
    { isInsuranceNRESelected: false, prescriptionFormSelectorVisible: true },
  ],
])("%s", (_, settings, prescriptionCode, isEnabled, expectedFlow) => {
  // The flag is a string, as `derivePrescriptionFlow` converts it to an integer before comparing
  // it with 1.
  const insurances = { selected: createItem("1", { prescription_code_enabled: "1" }) };
  // The position is tested before the selection. In the last row the insurance is not first, so
  // the patient gets the general question even though the selected insurance covers prescription
  // codes.
  expect(derivePrescriptionFlow(createCriteria({ insurances }, settings), prescriptionCode, isEnabled)).toMatchObject(
    expectedFlow,
  );
});
