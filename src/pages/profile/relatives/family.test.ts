import { afterEach, expect, it, vi } from "vitest";
import { pendingChanges } from "../../../core/page/pending-changes.ts";
import { fakeKivWithSession } from "../../../core/session/session-testing.ts";
import { fakeKiv } from "../../../core/testing.ts";
import type { View } from "../../../screen/index.ts";
import { extendPhrases } from "../../../translations/translator.ts";
import { canLeaveFamily, createReturnWithPatient, leaveFamily } from "./family-navigation.ts";
import { canAddFamilyMember, getFamilyMemberFormSettings, getFamilyMembers } from "./family-settings.ts";
import { saveFamilyMember } from "./save-family-member.ts";

afterEach(() => void vi.useRealTimers());

const createClinic = (settings: Record<string, unknown> = {}) =>
  fakeKiv({ config: { getInstanceConfig: (name: string) => settings[name], allowFamilies: () => true } });

it("sorts the family by name, ignoring case", () => {
  expect(getFamilyMembers(null)).toEqual([]);
  expect(getFamilyMembers({ 1: "bruno", 2: "Anna", 3: "Carla" }).map(({ name }) => name)).toEqual([
    "Anna",
    "bruno",
    "Carla",
  ]);
});

it.each([
  [3, 2, true],
  ["3", 3, false],
  [0, 0, true],
  [undefined, 9, true],
])(
  "checks whether a family member can be added with a limit of %s and %s members",
  (maxRelativesNum, count, canAdd) => {
    expect(canAddFamilyMember(createClinic({ maxRelativesNum }), count)).toBe(canAdd);
  },
);

it("proposes the account holder's address only for a new family member, but always inherits contacts", () => {
  const accountHolder = { phone: "1", email: "a@b.it", city: "Roma" };
  const [newMemberSettings, knownMemberSettings] = [undefined, { id: "2" }].map((familyMember) =>
    getFamilyMemberFormSettings(createClinic(), accountHolder, familyMember),
  );
  const expectedContacts = { phone: "1", email: "a@b.it" };
  expect(newMemberSettings).toMatchObject({ inheritedValues: expectedContacts, proposedValues: { city: "Roma" } });
  expect(knownMemberSettings?.inheritedValues).toEqual(expectedContacts);
  expect(knownMemberSettings?.proposedValues).toBeUndefined();
});

it.each([
  [undefined, {}, ["phone", "email"]],
  [1, {}, []],
  [1, { cannot_edit: 1 as const }, ["phone", "email"]],
])(
  "locks the contacts with the setting %s for %o",
  (disableParentAuthorityOverRelatives, familyMember, lockedFields) => {
    expect(
      getFamilyMemberFormSettings(createClinic({ disableParentAuthorityOverRelatives }), {}, familyMember).lockedFields,
    ).toEqual(lockedFields);
  },
);

function createPageKiv(
  storedValues: Record<string, string>,
  { route = "", memberCount = 1, enableNewSearch = "" } = {},
) {
  const calls: unknown[][] = [];
  const createStepRecorder =
    (name: string) =>
    (...details: unknown[]) =>
      void calls.push([name, ...details]);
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
  KIV.on("profile:edit", createStepRecorder("edit")).on("profile:family:list", createStepRecorder("list"));
  return { KIV, calls };
}

it.each([
  [{ lastPage: "reservations", lastPageRoute: "reservations" }, "", false],
  [{ anchorPage: "availabilities", anchorPageRoute: "query/a" }, "", true],
  [{ anchorPage: "search", anchorPageRoute: "search/thanks" }, "", true],
  [{ anchorPage: "search", anchorPageRoute: "search/thanks" }, "1", false],
  [{ anchorPage: "search", anchorPageRoute: "search/deferred" }, "1", true],
  [{ anchorPage: "dossier" }, "", true],
  [{ anchorPage: "patients", anchorPageRoute: "patients/user/4" }, "", true],
  [{ lastPage: "profile" }, "", false],
])("%o needs a patient (newer search: '%s'): %s", (storedValues, enableNewSearch, isPatientNeeded) => {
  const { KIV, calls } = createPageKiv(storedValues, { enableNewSearch });
  createReturnWithPatient(KIV)?.("7", { type: "success" });
  expect(calls.length > 0).toBe(isPatientNeeded);
});

it.each([
  [{ anchorPage: "availabilities" }, "profile/family/new", 1, "anchor"],
  [{}, "profile/family/list", 1, "edit"],
  [{}, "profile/family/new", 0, "edit"],
  [{}, "profile/family/new", 1, "list"],
  [{}, "profile/family/12", 1, "list"],
])("from %o, %s with %s family members, going back leads to: %s", (storedValues, route, memberCount, expectedStep) => {
  const { KIV, calls } = createPageKiv(storedValues as Record<string, string>, { route, memberCount });
  leaveFamily(KIV);
  expect(calls).toEqual([[expectedStep]]);
  // If the clinic hides the profile, there is no link to it.
  const canLeave = (canNavigateToPage: () => boolean) => canLeaveFamily(Object.assign(KIV, { canNavigateToPage }));
  expect([canLeave(() => true), canLeave(() => false)]).toEqual([true, expectedStep !== "edit"]);
});

/**
 * Adds Nora without getting a response, and then another person. `isAddedAfter` says whether the platform has stored
 * Nora by then; undefined simulates a broken connection. The user confirms that both are the same person.
 */
async function saveTwice(
  isAddedAfter: { first: boolean | undefined; second: boolean | undefined },
  name = "Nora",
  birthday = "",
) {
  vi.useFakeTimers();
  pendingChanges.clear();
  const { KIV, signIn } = fakeKivWithSession();
  signIn({ parents: { 2: "Leo Ruiz" } });
  const calls: string[] = [];
  let isAdded = isAddedAfter.first;
  KIV.ajaxRest = (async ({ searchPath, ajax }: { searchPath: string; ajax: { options: { method: string } } }) => {
    const { method } = ajax.options;
    if (method !== "GET") calls.push(`${method} ${searchPath}`);
    if (method === "PUT") return { result: "OK" };
    if (method === "POST" || isAdded === undefined) return { result: "ERROR", exception: "NO_ANSWER" };
    return { result: "OK", return: { parents: { 2: "Leo Ruiz", ...(isAdded && { 9: "Nora Ruiz" }) } } };
  }) as never;
  const alertTexts: (string | undefined)[] = [];
  KIV.commands.setHandlers({
    "KIV:alert": (alert) => void alertTexts.push(alert?.msg),
    "KIV:dialog:show": (view) => void ("render" in view && view.trigger("answer", "same")),
    "KIV:dialog:destroy": () => {},
  });
  const form = { showErrors() {}, markSaved: () => false, clearPassword() {}, sendAgain() {} };
  const save = async (fname: string) => {
    const values = { fname, lname: "Ruiz", birthday, privacy: true };
    const savingPromise = saveFamilyMember(KIV, undefined, { values, changes: {} }, form);
    await vi.advanceTimersByTimeAsync(3000);
    await savingPromise;
  };
  await save("Nora");
  isAdded = isAddedAfter.second;
  await save(name);
  return { calls, alertTexts, family: KIV.getLoggedUserData()?.parents };
}

const [addRequest, updateRequest] = ["POST users/7/children", "PUT users/9"];
const [unknownText, notSavedText] = ["Kiv Change Unknown", "Kiv Change Not Made"];

it.each<[string, Parameters<typeof saveTwice>[0], string[], string[]]>([
  ["later than the first look", { first: false, second: true }, [addRequest, updateRequest], [notSavedText]],
  ["unseen while the line was down", { first: undefined, second: true }, [addRequest, updateRequest], [unknownText]],
  ["nobody knows whether", { first: undefined, second: undefined }, [addRequest], [unknownText, unknownText]],
  ["never", { first: undefined, second: false }, [addRequest, addRequest], [unknownText, notSavedText]],
])(
  "does not add a family member twice after a lost response: added %s",
  async (_, isAddedAfter, expectedCalls, expectedTexts) => {
    expect(await saveTwice(isAddedAfter)).toMatchObject({ calls: expectedCalls, alertTexts: expectedTexts });
  },
);

it("treats a corrected name as the same family member, but another name as a new one", async () => {
  const isAddedAfter = { first: undefined, second: true };
  const { calls, family } = await saveTwice(isAddedAfter, "Norah", "04/05/2020");
  expect([calls, family]).toEqual([[addRequest, updateRequest], { 2: "Leo Ruiz", 9: "Norah Ruiz" }]);
  expect((await saveTwice(isAddedAfter, "Ada")).calls).toEqual([addRequest, addRequest]);
});

it.each([
  ["same", "Leo", [], "5"],
  ["other", "Leo", [addRequest], undefined],
  [undefined, "Leo", [], undefined],
  ["same", "Ana", [], "list"],
  ["other", "Ana", [addRequest], undefined],
])("if the user says '%s' about %s, adds only another person", async (answer, fname, expectedCalls, expectedPage) => {
  pendingChanges.clear();
  extendPhrases({ "Kiv Relative Other": "Add %{0}" });
  const { KIV, signIn } = fakeKivWithSession();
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
      expect(view.el.textContent).toContain(`Add ${fname} D'Angelo`);
      if (answer) view.trigger("answer", answer);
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
  const form = { showErrors() {}, markSaved: () => false, clearPassword() {}, sendAgain() {} };
  const values = { fname, lname: "D'Angelo", privacy: true };
  await saveFamilyMember(KIV, undefined, { values, changes: {} }, form);
  expect([changeRequests, openedPage]).toEqual([expectedCalls, expectedPage]);
});
