/*
 * Sends one login event under three page configurations against a single mock, so the last
 * expectation also shows that the first two sent nothing.
 */
import { expect, it, vi } from "vitest";
import { fakeKiv } from "../testing.ts";
import { ANALYTICS_EVENTS, AnalyticsSender } from "./analytics.ts";

it("sends events only from a phone app with a tracker, and without their details", () => {
  const trackEvent = vi.fn();
  const KIV = fakeKiv({ bridge: { analytics: { trackEvent } }, log: () => {} });
  const sendFrom = (globals: Window["KIV_globals"]) => {
    // The globals must be set first, because start reads them only once.
    window.KIV_globals = globals;
    AnalyticsSender.start(KIV);
    AnalyticsSender.send(ANALYTICS_EVENTS.LOGIN, { activity: "Oncology" });
  };
  sendFrom({ customerConfig: { googleAnalytics: "UA-1" } });
  sendFrom({ fromMobileApp: true, customerConfig: { googleAnalytics: false } });
  expect(trackEvent).not.toHaveBeenCalled();
  sendFrom({ fromMobileApp: true, customerConfig: { googleAnalytics: "UA-1" } });
  // Comparing the whole call list would reveal a third argument with the activity.
  expect(JSON.stringify(trackEvent.mock.calls)).toBe('[["KIV","login"]]');
});
