/*
 * Checks the family pages, from the sorted list to the saving of a relative whose answer got lost.
 * Small fakes take the place of the clinic's settings, the stored pages and the server, and record
 * what is called, so that the cases can compare lists of steps. `visit` serves the two navigation
 * tests. `sendTwice` saves twice against a server that leaves each POST unanswered, while what the
 * server shows may change in between. The ledger behind `openChanges` outlives a single test, so
 * the saving tests clear it before they start.
 */
import { afterEach, expect, it, vi } from "vitest";
import { openChanges } from "../../../core/page/open-changes.ts";
import { sessionKiv } from "../../../core/session/session-testing.ts";
import { fakeKiv } from "../../../core/testing.ts";
import { extendPhrases } from "../../../phrases/translator.ts";
import type { View } from "../../../screen/index.ts";
import { awaitedReturn, hasWayOut, leaveRelatives } from "./return.ts";
import { saveRelative } from "./save.ts";
import { listRelatives, mayAddRelative, relativeSettings } from "./settings.ts";

// `sendTwice` switches to fake time; without this, later tests would wait on a clock that nobody
// moves.
afterEach(() => void vi.useRealTimers());

/**
 * A setting that a case leaves out reads as undefined. Families are allowed here, so the limit
 * alone decides in `mayAddRelative`.
 */
const clinic = (settings: Record<string, unknown> = {}) =>
  fakeKiv({ config: { getInstanceConfig: (name: string) => settings[name], allowFamilies: () => true } });

it("lists the family without regard to capitals", () => {
  expect(listRelatives(null)).toEqual([]);
  // A plain comparison of character codes would put the lower-case `bruno` last.
  expect(listRelatives({ 1: "bruno", 2: "Anna", 3: "Carla" }).map(({ name }) => name)).toEqual([
    "Anna",
    "bruno",
    "Carla",
  ]);
});

// The limit may come as text, so "3" with 3 relatives is full. The first relative is admitted even
// under a limit of 0, and without a limit a tenth may follow nine.
it.each([
  [3, 2, true],
  ["3", 3, false],
  [0, 0, true],
  [undefined, 9, true],
])("with a limit of %s and %s relatives", (maxRelativesNum, count, may) => {
  expect(mayAddRelative(clinic({ maxRelativesNum }), count)).toBe(may);
});

it("gives a new relative the holder's address, a known one only the contacts", () => {
  const holder = { phone: "1", email: "a@b.it", city: "Roma" };
  const [fresh, known] = [undefined, { id: "2" }].map((relative) => relativeSettings(clinic(), holder, relative));
  const contacts = { phone: "1", email: "a@b.it" };
  // `toMatchObject` passes over the other address fields, which are present but undefined, as this
  // holder has a city and nothing else.
  expect(fresh).toMatchObject({ inherited: contacts, proposed: { city: "Roma" } });
  expect(known?.inherited).toEqual(contacts);
  expect(known?.proposed).toBeUndefined();
});

// Contacts open up when the setting is on and the relative has no `cannot_edit`; either condition
// alone leaves them locked.
it.each([
  [undefined, {}, ["phone", "email"]],
  [1, {}, []],
  [1, { cannot_edit: 1 as const }, ["phone", "email"]],
])("locks contacts with the setting %s for %o", (disableParentAuthorityOverRelatives, relative, locked) => {
  expect(relativeSettings(clinic({ disableParentAuthorityOverRelatives }), {}, relative).lockedFields).toEqual(locked);
});

function visit(stored: Record<string, string>, { route = "", relatives = 1, newer = "" } = {}) {
  const calls: unknown[][] = [];
  // Each call leaves its name and arguments in `calls`, so a step without arguments becomes a list
  // of one.
  const step =
    (name: string) =>
    (...details: unknown[]) =>
      void calls.push([name, ...details]);
  const KIV = fakeKiv({
    querystring: { enableNewSearch: newer },
    config: { getInstanceConfig: () => undefined },
    localStorage: { get: (name: string) => stored[name], set: step("store") },
    getLastPage: () => stored.lastPage ?? "",
    getLastPageRoute: () => stored.lastPageRoute ?? "",
    getCurrentRoute: () => route,
    getLoggedUser: () => ({ getParentsNumber: () => relatives }),
    changePage: step("page"),
    goToAnchorPage: step("anchor"),
  });
  KIV.on("profile:edit", step("edit")).on("profile:family:list", step("list"));
  return { KIV, calls };
}

// The page decides for `availabilities` and `dossier`, the route for the rest. Which search route
// counts depends on the front end: `search/thanks` awaits a relative with the older search, and
// with the newer one `search/deferred` does.
it.each([
  [{ lastPage: "reservations", lastPageRoute: "reservations" }, "", false],
  [{ anchorPage: "availabilities", anchorPageRoute: "query/a" }, "", true],
  [{ anchorPage: "search", anchorPageRoute: "search/thanks" }, "", true],
  [{ anchorPage: "search", anchorPageRoute: "search/thanks" }, "1", false],
  [{ anchorPage: "search", anchorPageRoute: "search/deferred" }, "1", true],
  [{ anchorPage: "dossier" }, "", true],
  [{ anchorPage: "patients", anchorPageRoute: "patients/user/4" }, "", true],
  [{ lastPage: "profile" }, "", false],
])("%o awaits a relative (newer search: '%s'): %s", (stored, newer, isAwaited) => {
  const { KIV, calls } = visit(stored, { newer });
  // `awaitedReturn` gives undefined when no page wants a relative, so nothing is called and
  // `calls` stays empty.
  awaitedReturn(KIV)?.("7", { type: "success" });
  expect(calls.length > 0).toBe(isAwaited);
});

// A waiting booking goes before the route. Otherwise the list leads to the profile, and so does a
// form without relatives, because the list would be empty; other forms lead to the list.
it.each([
  [{ anchorPage: "availabilities" }, "profile/family/new", 1, "anchor"],
  [{}, "profile/family/list", 1, "edit"],
  [{}, "profile/family/new", 0, "edit"],
  [{}, "profile/family/new", 1, "list"],
  [{}, "profile/family/12", 1, "list"],
])("from %o, %s with %s relatives, back leads to: %s", (stored, route, relatives, target) => {
  const { KIV, calls } = visit(stored as Record<string, string>, { route, relatives });
  leaveRelatives(KIV);
  // Exactly one step without arguments; a second navigation would fail here too.
  expect(calls).toEqual([[target]]);
  // Where the clinic hides the profile, nothing leads there.
  const hasProfile = (canNavigateToPage: () => boolean) => hasWayOut(Object.assign(KIV, { canNavigateToPage }));
  // A step to the profile is the one that asks whether the profile may be opened; the booking and
  // the list stay reachable without it.
  expect([hasProfile(() => true), hasProfile(() => false)]).toEqual([true, target !== "edit"]);
});

/**
 * A family of which nobody has heard since `Nora` was sent; `isAdded` tells whether she has arrived. Asked whether the
 * second one is the same person, the holder says so.
 */
async function sendTwice(looks: { first: boolean | undefined; second: boolean | undefined }, name = "Nora", born = "") {
  vi.useFakeTimers();
  openChanges.clear();
  const { KIV, signIn } = sessionKiv();
  signIn({ parents: { 2: "Leo Ruiz" } });
  const calls: string[] = [];
  // Three states: true lists Nora under 9, false answers without her, and undefined means that
  // even the lookup gets no answer.
  let isAdded = looks.first;
  KIV.ajaxRest = (async ({ searchPath, ajax }: { searchPath: string; ajax: { options: { method: string } } }) => {
    const { method } = ajax.options;
    // Lookups are left out, so `calls` holds just the requests that change something.
    if (method !== "GET") calls.push(`${method} ${searchPath}`);
    // Stands before the next check, so that an update is answered even while `isAdded` is
    // undefined.
    if (method === "PUT") return { result: "OK" };
    if (method === "POST" || isAdded === undefined) return { result: "ERROR", exception: "NO_ANSWER" };
    return { result: "OK", return: { parents: { 2: "Leo Ruiz", ...(isAdded && { 9: "Nora Ruiz" }) } } };
  }) as never;
  const told: (string | undefined)[] = [];
  KIV.commands.setHandlers({
    "KIV:alert": (alert) => void told.push(alert?.msg),
    "KIV:dialog:show": (view) => void ("render" in view && view.trigger("answer", "same")),
    "KIV:dialog:destroy": () => {},
  });
  const form = { showErrors() {}, markSaved: () => false, clearPassword() {}, sendAgain() {} };
  const save = async (fname: string) => {
    const values = { fname, lname: "Ruiz", birthday: born, privacy: true };
    // Not awaited at once: the clock has to move first, or a save that waits on a timer would
    // hang.
    const saving = saveRelative(KIV, undefined, { values, changes: {} }, form);
    await vi.advanceTimersByTimeAsync(3000);
    await saving;
  };
  await save("Nora");
  isAdded = looks.second;
  await save(name);
  // Read from the session and not from the fake server, so it shows what the save itself has
  // written there.
  return { calls, told, family: KIV.getLoggedUserData()?.parents };
}

const [post, put] = ["POST users/7/children", "PUT users/9"];
const [unknown, notMade] = ["Kiv Change Unknown", "Kiv Change Not Made"];

// In the second case the first save ends as unknown, then the ledger finds person 9 and the second
// save becomes a PUT. In the third nobody can tell, so nothing is sent again. In the last she is
// surely missing, so a second POST is right, and it is lost as well.
it.each<[string, Parameters<typeof sendTwice>[0], string[], string[]]>([
  ["later than the first look", { first: false, second: true }, [post, put], [notMade]],
  ["unseen while the line was down", { first: undefined, second: true }, [post, put], [unknown]],
  ["nobody knows whether", { first: undefined, second: undefined }, [post], [unknown, unknown]],
  ["never", { first: undefined, second: false }, [post, post], [unknown, notMade]],
])("a relative whose answer was lost is not added twice: arrived %s", async (_, looks, calls, told) => {
  expect(await sendTwice(looks)).toMatchObject({ calls, told });
});

it("a relative whose name was corrected after a lost answer is the same, somebody else of the family is not", async () => {
  const looks = { first: undefined, second: true };
  const { calls, family } = await sendTwice(looks, "Norah", "04/05/2020");
  // The fake server goes on listing `Nora Ruiz`; `Norah` under 9 comes from the update of the
  // session after the PUT.
  expect([calls, family]).toEqual([[post, put], { 2: "Leo Ruiz", 9: "Norah Ruiz" }]);
  // The dialog would answer `same` if it were asked, so the second POST shows that Ada was not
  // taken for Nora.
  expect((await sendTwice(looks, "Ada")).calls).toEqual([post, post]);
});

// Leo matches a relative and Ana the holder. The answer `same` opens the known person or the list,
// `other` sends the POST, and a closed dialog does neither.
it.each([
  ["same", "Leo", [], "5"],
  ["other", "Leo", [post], undefined],
  [undefined, "Leo", [], undefined],
  ["same", "Ana", [], "list"],
  ["other", "Ana", [post], undefined],
])("who is '%s' as %s of the family is added only as somebody else", async (answer, fname, calls, opened) => {
  openChanges.clear();
  extendPhrases({ "Kiv Relative Other": "Add %{0}" });
  const { KIV, signIn } = sessionKiv();
  // The family in the session is empty, so Leo can be found only by asking the server.
  signIn({ fname: "Ana", lname: "D'Angelo", parents: {} });
  const made: string[] = [];
  KIV.ajaxRest = (async ({ searchPath, ajax }: { searchPath: string; ajax: { options: { method: string } } }) => {
    if (ajax.options.method !== "GET") made.push(`${ajax.options.method} ${searchPath}`);
    // Another window has added him meanwhile.
    return {
      result: "OK",
      return: ajax.options.method === "GET" ? { parents: { 5: "Leo D'Angelo" } } : { memberid: 9 },
    };
  }) as never;
  KIV.commands.setHandlers({
    "KIV:alert": () => {},
    "KIV:dialog:show": (content) => {
      const view = (content as View).render();
      // The apostrophe has to come through as typed; a label escaped once too often would show an
      // entity instead.
      expect(view.el.textContent).toContain(`Add ${fname} D'Angelo`);
      // Without an answer the view is destroyed, which counts as closing the question.
      if (answer) view.trigger("answer", answer);
      else view.destroy();
    },
    "KIV:dialog:destroy": () => {},
  });
  let edited: string | undefined;
  KIV.on("profile:family:edit", (id) => {
    edited = String(id);
  }).on("profile:family:list", () => {
    edited = "list";
  });
  const form = { showErrors() {}, markSaved: () => false, clearPassword() {}, sendAgain() {} };
  const values = { fname, lname: "D'Angelo", privacy: true };
  await saveRelative(KIV, undefined, { values, changes: {} }, form);
  expect([made, edited]).toEqual([calls, opened]);
});
