/*
 * Checks when a video meeting opens, by comparing the appointment on the page with the one that
 * the fake platform returns. Each case runs `openVideoMeeting` with fake timers and a fake browser
 * window, then looks at the result, the opened URL and the alerts.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { constants } from "../core/constants.ts";
import type { ResponseEnvelope } from "../core/platform-data.ts";
import { fakeKiv } from "../core/testing.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { openVideoMeeting } from "./video-meeting.ts";

const meetingUrl = "https://meet.example/7";
const shownAppointment: ReservationFields = {
  resid: "7",
  start_date: "04/02/2026",
  startTime: "10:25",
  meeting_join_url: meetingUrl,
};
/**
 * Answers with the shown appointment plus the given changes, so each case names only what differs.
 */
const createAjaxRest = (changedFields: ReservationFields) => async () => ({
  result: "OK" as const,
  return: [{ ...shownAppointment, ...changedFields }],
});
const meetingWindow = { document: { body: {} }, location: { replace: vi.fn() }, close: vi.fn() };

beforeEach(() => {
  vi.useFakeTimers();
  // `meetingWindow` is shared by the cases, so the recorded calls of the previous case have to be
  // dropped.
  vi.clearAllMocks();
  vi.spyOn(window, "open").mockReturnValue(meetingWindow as never);
});
afterEach(() => void vi.useRealTimers());

test.each<[case_: string, ajaxRest: () => Promise<ResponseEnvelope>, openedUrl?: string, alertText?: string]>([
  ["opens if the appointment is unchanged", createAjaxRest({}), meetingUrl],
  ["opens even if the appointment now begins later", createAjaxRest({ startTime: "10:40" }), meetingUrl],
  [
    "opens with its new URL if the URL has changed",
    createAjaxRest({ meeting_join_url: "https://meet.example/8" }),
    "https://meet.example/8",
  ],
  [
    "does not open if the appointment was cancelled",
    createAjaxRest({ is_pending: constants.RES_ADMIN_CANCELLED }),
    undefined,
    "Cancelled",
  ],
  [
    "does not open if the appointment was moved to another day",
    createAjaxRest({ start_date: "05/02/2026" }),
    undefined,
    "5 February",
  ],
  ["opens even if the platform returns an exception", async () => ({ result: "EXCEPTION" }), meetingUrl],
  ["opens even if the request fails", () => Promise.reject(new Error("offline")), meetingUrl],
  ["opens even if the platform does not respond", () => new Promise(() => {}), meetingUrl],
])("a video meeting %s", async (_case, ajaxRest, openedUrl, alertText) => {
  const alerts: unknown[] = [];
  const KIV = fakeKiv({
    ajaxRest,
    // Selects the patient's wording for a moved appointment.
    isAdminLoggedIn: () => false,
    isLoggedIn: () => true,
    getLoggedUserId: () => "1012",
    clearResponseCacheItemsByJsonFn: () => {},
    bridge: {},
    config: { getInstanceConfig: () => undefined, isPortalInstance: () => false },
  });
  KIV.commands.setHandlers({ "KIV:alert": (alert) => void alerts.push(alert?.msg) });
  const openResult = openVideoMeeting(KIV, shownAppointment, "meeting_join_url");
  // The promise is awaited only after the clock has moved, because the fake timers do not advance
  // by themselves. 5000 ms exceeds the limit of 4000 ms for the check, so the case without a
  // response finishes too.
  await vi.advanceTimersByTimeAsync(5000);
  // A case without an alert text expects the appointment to take place.
  expect(await openResult).toBe(alertText === undefined);
  expect(meetingWindow.location.replace.mock.calls).toEqual(openedUrl ? [[openedUrl]] : []);
  expect(alerts).toEqual(alertText ? [expect.stringContaining(alertText)] : []);
});
