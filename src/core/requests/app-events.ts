import { assertApp } from "../assert-app.ts";
import type { Kiv } from "../kiv.ts";
import type { Id, ResponseEnvelope } from "../platform-data.ts";

/** An event of the phone app that the platform logs. */
export interface AppEvent {
  /** One of the constants `APP_EVENT_…`. */
  eventType: number;
  device_uuid?: string;
  /** Empty if no user is signed in. */
  memberid?: Id;
  campaignid?: Id;
  application?: number;
  resid?: Id;
}

/** Sends the event in the background, because users need not know of the log. */
const postPhoneAppEvent = (KIV: Kiv, data: object): Promise<ResponseEnvelope | undefined> =>
  KIV.ajaxRest({
    searchPath: "appevents",
    ajax: { options: { method: "POST" }, data: { ...data } },
    background: true,
  });

export function sendAppEvents(KIV: Kiv, event: AppEvent): void {
  assertApp(KIV);
  postPhoneAppEvent(KIV, event).catch(() => {});
}

export const sendAppEvent = (KIV: Kiv, event: AppEvent, extra: unknown = null): Promise<ResponseEnvelope | undefined> =>
  postPhoneAppEvent(KIV, { ...event, extra_info: JSON.stringify(extra) });
