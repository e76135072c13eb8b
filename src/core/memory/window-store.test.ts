/*
 * Checks who owns a window's stored values after somebody signs in, signs out or comes back. The
 * first table gives passOn a plain state and compares both sections it returns; the second merges
 * a waiting visit with what a visitor has done since. The last test makes the same moves through a
 * WindowStore, where values held in memory must follow their owner. Results of passOn go through
 * JSON first, which drops undefined values and the memory section, whose toJSON returns undefined.
 */
import { expect, test } from "vitest";
import { windowStore } from "../testing.ts";
import { passOn } from "./window-store.ts";

const visit = { anchorPage: "availabilities", anchorPageRoute: "summary/9" };
/**
 * Belongs to the window and not to a person, so the rows expect it to survive a sign-out and
 * somebody else's sign-in, while the visit does not.
 */
const window = { GoogleMapAPISessionToken: "maps" };
const at = (owner: string, values: object = {}) => ({ owner, values });
/** Whoever signs in has place for drafts at once. */
const came = (owner: string, values: object = {}) => at(owner, { drafts: {}, ...values });
/**
 * Title, sections before, next owner, isAwaited, expected here section and expected awaited
 * section. A row without the last one expects that nobody waits afterwards.
 */
type Case = [string, { here: object; awaited?: object }, string, boolean, object, object?];

test.each<Case>([
  ["the same person keeps everything", { here: at("7", visit) }, "7", false, at("7", visit)],
  ["a visitor who signs in takes the visit along", { here: at("", visit) }, "7", false, came("7", visit)],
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
    came("7", { ...visit, lastPage: "search", ...window }),
  ],
  ["somebody else does not", { here: at(""), awaited: at("7", visit) }, "8", false, came("8")],
  ["a link's user leaves it waiting", { here: at(""), awaited: at("7", visit) }, "8", true, came("8"), at("7", visit)],
  ["also by signing out", { here: at("8", visit), awaited: at("7", visit) }, "", false, at(""), at("7", visit)],
  [
    "its person finds it again after a link's user",
    { here: at("8", { lastPage: "payment", ...window }), awaited: at("7", visit) },
    "7",
    false,
    came("7", { ...visit, ...window }),
  ],
])("%s", (_, before, next, isAwaited, here, awaited) => {
  // Taken out separately because passOn sometimes returns awaited as undefined and sometimes
  // leaves the key out; both compare as null.
  const { awaited: waiting, ...after } = passOn(before as never, next, isAwaited);
  expect(JSON.parse(JSON.stringify([after, waiting ?? null]))).toEqual([{ here }, awaited ?? null]);
});

/**
 * hasBegun looks for keys in own, so answer({}) is a search that was merely looked at, while an
 * activityid makes it a new visit.
 */
const answer = (own: object) => ({ service: { fields: own, isFilledIn: false, own } });
const waiting = {
  ...visit,
  anchorBehind: { page: "profile" },
  searchObjects: [{ activityid: "4" }],
  visitAnswers: answer({ activityid: "4" }),
  visitTime: { id: "9" },
  summaryBookingData: "My allergy",
  changes: [{ matter: "visit:7001" }],
  drafts: { relative: { at: 0, values: { fname: "Leo" } } },
};
/**
 * What remains in others outlasts a new visit: visitTime, summaryBookingData, changes and drafts.
 * The last row still replaces visitTime with its own.
 */
const { searchObjects, visitAnswers, anchorPage, anchorPageRoute, anchorBehind, ...others } = waiting;
/**
 * An anchorPage without a begun visit replaces the waiting way back, including anchorBehind, but
 * leaves the waiting search in place.
 */
const appointments = { anchorPage: "reservations", anchorPageRoute: null };
const another = { visitAnswers: answer({ activityid: "5" }) };

test.each([
  ["only looked at the search", { visitAnswers: answer({}), visitTime: undefined }, waiting],
  ["asked for the appointments", appointments, { ...others, searchObjects, visitAnswers, ...appointments }],
  ["chosen another service", another, { ...others, ...another }],
  ["chosen another time", { ...another, visitTime: { id: "3" } }, { ...others, ...another, visitTime: { id: "3" } }],
])("whoever comes back and has %s meanwhile finds all else again", (_, since, expected) => {
  const { here } = passOn({ here: at("", since), awaited: at("7", waiting) } as never, "7");
  expect(JSON.parse(JSON.stringify(here?.values))).toEqual(expected);
});

test("files and other things in memory have the same owner, and are written to no store", () => {
  sessionStorage.clear();
  const store = windowStore({}, "7");
  const recordBehindCode = { userid: "7", route: "letter", state: null };
  store.memory.set({ recordBehindCode });
  const found = () => store.memory.get("recordBehindCode");
  store.passOn("", true);
  expect(found()).toBeUndefined();
  // Compares identity: the object itself moves to the awaited section, not a copy made through
  // JSON.
  expect(store.of("7")?.memory.get("recordBehindCode")).toBe(recordBehindCode);
  store.passOn("7");
  expect(found()).toBe(recordBehindCode);
  // The memory section's toJSON returns undefined, so serialising the values leaves its key out.
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("letter");
  store.passOn("8");
  expect(found()).toBeUndefined();
});
