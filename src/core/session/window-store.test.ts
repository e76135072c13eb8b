/*
 * Checks which values a window hands on when its user changes. `passOn` gets the values in use as
 * `here` and those of an absent user as `awaited`, with the next owner and whether the leaving one
 * is expected back, and returns both anew. One test goes through a whole store instead, where
 * values in memory must follow the same rules.
 */
import { expect, test } from "vitest";
import { windowStore } from "../testing.ts";
import { passOn } from "./window-store.ts";

const visit = { anchorPage: "availabilities", anchorPageRoute: "summary/9" };
const form = { summaryBookingData: "typed" };
/**
 * Belongs to the window and not to a person, so it stays in `here` whoever comes next.
 */
const window = { GoogleMapAPISessionToken: "maps" };
const at = (owner: string, values: object = {}) => ({ owner, values });
type Case = [string, { here: object; awaited?: object }, string, boolean, object, object?];

test.each<Case>([
  ["the same person keeps everything", { here: at("7", visit) }, "7", false, at("7", visit)],
  ["a visitor who signs in takes the visit along", { here: at("", visit) }, "7", false, at("7", visit)],
  ["nothing is left after a sign-out", { here: at("7", { ...visit, ...window }) }, "", false, at("", window)],
  ["nor for somebody else who signs in", { here: at("7", { ...visit, ...window }) }, "8", false, at("8", window)],
  [
    "an ended session waits for its person, without what the platform tells anew",
    { here: at("7", { ...visit, last_reservation_added: {} }) },
    "",
    true,
    at(""),
    at("7", visit),
  ],
  [
    "its person finds it again",
    { here: at("", { lastPage: "search", ...window }), awaited: at("7", visit) },
    "7",
    false,
    at("7", { ...visit, ...window }),
  ],
  [
    "unless they have begun something else meanwhile, which is never mixed with it",
    { here: at("", visit), awaited: at("7", { ...form, visitTime: {} }) },
    "7",
    false,
    at("7", visit),
  ],
  ["somebody else does not", { here: at(""), awaited: at("7", visit) }, "8", false, at("8")],
])("%s", (_, before, next, isAwaited, here, awaited) => {
  // A row without a last field expects `waiting` to be undefined, so that no values are left
  // waiting.
  const { awaited: waiting, ...after } = passOn(before as never, next, isAwaited);
  expect([after, waiting]).toEqual([{ here }, awaited]);
});

test("files and other things in memory have the same owner, and are written to no store", () => {
  sessionStorage.clear();
  const store = windowStore({}, "7");
  const recordBehindCode = { userid: "7", route: "letter" };
  store.memory.set({ recordBehindCode });
  const found = () => store.memory.get("recordBehindCode");
  store.passOn("", true);
  expect(found()).toBeUndefined();
  // `toBe` demands the very same object, so a copy made through JSON would fail.
  expect(store.of("7")?.memory.get("recordBehindCode")).toBe(recordBehindCode);
  store.passOn("7");
  expect(found()).toBe(recordBehindCode);
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("letter");
  store.passOn("8");
  expect(found()).toBeUndefined();
});

/**
 * `isFilledIn` is false in each row, so only the content of `own` can make an answer count.
 */
const answer = (own: object) => ({ service: { fields: own, isFilledIn: false, own } });
test.each([
  ["a page that was only looked at", { lastPage: "search", visitAnswers: answer({}) }, false],
  ["a chosen service", { visitAnswers: answer({ activityid: "5" }) }, true],
  ["a relative who waits to be added", { familyToAdd: { fname: "Leo" } }, true],
])("%s counts as begun: %s", (_, values, isBegun) => {
  // The waiting visit shows the outcome: its `anchorPage` comes back if nothing was begun, and is
  // dropped otherwise.
  const { here } = passOn({ here: at("", values), awaited: at("7", visit) } as never, "7");
  expect(here?.values.anchorPage).toBe(isBegun ? undefined : "availabilities");
});
