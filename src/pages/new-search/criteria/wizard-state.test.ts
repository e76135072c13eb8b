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
const createCriteria = (selections: Selections, settings?: Partial<SearchSettings>) =>
  applySelections(buildCriteria(settings).criteria, selections);
const service = (code?: number) => ({
  selected: { ...createServiceItem(), subItem: { ...createItem("101"), bookability: code } },
});
const createSelection = (code?: number) => ({ selected: { ...createItem("1"), bookability: code } });

test.each<[string, Selections, Partial<SearchSettings>, string]>([
  ["only the first compulsory criterion", {}, {}, "activities"],
  [
    "all criteria after a selection in the compulsory one",
    { activities: service() },
    {},
    "activities,insurances,areas,resources,dates,times",
  ],
  [
    "the criteria up to the next compulsory one",
    { activities: service() },
    { isCompulsory: (name) => name === "areas" },
    "activities,insurances,areas",
  ],
  [
    "all criteria if the compulsory location is in the cart",
    { activities: service(), areas: { cart: [createItem("4")] } },
    { isCompulsory: (name) => name === "areas" },
    "activities,insurances,areas,resources,dates,times",
  ],
  [
    "no hidden criteria",
    { activities: service(), insurances: { isHidden: true } },
    {},
    "activities,areas,resources,dates,times",
  ],
])("shows %s", (_, selections, settings, names) => {
  expect(
    visibleWizardCriteria(createCriteria(selections, settings))
      .map(({ name }) => name)
      .join(),
  ).toBe(names);
});

const button = (deferredButtonLabel: string, readFromInsurance = false) => ({
  showDeferredButton: true,
  deferredButtonLabel,
  notBookable: false,
  readFromInsurance,
});
const first: Partial<SearchSettings> = { insurancesOrder: 0 };

test.each<[string, Selections, object, Partial<SearchSettings>?]>([
  ["free times", { activities: service(1) }, { showDeferredButton: false, notBookable: false }],
  ["a request by mail", { activities: service(2) }, button("Deferred Email Btn")],
  ["a request on the clinic's form", { activities: service(3) }, button("Deferred Url Btn")],
  [
    "no request button while a compulsory insurance is missing",
    { activities: service(2) },
    { showDeferredButton: false, notBookable: false },
    { isCompulsory: () => true },
  ],
  [
    "a request if the service hides the compulsory insurance",
    { activities: service(2), insurances: { isHidden: true } },
    button("Deferred Email Btn"),
    { isCompulsory: () => true },
  ],
  ["no booking if the service cannot be booked", { activities: service(0) }, { notBookable: true }],
  [
    "no booking if the doctor cannot be booked",
    { activities: service(), resources: createSelection(0) },
    { notBookable: true },
  ],
  [
    "a request because of the insurance",
    { activities: service(), insurances: createSelection(4) },
    button("Deferred Email Btn", true),
  ],
  [
    "no request button while the service is missing",
    { insurances: createSelection(4) },
    { showDeferredButton: false },
    first,
  ],
  [
    "a request because of an insurance before the service",
    { insurances: createSelection(4), activities: service() },
    button("Deferred Email Btn", true),
    first,
  ],
])("leads to %s", (_, selections, state, settings) => {
  expect(deferredButtonState(createCriteria(selections, settings), true)).toMatchObject(state);
});

test("asks a visitor to sign in before a request", () => {
  const { deferredButtonLabel } = deferredButtonState(createCriteria({ activities: service(2) }), false);
  expect(deferredButtonLabel).toBe("Kiv Log In To Continue");
});

test("enables the search once all lists have loaded and all compulsory criteria have a selection", () => {
  const loadedCriteria = createCriteria({ activities: service() }).map((criterion) => ({
    ...criterion,
    hasFetched: true,
  }));
  const createBundleCart = (bundle_error: string): MultipleCart => ({
    cart: [{ bundle_error } as never],
    mode: "BUNDLE_CART",
  });
  const emptyCart: MultipleCart = { cart: [], mode: null };
  expect(searchButtonEnabled(loadedCriteria, emptyCart, false)).toBe(true);
  expect(searchButtonEnabled(loadedCriteria, emptyCart, true)).toBe(false);
  expect(searchButtonEnabled(loadedCriteria, createBundleCart("full"), false)).toBe(false);
  expect(searchButtonEnabled(loadedCriteria, createBundleCart(""), false)).toBe(true);
  expect(searchButtonEnabled(applySelections(loadedCriteria, { dates: { hasFetched: false } }), emptyCart, false)).toBe(
    false,
  );
  expect(
    searchButtonEnabled(applySelections(loadedCriteria, { activities: { selected: null } }), emptyCart, false),
  ).toBe(false);
});

test.each<[string, Partial<SearchSettings>, string, boolean, object]>([
  ["off", first, "", false, { isInsuranceNRESelected: false, prescriptionFormSelectorVisible: false }],
  ["with a code", first, "12", true, { isInsuranceNRESelected: false, prescriptionCode: "12" }],
  ["insurance first", first, "", true, { isInsuranceNRESelected: true, prescriptionInsuranceId: "1" }],
  ["insurance later", {}, "", true, { isInsuranceNRESelected: false, prescriptionFormSelectorVisible: true }],
])("prescriptions: %s", (_, settings, prescriptionCode, isEnabled, flow) => {
  const insurances = { selected: createItem("1", { prescription_code_enabled: "1" }) };
  expect(derivePrescriptionFlow(createCriteria({ insurances }, settings), prescriptionCode, isEnabled)).toMatchObject(
    flow,
  );
});
