/*
 * Checks which criteria of the search disappear or come back when a selection is made or cleared.
 * Most tests go through one helper, which builds the criteria, puts an earlier state on them, asks
 * for the visibility changes and runs these through the real reducer, so the changes and their
 * application are tested together. The expected values are the names of the hidden criteria,
 * joined by commas in the order of the search. The last test runs the same steps by itself,
 * because it also checks which criteria exist and in what order.
 */
import { expect, test } from "vitest";
import { applySelections, buildCriteria, createItem, createServiceItem } from "../testing.ts";
import { criteriaReducer } from "./criteria-reducer.ts";
import type { Bundle, Criterion, CriterionName, CriterionSelection, MultipleCart } from "./criterion-types.ts";
import type { SearchSettings } from "./search-settings.ts";
import { getVisibilityChanges } from "./visibility-changes.ts";

/**
 * Selecting an item with this id takes the answer back instead of giving one.
 */
const noSelection = { id: "CRITERION_NO_SELECTION", title: "" };
const EMPTY_CART: MultipleCart = { cart: [], mode: null };

/**
 * What a test changes about the default search. A part that is left out keeps the default: the
 * builder's own settings, no earlier selections, an empty cart and no bundle.
 */
interface Case {
  settings?: Partial<SearchSettings>;
  /**
   * The state before the visibility changes are computed. The helper does not store the new
   * selection in it, so a test that needs it there adds it, as the cases with locations 4 and 5 do
   * with their cart.
   */
  initialCriteria?: Partial<Record<CriterionName, Partial<Criterion>>>;
  cart?: MultipleCart;
  bundle?: Partial<Bundle>;
}

/** Returns the names of the criteria that are hidden after the selection. */
function getHiddenCriteria(
  name: CriterionName,
  selection: CriterionSelection,
  { settings, initialCriteria = {}, cart, bundle }: Case = {},
) {
  const { criteria, criteriaSkeleton } = buildCriteria(settings);
  // The skeleton goes in as built, without the initial selections. A missing bundle becomes null.
  const input = {
    criteria: applySelections(criteria, initialCriteria),
    criteriaSkeleton,
    multipleCart: cart ?? EMPTY_CART,
    bundle: (bundle as Bundle) ?? null,
  };
  // The reducer starts from the same criteria that the changes were computed from and applies them
  // one after another.
  const nextCriteria = getVisibilityChanges(input, name, selection).reduce(criteriaReducer, input.criteria);
  // Visible criteria yield an empty array, which flatMap drops, so an empty string means that
  // nothing is hidden.
  return nextCriteria.flatMap((criterion) => (criterion.isHidden ? criterion.name : [])).join();
}

/**
 * Puts the insurance before the service, so that every other criterion comes later and can be
 * hidden by it.
 */
const insurancesFirst: Case = { settings: { insurancesOrder: 0 } };
const hiddenCriterion = { isHidden: true };
/**
 * The order matters, because the names are compared as one string.
 */
const otherCriteria = "activities,areas,resources,dates,times";

// Each row holds the title, the criterion, the new selection, the state before it and the names
// expected to be hidden. The flags for doctors and locations occur as text and as numbers, and
// both hide, whereas a service's bookability given as the text "0" hides nothing.
test.each<[string, CriterionName, CriterionSelection, Case, string]>([
  [
    "a service that can only be requested hides all later criteria except the insurance",
    "activities",
    createServiceItem({ kivBookability: 2 }),
    {},
    "areas,resources,dates,times",
  ],
  [
    "a service that can only be requested also hides the insurance if it does not follow the service directly",
    "activities",
    createServiceItem({ kivBookability: 2 }),
    { settings: { insurancesOrder: 2 } },
    "areas,insurances,resources,dates,times",
  ],
  [
    "a service whose bookability code is not a number hides nothing",
    "activities",
    createServiceItem({ kivBookability: "0" }),
    {},
    "",
  ],
  [
    "a service without a choice of doctor hides the doctors",
    "activities",
    createServiceItem({ isHiddenResourceByActivity: "1" }),
    {},
    "resources",
  ],
  ["a remote service hides the locations", "activities", createServiceItem({ isHiddenArea: "2" }), {}, "areas"],
  [
    "a remote service does not hide a selected location",
    "activities",
    createServiceItem({ isHiddenArea: 1 }),
    { initialCriteria: { areas: { cart: [createItem("4")] } } },
    "",
  ],
  [
    "a remote service does not hide a location whose list is still loading",
    "activities",
    createServiceItem({ isHiddenArea: 1 }),
    { initialCriteria: { areas: { prevSelection: { type: "SIMPLE", values: [{ id: "4" }] } } } },
    "",
  ],
  [
    "a service does not show the doctors if an earlier insurance hides them",
    "activities",
    createServiceItem(),
    {
      settings: { entryEntity: "resource" },
      initialCriteria: {
        insurances: { selected: createItem("1", { isHiddenResource: 1 }) },
        resources: { ...hiddenCriterion, selected: createItem("3") },
      },
    },
    "resources",
  ],
  [
    "an ordinary service shows the criteria that the previous service had hidden",
    "activities",
    createServiceItem(),
    { initialCriteria: { areas: hiddenCriterion, dates: hiddenCriterion, resources: hiddenCriterion } },
    "",
  ],
  [
    "an insurance with which nothing can be booked hides all later criteria",
    "insurances",
    createItem("1", { kivBookability: 0 }),
    insurancesFirst,
    otherCriteria,
  ],
  [
    "an insurance that only allows requests hides nothing before a service is selected",
    "insurances",
    createItem("1", { kivBookability: 3 }),
    insurancesFirst,
    "",
  ],
  [
    "the suggested last insurance hides the same criteria as any other",
    "insurances",
    { ...createItem("1", { kivBookability: 0 }), id: "CRITERION_PRESELECTED_INSURANCE" },
    insurancesFirst,
    otherCriteria,
  ],
  [
    "an insurance that only allows requests hides all later criteria after a service is selected",
    "insurances",
    createItem("1", { kivBookability: 2 }),
    { initialCriteria: { activities: { selected: createServiceItem() } } },
    "areas,resources,dates,times",
  ],
  [
    "an insurance without a choice of doctor hides the doctors",
    "insurances",
    createItem("1", { isHiddenResource: 1 }),
    {},
    "resources",
  ],
  [
    "a doctor who cannot be booked hides all later criteria",
    "resources",
    createItem("1", { kivBookability: 0 }),
    { settings: { entryEntity: "resource" } },
    "insurances,activities,areas,dates,times",
  ],
  [
    "several locations hide the doctors",
    "areas",
    createItem("5"),
    { initialCriteria: { areas: { cart: [createItem("4"), createItem("5")] } } },
    "resources",
  ],
  [
    "several locations do not hide a doctor who was selected before them",
    "areas",
    createItem("5"),
    {
      settings: { entryEntity: "resource" },
      initialCriteria: {
        resources: { selected: createItem("1") },
        areas: { cart: [createItem("4"), createItem("5")] },
      },
    },
    "",
  ],
  [
    "a single remaining location shows the doctors again",
    "areas",
    createItem("5"),
    { initialCriteria: { areas: { cart: [createItem("5")] }, resources: hiddenCriterion } },
    "",
  ],
])("%s", (_, name, selection, testCase, expectedNames) => {
  expect(getHiddenCriteria(name, selection, testCase)).toBe(expectedNames);
});

// The doctor itself is not hidden at the start, since it is the criterion being cleared.
test("if the search starts with the doctor, clearing the doctor shows all other criteria again", () => {
  const initialCriteria = {
    activities: hiddenCriterion,
    areas: hiddenCriterion,
    insurances: hiddenCriterion,
    dates: hiddenCriterion,
    times: hiddenCriterion,
  };
  // Without the const assertion the entity would widen to string and no longer fit the type of the
  // settings.
  const settings = { entryEntity: "resource" } as const;
  expect(getHiddenCriteria("resources", noSelection, { settings, initialCriteria })).toBe("");
});

test("clearing a selection keeps criteria hidden that earlier selections hide", () => {
  // Two criteria start hidden, but the service accounts for the doctors alone. The dates must
  // therefore return while the doctors stay hidden.
  const initialCriteria = {
    activities: { selected: createServiceItem({ isHiddenResource: 1 }) },
    resources: hiddenCriterion,
    dates: hiddenCriterion,
  };
  expect(getHiddenCriteria("insurances", noSelection, { initialCriteria })).toBe("resources");
});

// The second column holds the fields of the service selected earlier, which decide what stays
// hidden when the insurance changes.
test.each([
  ["all criteria", {}, ""],
  ["all criteria except the doctors, whom the service hides", { isHiddenResource: 1 }, "resources"],
  ["all criteria except the locations, which a remote service hides", { isHiddenArea: 1 }, "areas"],
])("after an insurance that hides other criteria, selecting another one shows %s", (_, service, expectedNames) => {
  const selections = {
    activities: { selected: createServiceItem(service) },
    insurances: { selected: createItem("1") },
  };
  // Hides everything after the insurance, as if insurance 1 had done so. Whatever is missing from
  // the expected names was shown again by selecting insurance 2.
  const initialCriteria = {
    ...selections,
    areas: hiddenCriterion,
    resources: hiddenCriterion,
    dates: hiddenCriterion,
    times: hiddenCriterion,
  };
  expect(getHiddenCriteria("insurances", createItem("2"), { initialCriteria })).toBe(expectedNames);
});

test("an insurance that is selected after the service does not show the doctors again if the service hides them", () => {
  // Order 2 places the insurance after the locations and still before the doctors.
  const settings = { insurancesOrder: 2 };
  const initialCriteria = {
    activities: { selected: createServiceItem({ isHiddenResource: 1 }) },
    resources: hiddenCriterion,
  };
  // The insurance's 0 does not override the service's 1: one selection that hides the doctors is
  // enough.
  expect(getHiddenCriteria("insurances", createItem("1", { isHiddenResource: 0 }), { settings, initialCriteria })).toBe(
    "resources",
  );
});

test("several services hide the doctors, unless the doctor of one service in their bundle can be chosen", () => {
  // The same entry is used twice, because the carts just need two services.
  const cartEntry = { typologyid: "10", activityid: "101", typologyTitle: "", activityTitle: "" };
  const cartOfSingleServices: MultipleCart = { cart: [cartEntry, cartEntry], mode: "MANUAL_CART" };
  // Differs from the cart above in its mode alone.
  const bundleCart: MultipleCart = { cart: [cartEntry, cartEntry], mode: "BUNDLE_CART" };
  expect(getHiddenCriteria("activities", createServiceItem(), { cart: cartOfSingleServices })).toBe("resources");
  // The bundle names service 101, which is in the cart, so the doctors stay visible.
  expect(
    getHiddenCriteria("activities", createServiceItem(), {
      cart: bundleCart,
      bundle: { bundle_nominal_search_for: "101" },
    }),
  ).toBe("");
  // This bundle names no service for a choice of doctor, so the doctors are hidden along with the
  // locations.
  expect(
    getHiddenCriteria("activities", createServiceItem(), { cart: bundleCart, bundle: { isHiddenArea: "1" } }),
  ).toBe("areas,resources");
});

test("a combined criterion with doctors is split if no doctor can be chosen", () => {
  // With doctors as second entity, services and doctors share one combined criterion, which the
  // insurance precedes.
  const { criteria, criteriaSkeleton } = buildCriteria({ secondEntity: "resource", insurancesOrder: 0 });
  const input = { criteria, criteriaSkeleton, multipleCart: EMPTY_CART, bundle: null };
  const changes = getVisibilityChanges(input, "insurances", createItem("1", { isHiddenResource: 1 }));
  const nextCriteria = changes.reduce(criteriaReducer, criteria);
  // Parentheses mark hidden criteria. After the split, the services stand alone and the doctors
  // return as a hidden criterion of their own behind the locations.
  expect(nextCriteria.map(({ name, isHidden }) => (isHidden ? `(${name})` : name)).join()).toBe(
    "insurances,activities,areas,(resources),dates,times",
  );
});
