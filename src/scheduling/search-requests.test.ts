/*
 * Tests how search criteria become requests and how the responses are judged. A fake `KIV` records
 * the requests, so the tests can inspect the URL parameters and the body, and can answer a request
 * themselves. The later cases pass ready-made responses straight to the classifying functions,
 * without sending anything.
 */
import { describe, expect, it } from "vitest";
import {
  buildAvailabilitiesSearchParams,
  buildMultipleAvailabilitiesRequest,
  noAreaRequestKey,
  searchAvailabilitiesByArea,
  searchMultipleAvailabilitiesByArea,
} from "./search-requests.ts";
import { classifyAvailabilitiesFallback, classifyAvailabilitiesResponses } from "./search-responses.ts";
import type { SlotResponse } from "./slot.ts";
import { createSlotResponse, fakeKivWithSlotList } from "./testing.ts";

// Covers both kinds of search: single services, whose criteria go into the URL, and services
// booked together, which go into the request body.
describe("the search for slots", () => {
  // The last two rows expect one request with an undefined `areaid`, because a search without a
  // location must still be sent once.
  it.each([
    ["one request for one location", "3", ["3"]],
    ["one request for each of several locations", ["3", "5"], ["3", "5"]],
    ["one request without a location if none is selected", "", [undefined]],
    ["one request without a location if the list of locations is empty", [], [undefined]],
  ])("sends %s", (_, areaid, expectedAreaIds) => {
    const { KIV, requests } = fakeKivWithSlotList();
    // The promise is not awaited, because the requests are sent before the search first waits for
    // a response. Only location 5 has a stored state.
    void searchAvailabilitiesByArea(KIV, { areaid, areaTitle: "Centre" }, { 5: { searchid: "s5" } });
    expect(requests.map(({ query }) => query.areaid)).toEqual(expectedAreaIds);
    for (const { query } of requests) {
      expect(query).not.toHaveProperty("areaTitle");
      // The state of one location must not leak into the request for another, so only location 5
      // sends `s5`.
      expect(query.searchid).toBe(query.areaid === "5" ? "s5" : undefined);
    }
  });

  it("lets the platform ignore a location from the URL, but not a chosen one, and sorts by distance from a complete position", () => {
    const settings = { searchAvailabilitiesFallback: { enabled: 1 }, defaultDistanceSearchingRadius: 20 };
    // The first argument stands for the page's URL, the second for the criteria of the search.
    // This separates a location that came with a link from a chosen one.
    const buildParams = (querystring: object, criteria: object) =>
      buildAvailabilitiesSearchParams(fakeKivWithSlotList(settings, { querystring }).KIV, { ...criteria }, false);
    expect(buildParams({ areaid: "3" }, {})).toMatchObject({ prefiltered_area: 1, distance: 20, mergerType: "BD" });
    expect(buildParams({}, { areaid: "3" })).not.toHaveProperty("prefiltered_area");
    // A latitude without a longitude is no position, so the results cannot be sorted by distance.
    expect(buildParams({}, { latitude: "45", longitude: "" })).not.toHaveProperty("orders");
    expect(buildParams({}, { latitude: "45", longitude: "11" })).toMatchObject({ orders: "distance" });
  });

  it("sends the prescription with which the service was found", () => {
    const { KIV } = fakeKivWithSlotList();
    KIV.localStorage.set("searchByPrescription", { user_idnumber: "A", prescription_code: "RX", activityid: "5" });
    const getSentCode = (prescription_code: string) =>
      buildAvailabilitiesSearchParams(KIV, { activityid: "5", prescription_code }, false).prescription_code;
    // An empty code gives way to the stored `RX`, while the code `RY` in the criteria is kept.
    expect(["", "RY"].map(getSentCode)).toEqual(["RX", "RY"]);
  });

  it("sends services that are booked together, each with its own doctor", async () => {
    const { KIV, takeNextRequest } = fakeKivWithSlotList();
    const criteria = {
      all_activityids: ["5", "7"],
      all_typologyids: ["1", "1"],
      bundle_nominal_search_for: 7,
      resourceid: "12",
    };
    const request = buildMultipleAvailabilitiesRequest(KIV, criteria);
    // The criteria have no location, so the state is stored under the key that replaces a
    // location's id.
    const areaStates = { [noAreaRequestKey]: { nextResults: 9, providerSessionId: "p" } };
    const responsesPromise = searchMultipleAvailabilitiesByArea(KIV, request, areaStates);
    const { query, data, respond } = takeNextRequest();
    // Doctor 12 belongs to service 7 only. `nextResults` travels in the body, whereas
    // `providerSessionId` is expected in the URL below.
    expect(data).toEqual({
      activities: [{ activityid: "5" }, { activityid: "7", resourceids: ["12"] }],
      nextResults: 9,
    });
    // The doctor is cleared in the URL, where it would otherwise apply to both services.
    expect(query).toMatchObject({ resourceid: null, resourceName: null, providerSessionId: "p" });
    await respond({ result: "OK", return: { solutions: [] } });
    expect(await responsesPromise).toMatchObject([{ requestId: noAreaRequestKey }]);
  });
});

it("sends the doctors of single services, but not those of an unfinished booking", () => {
  const { KIV } = fakeKivWithSlotList();
  // Stores doctor 9 for service 5. This value must not appear in either request below.
  KIV.localStorage.set("searchObjects", [{ activityid: "5", resourceid: "9" }, { activityid: "7" }]);
  const criteria = { all_activityids: ["5", "7"], all_typologyids: ["1", "1"] };
  const getSentActivities = (otherCriteria: object) =>
    buildMultipleAvailabilitiesRequest(KIV, { ...criteria, ...otherCriteria }).post.activities;
  // Doctors are matched to services by position, and the empty second entry leaves service 7
  // without a doctor.
  expect(getSentActivities({ all_resourceids: ["12", ""] })).toEqual([
    { activityid: "5", resourceids: ["12"] },
    { activityid: "7" },
  ]);
  expect(getSentActivities({})).toEqual([{ activityid: "5" }, { activityid: "7" }]);
});

describe("search responses", () => {
  const busyResponse: SlotResponse = { result: "ERROR", exception: "VELQUIN_MAX_API_THROUGHPUT_REACHED" };
  const failedResponse: SlotResponse = { result: "ERROR" };
  // Only the number of attempts varies. Retries stay enabled, so the row with 0 attempts shows
  // that the number alone can rule them out.
  const createRetrySettings = (attempts: unknown) => ({
    apiConcurrentTroughputLimit: {
      search_availabilities: { enableRetryClient: 1, maxRetryClientAttempts: attempts },
    },
  });

  // The last column is the search outcome: 0 shows the results, 1 is a failure and 2 is a later
  // retry.
  it.each([
    ["are shown if the search succeeded at one location", [failedResponse, createSlotResponse([])], 3, 0],
    ["are a failure if the search failed at all locations", [failedResponse, failedResponse], 3, 1],
    ["lead to a retry if the platform was too busy", [busyResponse], 3, 2],
    ["are a failure if the platform was too busy for several locations", [busyResponse, busyResponse], 3, 1],
    ["are a failure if the platform was too busy and the clinic allows no retries", [busyResponse], 0, 1],
    ["are a failure if there are none", [], 3, 1],
  ])("%s", (_, responses, attempts, expectedOutcome) => {
    expect(classifyAvailabilitiesResponses(fakeKivWithSlotList(createRetrySettings(attempts)).KIV, responses)).toBe(
      expectedOutcome,
    );
  });

  // The flags appear as numbers and as strings, and both forms have to work. The number after the
  // settings is the platform's `fallbacked` field.
  it.each([
    ["with slots at other locations are shown at once", { enabled: 1, behaviour: 0 }, 1, "show"],
    [
      "with slots at other locations are shown after the patient has agreed, if the clinic wants that",
      { enabled: "1", behaviour: "1" },
      1,
      "ask",
    ],
    [
      "do not count as slots at other locations if the clinic has turned that search off",
      { enabled: 0, behaviour: 0 },
      1,
      "none",
    ],
    [
      "do not count as slots at other locations if the platform has not searched there",
      { enabled: 1, behaviour: 0 },
      0,
      "none",
    ],
  ] as const)("%s", (_, searchAvailabilitiesFallback, fallbacked, expectedDisplayMode) => {
    const { KIV } = fakeKivWithSlotList({ searchAvailabilitiesFallback });
    expect(classifyAvailabilitiesFallback(KIV, [createSlotResponse([], { fallbacked })])).toBe(expectedDisplayMode);
  });
});
