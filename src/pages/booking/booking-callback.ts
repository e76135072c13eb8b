import type { Flag, Id } from "../../core/envelope.ts";
import { toCents } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import { type AppEvent, sendAppEvent } from "../../core/requests/app-events.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { announcementsOf } from "../../visit/slot.ts";
import type { BookedReservation } from "./requests.ts";
import "./settings.ts";

export interface ReservationCallbackRecord extends BookedReservation {
  isUser: Flag;
  userFname?: string;
  userLname?: string;
  userLname2?: string;
  userEmail?: string;
  userCustom0?: string;
  customerCp?: string;
  customerWebSite?: string;
  activityNotice?: string | null;
  resourceNotice?: string | null;
}

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "availabilities:reservationAdded": [record: ReservationCallbackRecord];
  }
}

/** A measured event as the clinic's tag on the page takes it. */
interface TrackedEvent {
  event: string;
  transaction_id?: Id | null;
  value: number;
  event_callback: (streamId?: string) => void;
}

declare global {
  interface Window {
    /** Queue of the clinic's analytics tag. */
    dataLayer?: TrackedEvent[];
  }
}

/** Clinics write scripts into these settings. The app never runs them: it only looks at whether there is one. */
const hookText = (KIV: Kiv, name: "kivAddReservationCallback" | "kivAddReservationGoogleAnalyticsCallback"): string =>
  String(KIV.config.getInstanceConfig(name) ?? "")
    .replace(/[\r\n]/g, "")
    .replace(/ {2,}/g, "")
    .replaceAll('"', "'")
    .trim();

function callbackRecord(KIV: Kiv, reservation: BookedReservation): ReservationCallbackRecord {
  const { fname, lname, lname_2, email, custom_0 } = KIV.getLoggedUserData() ?? {};
  const { activity, resource } = announcementsOf(KIV, reservation);
  return {
    ...reservation,
    isUser: KIV.isAdminLoggedIn() ? 0 : 1,
    userFname: fname,
    userLname: lname,
    userLname2: lname_2,
    userEmail: email,
    userCustom0: custom_0,
    customerCp: KIV.config.getInstanceConfig("cp"),
    customerWebSite: KIV.config.getInstanceConfig("customerWebSite"),
    activityNotice: activity,
    resourceNotice: resource || "",
  };
}

function announce(KIV: Kiv, record: ReservationCallbackRecord): void {
  if (!hookText(KIV, "kivAddReservationCallback")) return;
  if (wholeNumber(KIV.config.getInstanceConfig("kivAddReservationCallbackTarget")) === 0) {
    KIV.sendMessageToParentFrame({ fn: "addReservationCallback", resp: record });
  } else {
    setTimeout(() => KIV.trigger("availabilities:reservationAdded", record));
  }
}

function application(KIV: Kiv): number {
  const { FROM_APP, FROM_BACKOFFICE, FROM_KIV } = KIV.constants;
  if (KIV.fromMobileApp()) return FROM_APP;
  return KIV.fromBackOffice() ? FROM_BACKOFFICE : FROM_KIV;
}

/** The tracker learns that something was booked and for how much, but not by whom, nor what for: that is health data. */
async function measure(KIV: Kiv, { resid, online_activityPrice, activityPrice }: BookedReservation): Promise<void> {
  const hook = hookText(KIV, "kivAddReservationGoogleAnalyticsCallback");
  if (!hook || empty(KIV.config.getInstanceConfig("kivAnalytics")?.googleAnalytics?.id)) return;
  const { APP_EVENT_GOOGLE_ANALYTICS_EVENT_SENDING, APP_EVENT_GOOGLE_ANALYTICS_EVENT_SENT } = KIV.constants;
  const inclusionType = KIV.config.getInclusionType(KIV);
  const tell = (eventType: number, streamId?: string) => {
    const event: AppEvent = { eventType, application: application(KIV), resid: resid ?? undefined };
    return sendAppEvent(KIV, event, { streamId: streamId ?? null, inclusionType }).catch(() => undefined);
  };
  const announced = Array.from(hook.matchAll(/event_callback/g));
  await Promise.all(announced.map(() => tell(APP_EVENT_GOOGLE_ANALYTICS_EVENT_SENDING)));
  window.dataLayer ??= [];
  for (const _ of announced) {
    window.dataLayer.push({
      event: "reservation",
      transaction_id: resid,
      value: toCents(realEmpty(online_activityPrice) ? activityPrice : online_activityPrice) / 100,
      event_callback: (streamId) => void tell(APP_EVENT_GOOGLE_ANALYTICS_EVENT_SENT, streamId),
    });
  }
}

/** Tells the clinic's own page and its analytics of a new appointment. Never fails its caller. */
export function addReservationCallback(KIV: Kiv, reservation: BookedReservation): void {
  try {
    announce(KIV, callbackRecord(KIV, reservation));
  } catch (error) {
    KIV.log(error);
  }
  measure(KIV, reservation).catch(KIV.log);
}
