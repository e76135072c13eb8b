/*
 * Tests the rules, the navigation and the saving of family members against fake `KIV` objects. The
 * settings tests pass a fake configuration and compare return values. The navigation tests record
 * the steps that the code triggers and compare that record. The saving tests replace `ajaxRest`
 * with a stub that plays the platform and logs the requests that change data. They share the
 * imported `pendingChanges`, so they clear it before saving; otherwise an attempt from an earlier
 * test could influence the next one.
 */
import { afterEach, expect, it, vi } from "vitest";
import { pendingChanges } from "../../../core/page/pending-changes.ts";
import { fakeKivWithSession } from "../../../core/session/session-testing.ts";
import { fakeKiv } from "../../../core/testing.ts";
import type { View } from "../../../framework/index.ts";
import { extendPhrases } from "../../../translations/translator.ts";
import { canGoBackFromFamily, createReturnWithPatient, goBackFromFamily } from "./family-navigation.ts";
import { canAddFamilyMember, getFamilyMemberFormSettings, getFamilyMembers } from "./family-settings.ts";
import { saveFamilyMember } from "./save-family-member.ts";

// `saveTwice` switches to fake timers. Without this reset, later tests would run on a clock that
// only moves when told to.
afterEach(() => void vi.useRealTimers());

/**
 * A setting that the test does not name is undefined, as if the clinic had not configured it.
 * Families are allowed throughout, so only the limit can refuse another member.
 */
const createClinic = (settings: Record<string, unknown> = {}) =>
  fakeKiv({ config: { getInstanceConfig: (name: string) => settings[name], allowFamilies: () => true } });

it("sorts the family by name, ignoring case", () => {
  expect(getFamilyMembers(null)).toEqual([]);
  // Integer keys are enumerated in ascending order, so the input arrives as bruno, Anna, Carla and
  // the expected order must come from the sorting. A comparison by character code would put
  // "bruno" last, because lowercase letters follow uppercase ones.
  expect(getFamilyMembers({ 1: "bruno", 2: "Anna", 3: "Carla" }).map(({ name }) => name)).toEqual([
    "Anna",
    "bruno",
    "Carla",
  ]);
});

// The rows cover a number below its limit, a limit given as text, the exception for the first
// member (0 of 0) and a missing limit, with which even a tenth member is accepted.
it.each([
  [3, 2, true],
  ["3", 3, false],
  [0, 0, true],
  [undefined, 9, true],
])("with a limit of %s and %s family members, another one can be added: %s", (maxRelativesNum, count, canAdd) => {
  expect(canAddFamilyMember(createClinic({ maxRelativesNum }), count)).toBe(canAdd);
});

it("every family member inherits the account holder's contacts, but the address is proposed only for a new one", () => {
  const accountHolder = { phone: "1", email: "a@b.it", city: "Roma" };
  // Runs both cases with the same account holder: undefined stands for a new member, and an object
  // with just an id is enough to count as a known one.
  const [newMemberSettings, knownMemberSettings] = [undefined, { id: "2" }].map((familyMember) =>
    getFamilyMemberFormSettings(createClinic(), accountHolder, familyMember),
  );
  const expectedContacts = { phone: "1", email: "a@b.it" };
  // `toMatchObject` checks only the listed keys. The proposal also contains the seven address
  // fields that this account holder lacks, each with the value undefined.
  expect(newMemberSettings).toMatchObject({ inheritedValues: expectedContacts, proposedValues: { city: "Roma" } });
  expect(knownMemberSettings?.inheritedValues).toEqual(expectedContacts);
  expect(knownMemberSettings?.proposedValues).toBeUndefined();
});

// The first two rows differ only in the setting, and the third shows that `cannot_edit` outweighs
// it. The empty object still counts as a known member without restrictions.
it.each([
  ["locks the contacts", undefined, {}, ["phone", "email"]],
  ["locks no contacts if the clinic allows family members to have their own", 1, {}, []],
  [
    "locks the contacts if the family member's data cannot be edited",
    1,
    { cannot_edit: 1 as const },
    ["phone", "email"],
  ],
])("the form for a family member %s", (_, disableParentAuthorityOverRelatives, familyMember, lockedFields) => {
  expect(
    getFamilyMemberFormSettings(createClinic({ disableParentAuthorityOverRelatives }), {}, familyMember).lockedFields,
  ).toEqual(lockedFields);
});

/**
 * Builds a `KIV` whose stored values and page history both come from `storedValues`, and returns
 * it with the list of steps that the code under test has taken.
 */
function createPageKiv(
  storedValues: Record<string, string>,
  { route = "", memberCount = 1, enableNewSearch = "" } = {},
) {
  const steps: unknown[][] = [];
  // Each recorder appends its name and then its arguments, so `changePage("a")` becomes ["page",
  // "a"]. All recorders share one list, which keeps the order of calls across navigation, storage
  // and events.
  const createStepRecorder =
    (name: string) =>
    (...details: unknown[]) =>
      void steps.push([name, ...details]);
  const KIV = fakeKiv({
    querystring: { enableNewSearch },
    config: { getInstanceConfig: () => undefined },
    localStorage: { get: (name: string) => storedValues[name], set: createStepRecorder("store") },
    getLastPage: () => storedValues.lastPage ?? "",
    getLastPageRoute: () => storedValues.lastPageRoute ?? "",
    getCurrentRoute: () => route,
    getLoggedUser: () => ({ getParentsNumber: () => memberCount }),
    changePage: createStepRecorder("page"),
    goToAnchorPage: createStepRecorder("anchor"),
  });
  // Opening the profile or the list is announced by an event rather than a method call, so these
  // two steps are recorded through listeners.
  KIV.on("profile:edit", createStepRecorder("edit")).on("profile:family:list", createStepRecorder("list"));
  return { KIV, steps };
}

// The first and last rows have no anchor page, so nothing is handed over. For "search/thanks" the
// search version decides: the patient is needed with "" but not with "1", whereas
// "search/deferred" needs the patient even with "1".
it.each([
  [{ lastPage: "reservations", lastPageRoute: "reservations" }, "", false],
  [{ anchorPage: "availabilities", anchorPageRoute: "query/a" }, "", true],
  [{ anchorPage: "search", anchorPageRoute: "search/thanks" }, "", true],
  [{ anchorPage: "search", anchorPageRoute: "search/thanks" }, "1", false],
  [{ anchorPage: "search", anchorPageRoute: "search/deferred" }, "1", true],
  [{ anchorPage: "dossier" }, "", true],
  [{ anchorPage: "patients", anchorPageRoute: "patients/user/4" }, "", true],
  [{ lastPage: "profile" }, "", false],
])(
  "going back to %o (newer search: '%s') selects the new family member there: %s",
  (storedValues, enableNewSearch, isPatientNeeded) => {
    const { KIV, steps } = createPageKiv(storedValues, { enableNewSearch });
    // The optional call covers the case in which no return function exists because the patient is
    // not needed. Then no step is recorded and the length stays 0.
    createReturnWithPatient(KIV)?.("7", { type: "success" });
    expect(steps.length > 0).toBe(isPatientNeeded);
  },
);

it.each([
  [
    "a form that the slot list has opened leads to the slot list",
    { anchorPage: "availabilities" },
    "profile/family/new",
    1,
    "anchor",
  ],
  ["the list of family members leads to the profile", {}, "profile/family/list", 1, "edit"],
  ["the form for the first family member leads to the profile", {}, "profile/family/new", 0, "edit"],
  ["the form for another family member leads to the list", {}, "profile/family/new", 1, "list"],
  ["a family member's data leads to the list", {}, "profile/family/12", 1, "list"],
])("going back from %s", (_, storedValues, route, memberCount, expectedStep) => {
  const { KIV, steps } = createPageKiv(storedValues as Record<string, string>, { route, memberCount });
  goBackFromFamily(KIV);
  // Demands exactly one step without arguments, so a second navigation or an unexpected parameter
  // would fail too.
  expect(steps).toEqual([[expectedStep]]);
  // Users cannot go back to the profile if the clinic hides it.
  const canLeave = (canNavigateToPage: () => boolean) => canGoBackFromFamily(Object.assign(KIV, { canNavigateToPage }));
  // Both calls change the same `KIV`, but each one evaluates its result before the next replaces
  // the permission. Only the routes that lead to the profile ("edit") depend on it; the list and
  // the slot list stay reachable.
  expect([canLeave(() => true), canLeave(() => false)]).toEqual([true, expectedStep !== "edit"]);
});

/**
 * Adds the family member Nora, but the response is lost. Then adds a family member called `name`. If the app asks
 * whether both are the same person, the user confirms it. `isAddedAfter` contains whether the platform's record lists
 * Nora after the first and during the second attempt, or undefined if the platform does not respond.
 */
async function saveTwice(
  isAddedAfter: { first: boolean | undefined; second: boolean | undefined },
  name = "Nora",
  birthday = "",
) {
  // Must come before the first attempt, so that the waiting times during saving run on the fake
  // clock.
  vi.useFakeTimers();
  pendingChanges.clear();
  const { KIV, signIn } = fakeKivWithSession();
  signIn({ parents: { 2: "Leo Ruiz" } });
  const changeRequests: string[] = [];
  // The request stub reads this variable at each call, so changing it between the attempts changes
  // what the platform's record contains.
  let isAdded = isAddedAfter.first;
  KIV.ajaxRest = (async ({ searchPath, ajax }: { searchPath: string; ajax: { options: { method: string } } }) => {
    const { method } = ajax.options;
    // Logged before any answer is chosen, so a request whose response is lost still counts as
    // sent.
    if (method !== "GET") changeRequests.push(`${method} ${searchPath}`);
    if (method === "PUT") return { result: "OK" };
    // Adding never gets an answer here, whether or not the record lists Nora afterwards. Reading
    // fails as well while `isAdded` is undefined, which leaves the result of the attempt unknown.
    if (method === "POST" || isAdded === undefined) return { result: "ERROR", exception: "NO_ANSWER" };
    // Spreading false adds no key, so Nora appears under the id 9 only if `isAdded` is true.
    return { result: "OK", return: { parents: { 2: "Leo Ruiz", ...(isAdded && { 9: "Nora Ruiz" }) } } };
  }) as never;
  const alertTexts: (string | undefined)[] = [];
  // Collects the alert texts in order and answers each dialog that can be rendered with "same" at
  // once, because a question left open would block the saving.
  KIV.commands.setHandlers({
    "KIV:alert": (alert) => void alertTexts.push(alert?.msg),
    "KIV:dialog:show": (view) => void ("render" in view && view.trigger("answer", "same")),
    "KIV:dialog:destroy": () => {},
  });
  const form = { values: {}, showErrors() {}, markSaved: () => false, clearPassword() {}, sendAgain() {} };
  const save = async (fname: string) => {
    const values = { fname, lname: "Ruiz", birthday, privacy: true };
    const savingPromise = saveFamilyMember(KIV, undefined, { values, changes: {} }, form);
    // The promise is not awaited first, because the saving may wait for a timer that only this
    // line moves forward. The 3000 milliseconds have to cover the waiting within one attempt.
    await vi.advanceTimersByTimeAsync(3000);
    await savingPromise;
  };
  await save("Nora");
  // Takes effect only after the first attempt has finished completely, so that attempt never sees
  // the later state.
  isAdded = isAddedAfter.second;
  await save(name);
  return { changeRequests, alertTexts, family: KIV.getLoggedUserData()?.parents };
}

/**
 * The id in "PUT users/9" is the one that the stub gives to Nora, which proves that the second
 * attempt changes her record instead of creating another.
 */
const [addRequest, updateRequest] = ["POST users/7/children", "PUT users/9"];
const [unknownText, notSavedText] = ["Kiv Change Unknown", "Kiv Change Not Made"];

// Each row lists the requests and the alerts of both attempts together. One text with two requests
// therefore means that the second attempt succeeded without either of these warnings.
it.each<[string, Parameters<typeof saveTwice>[0], string[], string[]]>([
  [
    "updates the family member if the first attempt was saved after the check",
    { first: false, second: true },
    [addRequest, updateRequest],
    [notSavedText],
  ],
  [
    "updates the family member if the first attempt was saved while the connection was lost",
    { first: undefined, second: true },
    [addRequest, updateRequest],
    [unknownText],
  ],
  [
    "sends nothing while the result of the first attempt is unknown",
    { first: undefined, second: undefined },
    [addRequest],
    [unknownText, unknownText],
  ],
  [
    "adds the family member if the first attempt was not saved",
    { first: undefined, second: false },
    [addRequest, addRequest],
    [unknownText, notSavedText],
  ],
])(
  "after a lost response, a second attempt to add a family member %s",
  async (_, isAddedAfter, expectedRequests, expectedTexts) => {
    // The arrays must match in full, so an additional request or alert fails the test. The family
    // is left out of the comparison.
    expect(await saveTwice(isAddedAfter)).toMatchObject({
      changeRequests: expectedRequests,
      alertTexts: expectedTexts,
    });
  },
);

it("treats a corrected name as the same family member, but another name as a new one", async () => {
  const isAddedAfter = { first: undefined, second: true };
  // The platform's record still says "Nora Ruiz", so "Norah Ruiz" in the result shows that saving
  // also updates the name in the user's local data.
  const { changeRequests, family } = await saveTwice(isAddedAfter, "Norah", "04/05/2020");
  expect([changeRequests, family]).toEqual([[addRequest, updateRequest], { 2: "Leo Ruiz", 9: "Norah Ruiz" }]);
  // "Ada" starts from a fresh session and leads to a second POST, although the record already
  // lists Nora.
  expect((await saveTwice(isAddedAfter, "Ada")).changeRequests).toEqual([addRequest, addRequest]);
});

// The columns after the description are the user's answer, the typed first name, the expected
// requests and the page opened. An undefined answer means that the question is closed, and an
// undefined page that none is opened.
it.each([
  ["opens the existing family member if both are the same person", "same", "Leo", [], "5"],
  ["adds a second family member if the user says that this is another person", "other", "Leo", [addRequest], undefined],
  ["adds nobody if the user closes the question", undefined, "Leo", [], undefined],
  ["opens the list if the user has entered their own name by mistake", "same", "Ana", [], "list"],
  ["adds a family member with the user's own name if this is another person", "other", "Ana", [addRequest], undefined],
])(
  "if the name of a new family member already exists, %s",
  async (_, choice, fname, expectedRequests, expectedPage) => {
    pendingChanges.clear();
    // Gives the label a placeholder, so that the dialog's text contains the typed name and can be
    // checked below.
    extendPhrases({ "Kiv Relative Other": "Add %{0}" });
    const { KIV, signIn } = fakeKivWithSession();
    // The local family is empty while the stub returns Leo under the id 5. He can only be found if
    // the family is fetched before adding.
    signIn({ fname: "Ana", lname: "D'Angelo", parents: {} });
    const changeRequests: string[] = [];
    KIV.ajaxRest = (async ({ searchPath, ajax }: { searchPath: string; ajax: { options: { method: string } } }) => {
      if (ajax.options.method !== "GET") changeRequests.push(`${ajax.options.method} ${searchPath}`);
      // Another window has added Leo meanwhile.
      return {
        result: "OK",
        return: ajax.options.method === "GET" ? { parents: { 5: "Leo D'Angelo" } } : { memberid: 9 },
      };
    }) as never;
    KIV.commands.setHandlers({
      "KIV:alert": () => {},
      "KIV:dialog:show": (content) => {
        const view = (content as View).render();
        // The apostrophe must appear as typed. A label that was escaped and then inserted as plain
        // text would show an entity instead.
        expect(view.el.textContent).toContain(`Add ${fname} D'Angelo`);
        // Destroying the view without an answer imitates a user who closes the question.
        if (choice) view.trigger("answer", choice);
        else view.destroy();
      },
      "KIV:dialog:destroy": () => {},
    });
    let openedPage: string | undefined;
    KIV.on("profile:family:edit", (id) => {
      openedPage = String(id);
    }).on("profile:family:list", () => {
      openedPage = "list";
    });
    const form = { values: {}, showErrors() {}, markSaved: () => false, clearPassword() {}, sendAgain() {} };
    const values = { fname, lname: "D'Angelo", privacy: true };
    await saveFamilyMember(KIV, undefined, { values, changes: {} }, form);
    // Comparing both values together also proves that no request is sent when an existing person's
    // page or the list is opened.
    expect([changeRequests, openedPage]).toEqual([expectedRequests, expectedPage]);
  },
);
