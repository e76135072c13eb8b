import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { sendAppEvents } from "../requests/app-events.ts";

export interface AppRatingMembers {
  /** Counts how often an appointment is opened, and asks for a rating at the third time. */
  checkOpenAppRateDialog(): void;
}

/** Logs an event of the phone app on the platform. Does nothing in a browser that only simulates the phone app. */
export function sendPhoneAppEvent(KIV: Kiv, eventType: number): void {
  if (!isMobileApp(true)) return;
  sendAppEvents(KIV, {
    eventType,
    device_uuid: KIV.MAM.getDeviceData("uuid") ?? undefined,
    memberid: KIV.getLoggedUserId() ?? "",
  });
}

export const createAppRatingMembers = (KIV: Kiv): AppRatingMembers => ({
  checkOpenAppRateDialog: () =>
    void import("./rating-prompt.ts").then(({ countViewAndAskForRating }) => countViewAndAskForRating(KIV), KIV.log),
});
