/*
 * Runs staff answers through `buildRows` and counts the doctors left: the unscored one goes only
 * where the screen can switch.
 */
import { expect, test } from "vitest";
import { found, slotAt, slotKiv } from "../testing.ts";
import { buildRows } from "./rows.ts";
import { type AvailabilitiesState, SPONSORED_ENABLED } from "./state.ts";

test.each([
  ["a desktop, which can switch to the others", false, 1],
  ["a phone, which cannot", true, 2],
])("staff see the ranked doctors on %s", (_, isMobile, count) => {
  const { KIV } = slotKiv({}, { isAdminLoggedIn: () => true });
  KIV.config.isMobile = () => isMobile;
  // Without a `resid` this is no rescheduling, which would keep unscored doctors on a desktop too.
  const state = {
    isMultiple: false,
    querystring: {},
    rescheduling: { prevReservation: {} },
    sponsoredResources: { visible: null, enabled: SPONSORED_ENABLED },
  } as unknown as AvailabilitiesState;
  // One score is enough to set `hasScores`; the equal times keep both slots within the week.
  const slots = [
    slotAt("2026-03-02 10:00", { resourceid: "1", resourceName: "Bo", resource_score: 5 }),
    slotAt("2026-03-02 10:00", { resourceid: "2", resourceName: "Al" }),
  ];
  const text = JSON.stringify(buildRows(KIV, state, [found(slots)]).data);
  expect(["Bo", "Al"].filter((name) => text.includes(`"${name}"`))).toHaveLength(count);
});
