import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { sendAppEvents } from "../requests/app-events.ts";

export interface RatingMembers {
  /** Counts the views of an appointment and asks for a rating on the third. */
  checkOpenAppRateDialog(): void;
}

/** Tells the platform's log of the phone app; a browser that only plays the phone app stays out of it. */
export function reportAppEvent(KIV: Kiv, eventType: number): void {
  if (!isMobileApp(true)) return;
  sendAppEvents(KIV, {
    eventType,
    device_uuid: KIV.MAM.getDeviceData("uuid") ?? undefined,
    memberid: KIV.getLoggedUserId() ?? "",
  });
}

export const ratingMembers = (KIV: Kiv): RatingMembers => ({
  checkOpenAppRateDialog: () => void import("./rating-prompt.ts").then(({ countView }) => countView(KIV), KIV.log),
});
