import { expect, it } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { awaitedReturn, leaveRelatives } from "./return.ts";
import { listRelatives, mayAddRelative, relativeSettings } from "./settings.ts";

const clinic = (settings: Record<string, unknown> = {}) =>
  fakeKiv({ config: { getInstanceConfig: (name: string) => settings[name] } });

it("lists the family without regard to capitals", () => {
  expect(listRelatives(null)).toEqual([]);
  expect(listRelatives({ 1: "bruno", 2: "Anna", 3: "Carla" }).map(({ name }) => name)).toEqual([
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
])("with a limit of %s and %s relatives", (maxRelativesNum, count, may) => {
  expect(mayAddRelative(clinic({ maxRelativesNum }), count)).toBe(may);
});

it("gives a new relative the holder's address, a known one only the contacts", () => {
  const holder = { phone: "1", email: "a@b.it", city: "Roma" };
  expect(relativeSettings(clinic(), holder, undefined).inherited).toMatchObject(holder);
  expect(relativeSettings(clinic(), holder, { id: "2" }).inherited).toEqual({ phone: "1", email: "a@b.it" });
});

it.each([
  [undefined, {}, ["phone", "email"]],
  [1, {}, []],
  [1, { cannot_edit: 1 as const }, ["phone", "email"]],
])("locks contacts with the setting %s for %o", (disableParentAuthorityOverRelatives, relative, locked) => {
  expect(relativeSettings(clinic({ disableParentAuthorityOverRelatives }), {}, relative).lockedFields).toEqual(locked);
});

function visit(stored: Record<string, string>, { route = "", relatives = 1, newer = "" } = {}) {
  const calls: unknown[][] = [];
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
  awaitedReturn(KIV)?.("7", { type: "success" });
  expect(calls.length > 0).toBe(isAwaited);
});

it.each([
  [{ anchorPage: "availabilities" }, "profile/family/new", 1, "anchor"],
  [{}, "profile/family/list", 1, "edit"],
  [{}, "profile/family/new", 0, "edit"],
  [{}, "profile/family/new", 1, "list"],
  [{}, "profile/family/12", 1, "list"],
])("from %o, %s with %s relatives, back leads to: %s", (stored, route, relatives, target) => {
  const { KIV, calls } = visit(stored as Record<string, string>, { route, relatives });
  leaveRelatives(KIV);
  expect(calls).toEqual([[target]]);
});
