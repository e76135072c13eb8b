/*
 * Exercises the functions of `wizard.ts` that decide how far the questions on the page reach,
 * whether the answers end in free times, a request or nowhere, and how prescriptions enter the
 * flow. Small builders produce answers in the two shapes the code tells apart, pairs and single
 * items, and `criteriaWith` merges them into a list made from the settings. The tables then vary
 * answers and settings together, because a question's position and compulsory flag matter as much
 * as its answer.
 */
import { expect, test } from "vitest";
import { answered, build, itemOf, serviceOf } from "../testing.ts";
import type { SearchSettings } from "./settings.ts";
import type { Criterion, CriterionName, MultipleCart } from "./types.ts";
import { deferredButtonState, derivePrescriptionFlow, searchButtonEnabled, visibleWizardCriteria } from "./wizard.ts";

type Answers = Partial<Record<CriterionName, Partial<Criterion>>>;
const criteriaWith = (answers: Answers, settings?: Partial<SearchSettings>) =>
  answered(build(settings).criteria, answers);
/**
 * A pair carries its bookability on `subItem`; a code placed on the outer item would be ignored.
 */
const service = (code?: number) => ({ selected: { ...serviceOf(), subItem: { ...itemOf("101"), bookability: code } } });
/**
 * For doctors and insurances, whose code is read straight from the item when it is not a pair.
 */
const chosen = (code?: number) => ({ selected: { ...itemOf("1"), bookability: code } });

// Hidden questions are filtered out before the first open one is looked for, so they neither
// appear nor stop the list.
test.each<[string, Answers, Partial<SearchSettings>, string]>([
  ["only what has to be answered first", {}, {}, "activities"],
  ["everything once it is", { activities: service() }, {}, "activities,insurances,areas,resources,dates,times"],
  [
    "as far as the next one",
    { activities: service() },
    { isCompulsory: (name) => name === "areas" },
    "activities,insurances,areas",
  ],
  [
    "places have their answers in a cart",
    { activities: service(), areas: { cart: [itemOf("4")] } },
    { isCompulsory: (name) => name === "areas" },
    "activities,insurances,areas,resources,dates,times",
  ],
  [
    "nothing that is hidden",
    { activities: service(), insurances: { isHidden: true } },
    {},
    "activities,areas,resources,dates,times",
  ],
])("shows %s", (_, answers, settings, names) => {
  // Joining the names checks their order as well as their presence.
  expect(
    visibleWizardCriteria(criteriaWith(answers, settings))
      .map(({ name }) => name)
      .join(),
  ).toBe(names);
});

/**
 * Expected state of a shown request button. The second argument is true when the insurance, not
 * the service, makes the request necessary.
 */
const button = (deferredButtonLabel: string, readFromInsurance = false) => ({
  showDeferredButton: true,
  deferredButtonLabel,
  notBookable: false,
  readFromInsurance,
});
/**
 * Position 0 for the insurance matters twice: its request is held back until the service is
 * chosen, and its prescription flag is read at once.
 */
const first: Partial<SearchSettings> = { insurancesOrder: 0 };

// Codes 2 and 4 give the email label and 3 the one for the clinic's form, while 0 blocks booking,
// whether it comes from the service or the doctor. An absent code blocks nothing, which is why the
// row with insurance code 4 gets past the service check.
test.each<[string, Answers, object, Partial<SearchSettings>?]>([
  ["free times", { activities: service(1) }, { showDeferredButton: false, notBookable: false }],
  ["a request by mail", { activities: service(2) }, button("Deferred Email Btn")],
  ["a request on the clinic's form", { activities: service(3) }, button("Deferred Url Btn")],
  [
    "nothing before the insurance that is demanded",
    { activities: service(2) },
    { showDeferredButton: false, notBookable: false },
    { isCompulsory: () => true },
  ],
  [
    "a request where the service has left no insurance to ask for",
    { activities: service(2), insurances: { isHidden: true } },
    button("Deferred Email Btn"),
    { isCompulsory: () => true },
  ],
  ["nowhere", { activities: service(0) }, { notBookable: true }],
  ["nowhere because of the doctor", { activities: service(), resources: chosen(0) }, { notBookable: true }],
  ["a request for the insurance", { activities: service(), insurances: chosen(4) }, button("Deferred Email Btn", true)],
  ["nothing yet while the service is missing", { insurances: chosen(4) }, { showDeferredButton: false }, first],
  [
    "a request for the first insurance",
    { insurances: chosen(4), activities: service() },
    button("Deferred Email Btn", true),
    first,
  ],
])("leads to %s", (_, answers, state, settings) => {
  expect(deferredButtonState(criteriaWith(answers, settings), true)).toMatchObject(state);
});

// Signing in changes the label and not the decision: `showDeferredButton` does not depend on
// `isLoggedIn`.
test("a visitor signs in before asking", () => {
  const { deferredButtonLabel } = deferredButtonState(criteriaWith({ activities: service(2) }), false);
  expect(deferredButtonLabel).toBe("Kiv Log In To Continue");
});

test("free times wait until every list is there and every demanded answer given", () => {
  // Marks all lists as loaded so that each later expectation fails for one reason alone.
  const ready = criteriaWith({ activities: service() }).map((one) => ({ ...one, hasFetched: true }));
  const cart = (bundle_error: string): MultipleCart => ({ cart: [{ bundle_error } as never], mode: "BUNDLE_CART" });
  // With a mode other than `BUNDLE_CART`, the errors of cart items are not examined.
  const none: MultipleCart = { cart: [], mode: null };
  expect(searchButtonEnabled(ready, none, false)).toBe(true);
  expect(searchButtonEnabled(ready, none, true)).toBe(false);
  expect(searchButtonEnabled(ready, cart("full"), false)).toBe(false);
  expect(searchButtonEnabled(ready, cart(""), false)).toBe(true);
  expect(searchButtonEnabled(answered(ready, { dates: { hasFetched: false } }), none, false)).toBe(false);
  // The list itself still counts as loaded; it is the missing compulsory answer that turns the
  // search off.
  expect(searchButtonEnabled(answered(ready, { activities: { selected: null } }), none, false)).toBe(false);
});

// A switched-off feature or a known code ends the flow early, and code "12" is handed back
// unchanged.
test.each<[string, Partial<SearchSettings>, string, boolean, object]>([
  ["off", first, "", false, { isInsuranceNRESelected: false, prescriptionFormSelectorVisible: false }],
  ["with a code", first, "12", true, { isInsuranceNRESelected: false, prescriptionCode: "12" }],
  ["insurance first", first, "", true, { isInsuranceNRESelected: true, prescriptionInsuranceId: "1" }],
  ["insurance later", {}, "", true, { isInsuranceNRESelected: false, prescriptionFormSelectorVisible: true }],
])("prescriptions %s", (_, settings, code, isEnabled, flow) => {
  // The item's id "1" becomes `prescriptionInsuranceId` when the item has no `insurance_id`.
  const insurances = { selected: itemOf("1", { prescription_code_enabled: "1" }) };
  expect(derivePrescriptionFlow(criteriaWith({ insurances }, settings), code, isEnabled)).toMatchObject(flow);
});
