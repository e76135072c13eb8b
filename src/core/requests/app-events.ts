import { requireApp } from "../app-argument.ts";
import type { Id, ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";

/** What the platform's log of the phone app keeps. */
export interface AppEvent {
  /** One of the constants `APP_EVENT_…`. */
  eventType: number;
  device_uuid?: string;
  /** Empty when nobody is signed in. */
  memberid?: Id;
  campaignid?: Id;
  application?: number;
  resid?: Id;
}

/** Quiet whatever happens: people must not be troubled by a log. */
const post = (KIV: Kiv, data: object): Promise<ResponseEnvelope | undefined> =>
  KIV.ajaxRest({
    searchPath: "appevents",
    ajax: { options: { method: "POST" }, data: { ...data } },
    bypassCheckResponse: true,
    loading: { enabled: false },
  });

export function sendAppEvents(KIV: Kiv, event: AppEvent): void {
  requireApp(KIV);
  post(KIV, event).catch(() => {});
}

export const sendAppEvent = (KIV: Kiv, event: AppEvent, extra: unknown = null): Promise<ResponseEnvelope | undefined> =>
  post(KIV, { ...event, extra_info: JSON.stringify(extra) });
