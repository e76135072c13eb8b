/*
 * Checks visibilityChanges by its effect on a list of criteria rather than by the actions it
 * returns. Most tests go through hiddenAfter, which builds the criteria, lays earlier answers over
 * them, replays the returned actions with criteriaReducer and joins the names still hidden. Those
 * names come out in list order, so an expected text depends on the settings that order the
 * criteria. The last test does the same steps by hand, because it also checks where the visible
 * criteria end up.
 */
import { expect, test } from "vitest";
import { answered, build, itemOf, serviceOf } from "../testing.ts";
import { criteriaReducer } from "./reducer.ts";
import type { SearchSettings } from "./settings.ts";
import type { Bundle, Criterion, CriterionName, MultipleCart, Selection } from "./types.ts";
import { visibilityChanges } from "./visibility.ts";

const none = { id: "CRITERION_NO_SELECTION", title: "" };
/**
 * The default for cases about a single service. If the cart rule ran with it, the missing mode
 * would hide the doctors after any service, and the cases that expect nothing hidden would fail.
 */
const noCart: MultipleCart = { cart: [], mode: null };

/**
 * The settings shape the list, while before overrides fields of single criteria as they stood
 * ahead of the answer. Without cart and bundle, noCart and null are used.
 */
interface Case {
  settings?: Partial<SearchSettings>;
  before?: Partial<Record<CriterionName, Partial<Criterion>>>;
  cart?: MultipleCart;
  bundle?: Partial<Bundle>;
}

/** Who is hidden after the answer. */
function hiddenAfter(name: CriterionName, selection: Selection, { settings, before = {}, cart, bundle }: Case = {}) {
  const { criteria, criteriaSkeleton } = build(settings);
  const situation = {
    criteria: answered(criteria, before),
    criteriaSkeleton,
    multipleCart: cart ?? noCart,
    bundle: (bundle as Bundle) ?? null,
  };
  // The actions build on one another and some carry an index, so they are replayed in order from
  // the same list that visibilityChanges was given.
  const after = visibilityChanges(situation, name, selection).reduce(criteriaReducer, situation.criteria);
  return after.flatMap((criterion) => (criterion.isHidden ? criterion.name : [])).join();
}

/**
 * Puts the insurance at position 0, where its bookability decides about all the criteria after it.
 */
const insurancesFirst: Case = { settings: { insurancesOrder: 0 } };
const hidden = { isHidden: true };
const all = "activities,areas,resources,dates,times";

// Each row holds a title, the answered criterion, the answer, the situation and the names expected
// to be hidden. The fields under before matter as much as the answer: with two places in the cart
// of areas the doctors are hidden, with one they show again, though the answer is item 5 both
// times.
test.each<[string, CriterionName, Selection, Case, string]>([
  [
    "a service by request leaves the insurance",
    "activities",
    serviceOf({ kivBookability: 2 }),
    {},
    "areas,resources,dates,times",
  ],
  [
    "unless that comes later",
    "activities",
    serviceOf({ kivBookability: 2 }),
    { settings: { insurancesOrder: 2 } },
    "areas,insurances,resources,dates,times",
  ],
  ["a code that is a text says nothing", "activities", serviceOf({ kivBookability: "0" }), {}, ""],
  [
    "a service without a choice of doctor",
    "activities",
    serviceOf({ isHiddenResourceByActivity: "1" }),
    {},
    "resources",
  ],
  ["a remote service", "activities", serviceOf({ isHiddenArea: "2" }), {}, "areas"],
  [
    "but a chosen place stays",
    "activities",
    serviceOf({ isHiddenArea: 1 }),
    { before: { areas: { cart: [itemOf("4")] } } },
    "",
  ],
  [
    "as it does after a reload, before its list has come",
    "activities",
    serviceOf({ isHiddenArea: 1 }),
    { before: { areas: { prevSelection: { type: "SIMPLE", values: [{ id: "4" }] } } } },
    "",
  ],
  [
    "nor does a service bring back a doctor whom the insurance before it leaves to the clinic",
    "activities",
    serviceOf(),
    {
      settings: { entryEntity: "resource" },
      before: {
        insurances: { selected: itemOf("1", { isHiddenResource: 1 }) },
        resources: { ...hidden, selected: itemOf("3") },
      },
    },
    "resources",
  ],
  [
    "an ordinary service shows what another had hidden",
    "activities",
    serviceOf(),
    { before: { areas: hidden, dates: hidden, resources: hidden } },
    "",
  ],
  ["a first insurance that cannot be booked", "insurances", itemOf("1", { kivBookability: 0 }), insurancesFirst, all],
  ["a first insurance by request", "insurances", itemOf("1", { kivBookability: 3 }), insurancesFirst, ""],
  [
    "the last insurance is one like any other",
    "insurances",
    { ...itemOf("1", { kivBookability: 0 }), id: "CRITERION_PRESELECTED_INSURANCE" },
    insurancesFirst,
    all,
  ],
  [
    "an insurance by request after the service",
    "insurances",
    itemOf("1", { kivBookability: 2 }),
    { before: { activities: { selected: serviceOf() } } },
    "areas,resources,dates,times",
  ],
  ["an insurance without a choice of doctor", "insurances", itemOf("1", { isHiddenResource: 1 }), {}, "resources"],
  [
    "a doctor who cannot be booked",
    "resources",
    itemOf("1", { kivBookability: 0 }),
    { settings: { entryEntity: "resource" } },
    "insurances,activities,areas,dates,times",
  ],
  [
    "several places have no common doctor",
    "areas",
    itemOf("5"),
    { before: { areas: { cart: [itemOf("4"), itemOf("5")] } } },
    "resources",
  ],
  [
    "a doctor chosen before stays, at several places",
    "areas",
    itemOf("5"),
    {
      settings: { entryEntity: "resource" },
      before: { resources: { selected: itemOf("1") }, areas: { cart: [itemOf("4"), itemOf("5")] } },
    },
    "",
  ],
  [
    "one place again has doctors",
    "areas",
    itemOf("5"),
    { before: { areas: { cart: [itemOf("5")] }, resources: hidden } },
    "",
  ],
])("%s", (_, name, selection, before, after) => {
  expect(hiddenAfter(name, selection, before)).toBe(after);
});

// The doctor stands first here, so no earlier answer is replayed and showing all the criteria has
// the last word.
test("a search without a service can start again when the doctor's answer is taken back", () => {
  const before = { activities: hidden, areas: hidden, insurances: hidden, dates: hidden, times: hidden };
  const settings = { entryEntity: "resource" } as const;
  expect(hiddenAfter("resources", none, { settings, before })).toBe("");
});

// Both resources and dates start hidden. Withdrawing shows them, then the replayed service hides
// only resources again.
test("taking an answer back leaves hidden what the earlier answers hide", () => {
  const before = { activities: { selected: serviceOf({ isHiddenResource: 1 }) }, resources: hidden, dates: hidden };
  expect(hiddenAfter("insurances", none, { before })).toBe("resources");
});

test.each([
  ["all questions", {}, ""],
  ["all but the doctor, whom the service leaves to the clinic", { isHiddenResource: 1 }, "resources"],
  ["all but the place, which a remote service has not", { isHiddenArea: 1 }, "areas"],
])("an insurance in place of one by request brings back %s", (_, service, after) => {
  // The criteria still hold insurance 1 while insurance 2 is passed as the answer, so the rule has
  // to read its flags from the argument.
  const answers = { activities: { selected: serviceOf(service) }, insurances: { selected: itemOf("1") } };
  const before = { ...answers, areas: hidden, resources: hidden, dates: hidden, times: hidden };
  expect(hiddenAfter("insurances", itemOf("2"), { before })).toBe(after);
});

// At position 2 the insurance doesn't directly follow the service at 0, so the service rule isn't
// run again. Its flag must still win over the 0 of the insurance.
test("an insurance further on brings no doctor back where the service has none", () => {
  const settings = { insurancesOrder: 2 };
  const before = { activities: { selected: serviceOf({ isHiddenResource: 1 }) }, resources: hidden };
  expect(hiddenAfter("insurances", itemOf("1", { isHiddenResource: 0 }), { settings, before })).toBe("resources");
});

// The manual cart never allows a doctor. The set does so only with bundle_nominal_search_for
// filled, and its isHiddenArea hides the places as well. The last result names areas first because
// of the list order, although resources is hidden first.
test("several services have no common doctor, unless the set names whose he is", () => {
  const entry = { typologyid: "10", activityid: "101", typologyTitle: "", activityTitle: "" };
  const manual: MultipleCart = { cart: [entry, entry], mode: "MANUAL_CART" };
  const set: MultipleCart = { cart: [entry, entry], mode: "BUNDLE_CART" };
  expect(hiddenAfter("activities", serviceOf(), { cart: manual })).toBe("resources");
  expect(hiddenAfter("activities", serviceOf(), { cart: set, bundle: { bundle_nominal_search_for: "101" } })).toBe("");
  expect(hiddenAfter("activities", serviceOf(), { cart: set, bundle: { isHiddenArea: "1" } })).toBe("areas,resources");
});

test("a box that also searches doctors falls apart when no doctor can be chosen", () => {
  const { criteria, criteriaSkeleton } = build({ secondEntity: "resource", insurancesOrder: 0 });
  const situation = { criteria, criteriaSkeleton, multipleCart: noCart, bundle: null };
  const changes = visibilityChanges(situation, "insurances", itemOf("1", { isHiddenResource: 1 }));
  const after = changes.reduce(criteriaReducer, criteria);
  // Names in brackets are hidden. Listing the visible ones too shows that both parts of the box
  // stand in their proper places.
  expect(after.map(({ name, isHidden }) => (isHidden ? `(${name})` : name)).join()).toBe(
    "insurances,activities,areas,(resources),dates,times",
  );
});
