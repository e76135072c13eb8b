import { expect, it, vi } from "vitest";
import { fakeKiv } from "../testing.ts";
import { AnalyticsSender, analyticsEvents } from "./analytics.ts";

it("counts events only where the clinic's phone app names a tracker, and keeps their details on the device", () => {
  const trackEvent = vi.fn();
  const KIV = fakeKiv({ bridge: { analytics: { trackEvent } }, log: () => {} });
  const sendFrom = (globals: Window["KIV_globals"]) => {
    window.KIV_globals = globals;
    AnalyticsSender.start(KIV);
    AnalyticsSender.send(analyticsEvents.LOGIN, { activity: "Oncology" });
  };
  sendFrom({ customerConfig: { googleAnalytics: "UA-1" } });
  sendFrom({ fromMobileApp: true, customerConfig: { googleAnalytics: false } });
  expect(trackEvent).not.toHaveBeenCalled();
  sendFrom({ fromMobileApp: true, customerConfig: { googleAnalytics: "UA-1" } });
  expect(JSON.stringify(trackEvent.mock.calls)).toBe('[["KIV","login"]]');
});
