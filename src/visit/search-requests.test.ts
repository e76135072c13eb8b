/*
 * Checks the requests that a search for free times sends, and how its answers are then classified.
 * `slotKiv` stands in for the app: it takes instance settings and overrides, and hands out the
 * requests that the code under test has made. The single search, the search for services booked
 * together and the classification of answers each have cases here, mostly at the borders where a
 * field is left out or an outcome changes.
 */
import { describe, expect, it } from "vitest";
import { classifyAvailabilitiesFallback, classifyAvailabilitiesResponses } from "./search-answers.ts";
import {
  buildAvailabilitiesSearchParams,
  buildMultipleAvailabilitiesRequest,
  noAreaRequestKey,
  searchAvailabilitiesByArea,
  searchMultipleAvailabilitiesByArea,
} from "./search-requests.ts";
import type { SlotAnswer } from "./slot.ts";
import { found, slotKiv } from "./testing.ts";

describe("what is asked for", () => {
  // An empty string and an empty list both mean that no place is named, which still makes one
  // request, without an areaid.
  it.each([
    ["3", ["3"]],
    [
      ["3", "5"],
      ["3", "5"],
    ],
    ["", [undefined]],
    [[], [undefined]],
  ])("names one place a request, for the places %j", (areaid, asked) => {
    const { KIV, requests } = slotKiv();
    // Not awaited, since nothing answers here: the requests have already gone out when the call
    // returns. Only place 5 has a state from an earlier search, so only its request may carry a
    // searchid.
    void searchAvailabilitiesByArea(KIV, { areaid, areaTitle: "Centre" }, { 5: { searchid: "s5" } });
    expect(requests.map(({ query }) => query.areaid)).toEqual(asked);
    for (const { query } of requests) {
      expect(query).not.toHaveProperty("areaTitle");
      expect(query.searchid).toBe(query.areaid === "5" ? "s5" : undefined);
    }
  });

  it("may be widened only where the hosting page's address forces it", () => {
    const settings = { searchAvailabilitiesFallback: { enabled: 1 }, defaultDistanceSearchingRadius: 20 };
    const params = (querystring: object, criteria: object) =>
      buildAvailabilitiesSearchParams(slotKiv(settings, { querystring }).KIV, { ...criteria }, false);
    // The first argument is the page's address, the second the search. The same areaid makes the
    // search widenable in the one and not in the other.
    expect(params({ areaid: "3" }, {})).toMatchObject({ prefiltered_area: 1, distance: 20, mergerType: "BD" });
    expect(params({}, { areaid: "3" })).not.toHaveProperty("prefiltered_area");
    // One coordinate alone is no position, so sorting by distance needs both.
    expect(params({}, { latitude: "45", longitude: "" })).not.toHaveProperty("orders");
    expect(params({}, { latitude: "45", longitude: "11" })).toMatchObject({ orders: "distance" });
  });

  it("names the prescription that the service was found with, whose code the page's own criteria leave empty", () => {
    const { KIV } = slotKiv();
    KIV.localStorage.set("searchByPrescription", { user_idnumber: "A", prescription_code: "RX", activityid: "5" });
    // The prescription's fields are spread after the criteria, so the stored RX replaces an empty
    // code, while a code that the criteria do give, RY, comes through.
    const codeFor = (prescription_code: string) =>
      buildAvailabilitiesSearchParams(KIV, { activityid: "5", prescription_code }, false).prescription_code;
    expect(["", "RY"].map(codeFor)).toEqual(["RX", "RY"]);
  });

  it("lists services booked together, with the doctor at the one that the doctor was chosen for", async () => {
    const { KIV, next } = slotKiv();
    const criteria = {
      all_activityids: ["5", "7"],
      all_typologyids: ["1", "1"],
      bundle_nominal_search_for: 7,
      resourceid: "12",
    };
    const request = buildMultipleAvailabilitiesRequest(KIV, criteria);
    // The criteria name no place, so the state of the earlier search has to be filed under
    // `noAreaRequestKey` to be found.
    const areaStates = { [noAreaRequestKey]: { nextResults: 9, providerSessionId: "p" } };
    // Awaited only after `answer` below has been called: the search stays pending until then.
    const answers = searchMultipleAvailabilitiesByArea(KIV, request, areaStates);
    const { query, data, answer } = next();
    // The chosen service is the number 7 and the list holds "7", so the two are compared as
    // strings. Doctor 12 ends up at that service alone.
    expect(data).toEqual({
      activities: [{ activityid: "5" }, { activityid: "7", resourceids: ["12"] }],
      nextResults: 9,
    });
    // With the doctor moved to a single service, the query must not narrow the others to the same
    // one. The provider's session travels in the query, while nextResults goes into the body.
    expect(query).toMatchObject({ resourceid: null, resourceName: null, providerSessionId: "p" });
    await answer({ result: "OK", return: { solutions: [] } });
    expect(await answers).toMatchObject([{ requestId: noAreaRequestKey }]);
  });
});

it("asks for the doctors chosen for single services of a booking, and for none of an unfinished one", () => {
  const { KIV } = slotKiv();
  // The stored search names doctor 9 for service 5. Neither request below may pick that up, as
  // only all_resourceids counts.
  KIV.localStorage.set("searchObjects", [{ activityid: "5", resourceid: "9" }, { activityid: "7" }]);
  const booking = { all_activityids: ["5", "7"], all_typologyids: ["1", "1"] };
  const activities = (more: object) => buildMultipleAvailabilitiesRequest(KIV, { ...booking, ...more }).post.activities;
  // Doctors belong to services by position: "12" goes to the first, and the empty string leaves
  // the second without one.
  expect(activities({ all_resourceids: ["12", ""] })).toEqual([
    { activityid: "5", resourceids: ["12"] },
    { activityid: "7" },
  ]);
  expect(activities({})).toEqual([{ activityid: "5" }, { activityid: "7" }]);
});

describe("what an answer means", () => {
  const busy: SlotAnswer = { result: "ERROR", exception: "VELQUIN_MAX_API_THROUGHPUT_REACHED" };
  const failed: SlotAnswer = { result: "ERROR" };
  const limit = (attempts: unknown) => ({
    apiConcurrentTroughputLimit: {
      search_availabilities: { enableRetryClient: 1, maxRetryClientAttempts: attempts },
    },
  });

  // The last number is the outcome: 0 shows the results, 1 is a failure, 2 means searching again
  // later. The number before it is how many retries the settings allow.
  it.each([
    ["one place has slots", [failed, found([])], 3, 0],
    ["no place has any", [failed, failed], 3, 1],
    ["the platform is busy", [busy], 3, 2],
    ["it is busy for several places", [busy, busy], 3, 1],
    ["it is busy and no retry allowed", [busy], 0, 1],
    ["nothing came", [], 3, 1],
  ])("when %s", (_, answers, attempts, outcome) => {
    expect(classifyAvailabilitiesResponses(slotKiv(limit(attempts)).KIV, answers)).toBe(outcome);
  });

  // Settings may come as numbers or as strings. In the last row widening is enabled, but the
  // answer does not say that it took place, so there is nothing to show or ask.
  it.each([
    [{ enabled: 1, behaviour: 0 }, 1, "show"],
    [{ enabled: "1", behaviour: "1" }, 1, "ask"],
    [{ enabled: 0, behaviour: 0 }, 1, "none"],
    [{ enabled: 1, behaviour: 0 }, 0, "none"],
  ] as const)("when a search may be widened by %j and was: %s", (searchAvailabilitiesFallback, fallbacked, outcome) => {
    const { KIV } = slotKiv({ searchAvailabilitiesFallback });
    expect(classifyAvailabilitiesFallback(KIV, [found([], { fallbacked })])).toBe(outcome);
  });
});
