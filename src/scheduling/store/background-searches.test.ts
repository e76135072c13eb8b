import { beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { createSlot, createSlotResponse, fakeKivWithSlotList } from "../testing.ts";
import * as store from "./index.ts";

/** Searches that run in the background while the patient reads the list. */

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["Date"], now: Date.parse("2026-03-01T08:00:00Z") });
  return () => vi.useRealTimers();
});

function open(...setup: Parameters<typeof fakeKivWithSlotList>) {
  const page = fakeKivWithSlotList(...setup);
  const { KIV } = page;
  store.loadAvailabilitiesSearch(KIV, { activityid: "12", insuranceid: "6", insurance_tags: "public" }, false);
  const app = KIV.AvailabilitiesApp;
  const run = (action: (KIV: Kiv) => store.StoreThunk<unknown>) => app.store?.dispatch(action(KIV));
  const state = () => {
    if (!app.store) throw new Error("There is no store");
    return app.store.getState();
  };
  return { ...page, run, state };
}

const other = { insurance_comparison_insuranceid: "1", insurance_comparison_insurance_title: "Self" };

test("shows the list before the comparison is loaded, and offers the comparison only if it has slots", async () => {
  const { run, next, state, alerts } = open();
  run(store.fetchAvailabilities);
  await next().respond(createSlotResponse([createSlot("2026-03-09 09:00")], { additional_data: other }));
  expect(state()).toMatchObject({ isSearching: false, comparisonBanner: false });
  const compared = next();
  expect(compared.query).toMatchObject({ activityid: "12", insuranceid: "1" });
  expect(compared.query).not.toHaveProperty("insurance_tags");
  await compared.respond(createSlotResponse([createSlot("2026-03-02 09:00")]));
  expect(state()).toMatchObject({
    comparisonBanner: true,
    comparedAvailabilities: { firstStartDate: "02/03/2026", emptyAvailabilities: false },
  });
  run(store.nextWeek);
  await next().respond(createSlotResponse([createSlot("2026-03-16 09:00")], { additional_data: other }));
  expect(next).toThrow();

  // In the comparison, both lists begin with their first slot.
  run(store.initComparedSlot);
  const first = next();
  expect(first.query).toMatchObject({ insuranceid: "6", start_date: "09/03/2026" });
  await first.respond(createSlotResponse([createSlot("2026-03-09 09:00")]));
  const { currentData, comparedData } = state().comparedSlots;
  expect([currentData, comparedData].map(([group]) => group?.startDate)).toEqual(["09/03/2026", "02/03/2026"]);
  expect(next).toThrow();

  run(store.fetchNextComparedSlots);
  await next().respond(createSlotResponse([]));
  await next().respond(createSlotResponse([]));
  expect(alerts).toMatchObject([{ msg: "Kiv No Later Availabilities" }]);
});

test.each([
  ["finds nothing", createSlotResponse([])],
  ["fails", { result: "ERROR", exception: "SOME_FAILURE" } as const],
  [
    "finds slots only at locations that the patient has not chosen",
    createSlotResponse([createSlot("2026-03-02 09:00")], { fallbacked: 1 }),
  ],
])("offers no comparison if its search %s", async (_, response) => {
  const { run, next, state, alerts } = open({ searchAvailabilitiesFallback: { enabled: 1, behaviour: 1 } });
  run(store.fetchAvailabilities);
  await next().respond(createSlotResponse([createSlot("2026-03-09 09:00")], { additional_data: other }));
  await next().respond(response);
  expect(state()).toMatchObject({ comparisonBanner: false, comparedAvailabilities: { searchParams: null } });
  expect(alerts).toEqual([]);
});

test.each([
  ["a patient can send a request", false],
  ["staff see no comparison", true],
])("with an insurance that only accepts requests, %s", async (_, isStaff) => {
  const { run, next, requests, state } = open({}, { isAdminLoggedIn: () => isStaff });
  run(store.fetchAvailabilities);
  const facts = { ...other, insurance_comparison_is_deferred: "1" };
  await next().respond(createSlotResponse([createSlot("2026-03-09 09:00")], { additional_data: facts }));
  expect(requests).toEqual([]);
  expect(state().deferredComparisonData !== null).toBe(!isStaff);
  expect(state().comparisonBanner).toBe(!isStaff);
});

test("shows the first compared slot to staff even if its doctor has no score", async () => {
  const { run, next, state } = open({}, { isAdminLoggedIn: () => true });
  const getShownRows = () => JSON.stringify(state().slots.data);
  const scoredDoctor = { resourceid: "1", resource_score: 5 };
  run(store.fetchAvailabilities);
  await next().respond(createSlotResponse([createSlot("2026-03-09 09:00")], { additional_data: other }));
  await next().respond(
    createSlotResponse([
      createSlot("2026-03-02 09:15", { resourceid: "2" }),
      createSlot("2026-03-03 09:30", scoredDoctor),
    ]),
  );
  run(store.setComparedView);
  expect(getShownRows()).toContain("09:15");
  run(store.setToggle);
  expect(getShownRows()).not.toContain("09:15");
  window.history.replaceState(null, "");
});

test("a request from a comparison names both insurances", async () => {
  const { KIV, run, next } = open();
  run(store.fetchAvailabilities);
  const facts = { ...other, insurance_comparison_is_deferred: 1 };
  const slot = createSlot("2026-03-09 09:00", { insurance_title: "Regional" });
  await next().respond(createSlotResponse([slot], { additional_data: facts }));
  run(store.deferredComparisonButtonClicked);
  expect(KIV.localStorage.get("deferredObject")).toMatchObject({
    insuranceid: "1",
    insuranceTitle: "Self",
    originInsuranceTitle: "Regional",
  });
});
