import { expect, test } from "vitest";
import { createSlot, createSlotResponse, fakeKivWithSlotList } from "../testing.ts";
import { buildSlotListRows } from "./rows.ts";
import { type AvailabilitiesState, SPONSORED_FILTER_ENABLED } from "./state.ts";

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
  const slots = [
    createSlot("2026-03-02 10:00", { resourceid: "1", resourceName: "Bo", resource_score: 5 }),
    createSlot("2026-03-02 10:00", { resourceid: "2", resourceName: "Al" }),
  ];
  const text = JSON.stringify(buildSlotListRows(KIV, state, [createSlotResponse(slots)]).data);
  expect(["Bo", "Al"].filter((name) => text.includes(`"${name}"`))).toHaveLength(count);
});
