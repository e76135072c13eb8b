/*
 * Feeds handmade slots and a partial list state to `buildSlotListRows` and checks which rows come
 * out. The patient cases pin how slots are grouped, and the staff cases pin when doctors without a
 * score are left out.
 */
import { expect, test } from "vitest";
import { createSlot, createSlotResponse, fakeKivWithSlotList } from "../testing.ts";
import { buildSlotListRows } from "./rows.ts";
import { type AvailabilitiesState, DEFAULT_VIEW, SPONSORED_FILTER_ENABLED } from "./state.ts";

test.each([
  ["a row for each location if several locations, but no doctor were chosen", {}, 0, ["3", "4"], false],
  ["a row for each doctor and location if a doctor was chosen", { resourceid: "1" }, 0, ["1_3", "2_3", "1_4"], true],
  ["a row for each doctor if the service takes place by video", {}, 2, ["1", "2"], true],
])("after the newer search, patients see %s", (_, querystring, isHiddenArea, expectedKeys, showResource) => {
  const { KIV } = fakeKivWithSlotList({ enableBetaKivPage: { search: 1 } });
  // Without `isMultiple`, the builder groups single slots instead of solutions. `slots` can be
  // absent too, because it is read only to place a pinned row that the week lacks.
  const state = {
    isMultipleArea: true,
    querystring,
    currentAvailabilitiesView: DEFAULT_VIEW,
    availabilities: {},
    resourceNextAvailabilities: {},
    rescheduling: { prevReservation: {} },
  };
  // Doctor 1 appears at two locations, so the same three slots give two rows by location, three by
  // doctor and location, and two by doctor.
  const slots = [
    createSlot("2026-03-02 09:00", { resourceid: "1", isHiddenArea }),
    createSlot("2026-03-02 10:00", { resourceid: "2", isHiddenArea }),
    createSlot("2026-03-02 11:00", { resourceid: "1", areaid: "4", isHiddenArea }),
  ];
  const { data } = buildSlotListRows(KIV, state as unknown as AvailabilitiesState, [createSlotResponse(slots)]);
  // For arrays, `toMatchObject` also compares length and order, so an extra or misplaced row
  // fails.
  expect(data).toMatchObject(expectedKeys.map((groupKey) => ({ groupKey, showResource })));
});

test.each([
  ["only doctors with a score on a desktop, where they can switch to all doctors", false, 1],
  ["all doctors on a phone, which has no switch between the two lists", true, 2],
])("staff see %s", (_, isMobile, count) => {
  const { KIV } = fakeKivWithSlotList({}, { isAdminLoggedIn: () => true });
  KIV.config.isMobile = () => isMobile;
  const state = {
    isMultiple: false,
    querystring: {},
    rescheduling: { prevReservation: {} },
    sponsoredResources: { visible: null, enabled: SPONSORED_FILTER_ENABLED },
  } as unknown as AvailabilitiesState;
  // One score is enough to make the filter apply on a desktop, which then drops Al.
  const slots = [
    createSlot("2026-03-02 10:00", { resourceid: "1", resourceName: "Bo", resource_score: 5 }),
    createSlot("2026-03-02 10:00", { resourceid: "2", resourceName: "Al" }),
  ];
  // Searching the serialized rows for quoted names keeps the test independent of how deeply the
  // day rows nest them.
  const text = JSON.stringify(buildSlotListRows(KIV, state, [createSlotResponse(slots)]).data);
  expect(["Bo", "Al"].filter((name) => text.includes(`"${name}"`))).toHaveLength(count);
});
