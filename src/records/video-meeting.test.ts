import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { constants } from "../core/constants.ts";
import type { ResponseEnvelope } from "../core/platform-data.ts";
import { fakeKiv } from "../core/testing.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { openVideoMeeting } from "./video-meeting.ts";

const room = "https://meet.example/7";
const shownAppointment: ReservationFields = {
  resid: "7",
  start_date: "04/02/2026",
  startTime: "10:25",
  meeting_join_url: room,
};
const createRequest = (now: ReservationFields) => async () => ({
  result: "OK" as const,
  return: { ...shownAppointment, ...now },
});
const meetingWindow = { document: { body: {} }, location: { replace: vi.fn() }, close: vi.fn() };

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  vi.spyOn(window, "open").mockReturnValue(meetingWindow as never);
});
afterEach(() => void vi.useRealTimers());

test.each<[case_: string, look: () => Promise<ResponseEnvelope>, entered?: string, told?: string]>([
  ["that stands opens", createRequest({}), room],
  ["that begins later opens", createRequest({ startTime: "10:40" }), room],
  [
    "that has a new room opens there",
    createRequest({ meeting_join_url: "https://meet.example/8" }),
    "https://meet.example/8",
  ],
  [
    "that was cancelled is not entered",
    createRequest({ is_pending: constants.RES_ADMIN_CANCELLED }),
    undefined,
    "Cancelled",
  ],
  ["that is on another day now is not entered", createRequest({ start_date: "05/02/2026" }), undefined, "5 February"],
  ["of which nobody can tell opens", async () => ({ result: "EXCEPTION" }), room],
  ["opens where the look-up fails", () => Promise.reject(new Error("offline")), room],
  ["opens where no answer comes", () => new Promise(() => {}), room],
])("a video meeting %s", async (_case, ajaxRest, openedUrl, alertText) => {
  const alerts: unknown[] = [];
  const KIV = fakeKiv({
    ajaxRest,
    isAdminLoggedIn: () => false,
    isLoggedIn: () => true,
    getLoggedUserId: () => "1012",
    clearResponseCacheItemsByJsonFn: () => {},
    bridge: {},
    config: { getInstanceConfig: () => undefined, isPortalInstance: () => false },
  });
  KIV.commands.setHandlers({ "KIV:alert": (alert) => void alerts.push(alert?.msg) });
  const opening = openVideoMeeting(KIV, shownAppointment, "meeting_join_url");
  await vi.advanceTimersByTimeAsync(5000);
  expect(await opening).toBe(alertText === undefined);
  expect(meetingWindow.location.replace.mock.calls).toEqual(openedUrl ? [[openedUrl]] : []);
  expect(alerts).toEqual(alertText ? [expect.stringContaining(alertText)] : []);
});
