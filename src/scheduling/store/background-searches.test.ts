/*
 * Checks the searches that follow the patient's own search: the comparison with another insurance,
 * the lookup of that insurance by title, and the lookup of service details that the slots lack.
 * Each test opens the list with `openSlotList`, dispatches a store action, and answers the
 * resulting requests one by one with `takeNextRequest`. The order of the answers is part of what
 * is tested, because the list must be usable before the background searches finish. The state of
 * the store and the collected alerts then show what the patient would see.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { createSlot, createSlotResponse, fakeKivWithSlotList } from "../testing.ts";
import { fetchNextComparedSlots, initComparedSlot } from "./compared-columns.ts";
import * as store from "./index.ts";
// Loads in advance what the list loads on demand.
import "./other-insurance.ts";
import "./remote-service.ts";

/** Searches that run in the background while the patient reads the list. */

beforeEach(() => {
  // Only `Date` is faked, so that real timers still run and `vi.waitFor` can poll. The date lies
  // shortly before the slots in these tests.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.parse("2026-03-01T08:00:00Z") });
  // Vitest calls the returned function after each test, which brings the real clock back.
  return () => vi.useRealTimers();
});

/**
 * Opens the list for service 12 and insurance 6. `run` passes `KIV` to an action of the store and
 * dispatches the result, and `getState` fails with a clear message if the page has not created its
 * store.
 */
function openSlotList(...setup: Parameters<typeof fakeKivWithSlotList>) {
  const page = fakeKivWithSlotList(...setup);
  const { KIV } = page;
  store.loadAvailabilitiesSearch(KIV, { activityid: "12", insuranceid: "6", insurance_tags: "public" }, false);
  const app = KIV.AvailabilitiesApp;
  const run = (action: (KIV: Kiv) => store.StoreThunk<unknown>) => app.store?.dispatch(action(KIV));
  const getState = () => {
    if (!app.store) throw new Error("There is no store");
    return app.store.getState();
  };
  return { ...page, run, getState };
}

/**
 * With these fields in its additional data, the response to a search suggests insurance 1 for a
 * comparison.
 */
const otherInsurance = { insurance_comparison_insuranceid: "1", insurance_comparison_insurance_title: "Self" };

test("shows the list before the comparison is loaded, and offers the comparison only if it has slots", async () => {
  const { run, takeNextRequest, getState, alerts } = openSlotList();
  run(store.fetchAvailabilities);
  await takeNextRequest().respond(
    createSlotResponse([createSlot("2026-03-09 09:00")], { additional_data: otherInsurance }),
  );
  // The patient's own slots are already shown here, although the comparison has not been answered
  // yet.
  expect(getState()).toMatchObject({ isSearching: false, comparisonBanner: false });
  const comparisonRequest = takeNextRequest();
  expect(comparisonRequest.query).toMatchObject({ activityid: "12", insuranceid: "1" });
  // The tags in the search describe insurance 6, so they must not limit the slots of insurance 1.
  expect(comparisonRequest.query).not.toHaveProperty("insurance_tags");
  await comparisonRequest.respond(createSlotResponse([createSlot("2026-03-02 09:00")]));
  expect(getState()).toMatchObject({
    comparisonBanner: true,
    comparedAvailabilities: { firstStartDate: "02/03/2026", emptyAvailabilities: false },
  });
  // The next week's response suggests the same insurance again, but the comparison is not searched
  // a second time.
  run(store.nextWeek);
  await takeNextRequest().respond(
    createSlotResponse([createSlot("2026-03-16 09:00")], { additional_data: otherInsurance }),
  );
  // `takeNextRequest` throws if no request is waiting, which proves that none was sent.
  expect(takeNextRequest).toThrow();

  // Opens the comparison. The list of each insurance begins with the first day that has a slot.
  run(initComparedSlot);
  const ownInsuranceRequest = takeNextRequest();
  // The list has moved on to 16 March, but the comparison goes back to 9 March, the first day with
  // a slot for the patient's own insurance.
  expect(ownInsuranceRequest.query).toMatchObject({ insuranceid: "6", start_date: "09/03/2026" });
  await ownInsuranceRequest.respond(createSlotResponse([createSlot("2026-03-09 09:00")]));
  const { currentData, comparedData } = getState().comparedSlots;
  expect([currentData, comparedData].map(([group]) => group?.startDate)).toEqual(["09/03/2026", "02/03/2026"]);
  // The column of the other insurance already has its slots from the background search, so opening
  // the comparison sends one request only.
  expect(takeNextRequest).toThrow();

  run(fetchNextComparedSlots);
  // Both columns look for later slots. When both find nothing, there is one alert, not one for
  // each column.
  await takeNextRequest().respond(createSlotResponse([]));
  await takeNextRequest().respond(createSlotResponse([]));
  expect(alerts).toMatchObject([{ msg: "Kiv No Later Availabilities" }]);
});

test("finds a suggested insurance by its title if the platform does not send its id", async () => {
  const { KIV, run, takeNextRequest } = openSlotList();
  // Stands in for a collection of records, whose fields are read with `get`.
  const insurances = [
    { insuranceid: "6", insurance_title: "Regional" },
    { insuranceid: "1", insurance_title: "Self" },
  ].map((fields) => ({ get: (name: keyof typeof fields) => fields[name] }));
  KIV.reqres.setHandlers({
    "insurance:entities:new": () => Object.assign(insurances, { fetch: async () => ({ result: "OK" }) }) as never,
  });
  run(store.fetchAvailabilities);
  // The response has only the title "Self", which has to lead to insurance 1 in the list above.
  const additionalData = { insurance_comparison_insurance_title: "Self" };
  await takeNextRequest().respond(
    createSlotResponse([createSlot("2026-03-09 09:00")], { additional_data: additionalData }),
  );
  // The insurances are loaded before the comparison can be searched, so its request does not exist
  // at once and has to be waited for.
  expect((await vi.waitFor(takeNextRequest)).query).toMatchObject({ activityid: "12", insuranceid: "1" });
});

test("hides the locations of a service that takes place by video, if only the service says so", async () => {
  const { KIV, run, takeNextRequest, getState } = openSlotList();
  const service = { activityid: "12", isHiddenArea: "2" };
  const record = { get: (name: keyof typeof service) => service[name], toJSON: () => service };
  KIV.reqres.setHandlers({
    "activity:entities:new": () => Object.assign([record], { fetch: async () => ({ result: "OK" }) }) as never,
  });
  // The slots say nothing about their location, so the value in the rows can only come from the
  // service.
  const respond = (time: string) =>
    takeNextRequest().respond(createSlotResponse([createSlot(time, { isHiddenArea: undefined })]));
  run(store.fetchAvailabilities);
  await respond("2026-03-09 09:00");
  // The rows appear before the service is loaded and are updated afterwards, hence the waiting.
  // The service's string "2" becomes the number 2.
  await vi.waitFor(() => expect(store.getWeekRows(getState())).toMatchObject([{ isHiddenArea: 2 }]));
  run(store.nextWeek);
  await respond("2026-03-16 09:00");
  // No waiting this time: what is known about the service must apply to the new week as soon as
  // its slots are shown.
  expect(store.getWeekRows(getState())).toMatchObject([{ isHiddenArea: 2 }]);
});

// In the last case slots do exist, but `fallbacked` says that the platform also searched
// elsewhere, so they do not count for the comparison.
test.each([
  ["finds nothing", createSlotResponse([])],
  ["fails", { result: "ERROR", exception: "SOME_FAILURE" } as const],
  [
    "finds slots only at locations that the patient has not chosen",
    createSlotResponse([createSlot("2026-03-02 09:00")], { fallbacked: 1 }),
  ],
])("offers no comparison if its search %s", async (_, response) => {
  const { run, takeNextRequest, getState, alerts } = openSlotList({
    searchAvailabilitiesFallback: { enabled: 1, behaviour: 1 },
  });
  run(store.fetchAvailabilities);
  await takeNextRequest().respond(
    createSlotResponse([createSlot("2026-03-09 09:00")], { additional_data: otherInsurance }),
  );
  await takeNextRequest().respond(response);
  expect(getState()).toMatchObject({ comparisonBanner: false, comparedAvailabilities: { searchParams: null } });
  // The patient did not ask for this search, so even its failure stays silent.
  expect(alerts).toEqual([]);
});

test.each([
  ["a patient can send a request", false],
  ["staff see no comparison", true],
])("with an insurance that only accepts requests, %s", async (_, isStaff) => {
  const { run, takeNextRequest, requests, getState } = openSlotList({}, { isAdminLoggedIn: () => isStaff });
  run(store.fetchAvailabilities);
  const additionalData = { ...otherInsurance, insurance_comparison_is_deferred: "1" };
  await takeNextRequest().respond(
    createSlotResponse([createSlot("2026-03-09 09:00")], { additional_data: additionalData }),
  );
  // An insurance that only accepts requests has no slots to search, so the banner depends on the
  // first response alone.
  expect(requests).toEqual([]);
  expect(getState().deferredComparisonData !== null).toBe(!isStaff);
  expect(getState().comparisonBanner).toBe(!isStaff);
});

test("shows the first compared slot to staff even if its doctor has no score", async () => {
  const { run, takeNextRequest, getState } = openSlotList({}, { isAdminLoggedIn: () => true });
  // Searching the rows as text finds a time wherever it is nested.
  const getShownRows = () => JSON.stringify(getState().slots.data);
  const scoredDoctor = { resourceid: "1", resource_score: 5 };
  run(store.fetchAvailabilities);
  await takeNextRequest().respond(
    createSlotResponse([createSlot("2026-03-09 09:00")], { additional_data: otherInsurance }),
  );
  // The earliest slot, at 09:15, belongs to the doctor without a score. It must appear in the
  // compared view and disappear when the view is switched back.
  await takeNextRequest().respond(
    createSlotResponse([
      createSlot("2026-03-02 09:15", { resourceid: "2" }),
      createSlot("2026-03-03 09:30", scoredDoctor),
    ]),
  );
  run(store.setComparedView);
  expect(getShownRows()).toContain("09:15");
  run(store.setToggle);
  expect(getShownRows()).not.toContain("09:15");
  // The tests of a file share one browser history, so its state is cleared for the next test.
  window.history.replaceState(null, "");
});

test("a request from a comparison names both insurances", async () => {
  const { KIV, run, takeNextRequest } = openSlotList();
  run(store.fetchAvailabilities);
  const additionalData = { ...otherInsurance, insurance_comparison_is_deferred: 1 };
  // The search contains only the id of the patient's own insurance. Its title, "Regional", has to
  // come from a slot.
  const slot = createSlot("2026-03-09 09:00", { insurance_title: "Regional" });
  await takeNextRequest().respond(createSlotResponse([slot], { additional_data: additionalData }));
  run(store.deferredComparisonButtonClicked);
  expect(KIV.localStorage.get("deferredObject")).toMatchObject({
    insuranceid: "1",
    insuranceTitle: "Self",
    originInsuranceTitle: "Regional",
  });
});
