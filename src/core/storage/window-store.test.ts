/*
 * Puts window values through changes of user and compares what the next user sees with what stays
 * behind for the previous one. The first table gives the sections before a change, the next owner
 * and the expiry flag, and expects both sections after it. The second table varies what a visitor
 * has done between an expired session and the next sign-in. The last test drives one store through
 * a chain of switches, so each of its steps builds on the one before.
 */
import { expect, test } from "vitest";
import { createTestWindowStore } from "../testing.ts";
import { getSectionsForNextOwner } from "./window-store.ts";

const bookingValues = { anchorPage: "availabilities", anchorPageRoute: "summary/9" };
/**
 * In these cases this value passes from one user to another, while the booking values are removed.
 */
const windowOnlyValues = { GoogleMapAPISessionToken: "maps" };
const createSection = (owner: string, values: object = {}) => ({ owner, values });
/** Creates the stored values of a user who has just signed in. They always contain an object for drafts. */
const createSectionAfterSignIn = (owner: string, values: object = {}) =>
  createSection(owner, { drafts: {}, ...values });
/**
 * The label, the sections before the change, the next owner, the expiry flag, and the expected
 * current and expired sections. If the last element is omitted, no expired section may be left.
 */
type Case = [string, { current: object; expired?: object }, string, boolean, object, object?];

test.each<Case>([
  [
    "the same user keeps all values",
    { current: createSection("7", bookingValues) },
    "7",
    false,
    createSection("7", bookingValues),
  ],
  [
    "a visitor who signs in keeps the booking draft",
    { current: createSection("", bookingValues) },
    "7",
    false,
    createSectionAfterSignIn("7", bookingValues),
  ],
  [
    "a sign-out only keeps the window's own values",
    { current: createSection("7", { ...bookingValues, ...windowOnlyValues }) },
    "",
    false,
    createSection("", windowOnlyValues),
  ],
  [
    "another user only gets the window's own values",
    { current: createSection("7", { ...bookingValues, ...windowOnlyValues }) },
    "8",
    false,
    createSection("8", windowOnlyValues),
  ],
  [
    "an expired session keeps the user's values, except those that the platform sends again",
    { current: createSection("7", { ...bookingValues, last_reservation_added: {} }) },
    "",
    true,
    createSection(""),
    createSection("7", bookingValues),
  ],
  [
    "the same user gets the values of the expired session back",
    {
      current: createSection("", { lastPage: "search", ...windowOnlyValues }),
      expired: createSection("7", bookingValues),
    },
    "7",
    false,
    createSectionAfterSignIn("7", { ...bookingValues, lastPage: "search", ...windowOnlyValues }),
  ],
  [
    "another user does not get the values of an expired session",
    { current: createSection(""), expired: createSection("7", bookingValues) },
    "8",
    false,
    createSectionAfterSignIn("8"),
  ],
  [
    "a link does not delete the values of another user's expired session",
    { current: createSection(""), expired: createSection("7", bookingValues) },
    "8",
    true,
    createSectionAfterSignIn("8"),
    createSection("7", bookingValues),
  ],
  [
    "a sign-out does not delete the values of another user's expired session",
    { current: createSection("8", bookingValues), expired: createSection("7", bookingValues) },
    "",
    false,
    createSection(""),
    createSection("7", bookingValues),
  ],
  [
    "a user gets the values of the expired session back after a link has signed in another user",
    {
      current: createSection("8", { lastPage: "payment", ...windowOnlyValues }),
      expired: createSection("7", bookingValues),
    },
    "7",
    false,
    createSectionAfterSignIn("7", { ...bookingValues, ...windowOnlyValues }),
  ],
])("%s", (_, previousSections, nextOwner, isSessionExpired, expectedSection, expectedExpiredSection) => {
  // The rest object collects whatever is returned besides `expired`, so the comparison also fails
  // if an unexpected section appears.
  const { expired: expiredSection, ...nextSections } = getSectionsForNextOwner(
    previousSections as never,
    nextOwner,
    isSessionExpired,
  );
  // The round trip through JSON compares what browser storage would receive. It drops undefined
  // values, and also `memory`, whose `toJSON` returns undefined unless the page is hidden. A
  // missing expired section is null on both sides, because JSON writes undefined in an array as
  // null.
  expect(JSON.parse(JSON.stringify([nextSections, expiredSection ?? null]))).toEqual([
    { current: expectedSection },
    expectedExpiredSection ?? null,
  ]);
});

/**
 * Only `userChoice` decides whether a booking has begun: an empty object means that the search was
 * merely opened.
 */
const createCriteria = (userChoice: object) => ({ service: { fields: userChoice, isPrefilled: false, userChoice } });
const valuesOfExpiredSession = {
  ...bookingValues,
  outerReturnRoute: { page: "profile" },
  searchObjects: [{ activityid: "4" }],
  draftCriteria: createCriteria({ activityid: "4" }),
  chosenSlot: { id: "9" },
  unsentForms: { booking: "My allergy" },
  changes: [{ subject: "visit:7001" }],
  drafts: { relative: { savedAt: 0, values: { fname: "Leo" } } },
};
/**
 * Splits off the values that a merge can drop. `chosenSlot` stays in `otherValues`, because a new
 * booking does not remove the old slot; a slot chosen by the visitor replaces it.
 */
const { searchObjects, draftCriteria, anchorPage, anchorPageRoute, outerReturnRoute, ...otherValues } =
  valuesOfExpiredSession;
/**
 * The page name alone marks a new return route. The null must survive the merge, because the
 * filter drops undefined but not null.
 */
const appointmentsRoute = { anchorPage: "reservations", anchorPageRoute: null };
const otherService = { draftCriteria: createCriteria({ activityid: "5" }) };

// In the first case the visitor's empty criteria give way to the stored ones, and the undefined
// slot is filtered out, so it cannot overwrite the slot with id 9.
test.each([
  [
    "all values if the visitor has only opened the search",
    { draftCriteria: createCriteria({}), chosenSlot: undefined },
    valuesOfExpiredSession,
  ],
  [
    "all values except the return route if the visitor has opened the appointments",
    appointmentsRoute,
    { ...otherValues, searchObjects, draftCriteria, ...appointmentsRoute },
  ],
  [
    "all values except the search and the return route if the visitor has chosen another service",
    otherService,
    { ...otherValues, ...otherService },
  ],
  [
    "all values except the search, the slot and the return route if the visitor has chosen another slot",
    { ...otherService, chosenSlot: { id: "3" } },
    { ...otherValues, ...otherService, chosenSlot: { id: "3" } },
  ],
])("the next sign-in after an expired session restores %s", (_, visitorValues, expected) => {
  // The visitor signs in as the owner of the expired section, which leads to the merge rather than
  // to a fresh section.
  const { current } = getSectionsForNextOwner(
    { current: createSection("", visitorValues), expired: createSection("7", valuesOfExpiredSession) } as never,
    "7",
  );
  expect(JSON.parse(JSON.stringify(current?.values))).toEqual(expected);
});

test("memory-only values are only returned to their owner, and not written to browser storage", () => {
  // The check for "letter" below reads the whole session storage, so it starts from an empty one.
  sessionStorage.clear();
  const store = createTestWindowStore({}, "7");
  const healthRecordAwaitingCode = { userid: "7", route: "letter", state: null };
  store.memory.set({ healthRecordAwaitingCode });
  // A function, because the value must be read anew after each switch.
  const getHealthRecord = () => store.memory.get("healthRecordAwaitingCode");
  store.switchOwner("", true);
  // The visitor's section has no `memory`, since the change away from a signed-in user filters it
  // out.
  expect(getHealthRecord()).toBeUndefined();
  // `toBe` demands the identical object, which shows that the value was handed over in memory and
  // not restored from text.
  expect(store.findUserSection("7")?.memory.get("healthRecordAwaitingCode")).toBe(healthRecordAwaitingCode);
  store.switchOwner("7");
  expect(getHealthRecord()).toBe(healthRecordAwaitingCode);
  // The word occurs in the record's route. This is checked while the user can still read the
  // record, so its absence is not due to a deletion.
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("letter");
  // Without the expiry flag the record of user 7 is not set aside, and user 8 starts without it.
  store.switchOwner("8");
  expect(getHealthRecord()).toBeUndefined();
});
