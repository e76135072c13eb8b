/*
 * Reports a finished booking to two independent receivers, the clinic's page and the clinic's
 * analytics. For each receiver, a script text in the clinic's settings acts as the switch: with an
 * empty text, that receiver gets nothing. The page gets the reservation extended with user and
 * clinic data, either as a message to the parent frame or as an event on KIV. The analytics path
 * reports to the platform that events are about to be sent, then queues them, and reports again
 * when the tag calls back.
 */
import { toCents } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Flag, Id } from "../../core/platform-data.ts";
import { type AppEvent, sendAppEvent } from "../../core/requests/app-events.ts";
import { getServiceAndDoctorNotices } from "../../scheduling/slot.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { toInteger } from "../../utilities/numbers.ts";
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
  interface KivEventMap {
    "availabilities:reservationAdded": [record: ReservationCallbackRecord];
  }
}

/** An event in the format of the clinic's analytics tag. */
interface AnalyticsEvent {
  event: string;
  transaction_id?: Id | null;
  value: number;
  event_callback: (streamId?: string) => void;
}

declare global {
  interface Window {
    /** Queue of the clinic's analytics tag. */
    dataLayer?: AnalyticsEvent[];
  }
}

/**
 * Returns the script in a clinic's setting, on one line. The app never runs such scripts. It only checks whether there
 * is one, and counts the event callbacks in it.
 */
const getCallbackScript = (
  KIV: Kiv,
  name: "kivAddReservationCallback" | "kivAddReservationGoogleAnalyticsCallback",
): string =>
  String(KIV.config.getInstanceConfig(name) ?? "")
    .replace(/[\r\n]/g, "")
    .replace(/ {2,}/g, "")
    .replaceAll('"', "'")
    .trim();

/**
 * The user fields describe the logged-in account, which may differ from the patient of the
 * reservation. Without user data they stay undefined, and the record is still created.
 */
function createCallbackRecord(KIV: Kiv, reservation: BookedReservation): ReservationCallbackRecord {
  const { fname, lname, lname_2, email, custom_0 } = KIV.getLoggedUserData() ?? {};
  const { activity, resource } = getServiceAndDoctorNotices(KIV, reservation);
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

function sendReservationToClinicPage(KIV: Kiv, record: ReservationCallbackRecord): void {
  if (!getCallbackScript(KIV, "kivAddReservationCallback")) return;
  if (toInteger(KIV.config.getInstanceConfig("kivAddReservationCallbackTarget")) === 0) {
    KIV.sendMessageToParentFrame({ fn: "addReservationCallback", resp: record });
  } else {
    // The timeout runs the listeners after the current call has ended, so the try block in
    // `addReservationCallback` does not catch what they throw.
    setTimeout(() => KIV.trigger("availabilities:reservationAdded", record));
  }
}

function getApplicationCode(KIV: Kiv): number {
  const { FROM_APP, FROM_BACKOFFICE, FROM_KIV } = KIV.constants;
  if (KIV.fromMobileApp()) return FROM_APP;
  return KIV.fromBackOffice() ? FROM_BACKOFFICE : FROM_KIV;
}

/**
 * Reports a booking and its price to the clinic's analytics. Patient and service are left out, because they are health
 * data.
 */
async function sendAnalyticsEvents(
  KIV: Kiv,
  { resid, online_activityPrice, activityPrice }: BookedReservation,
): Promise<void> {
  const script = getCallbackScript(KIV, "kivAddReservationGoogleAnalyticsCallback");
  if (!script || empty(KIV.config.getInstanceConfig("kivAnalytics")?.googleAnalytics?.id)) return;
  const { APP_EVENT_GOOGLE_ANALYTICS_EVENT_SENDING, APP_EVENT_GOOGLE_ANALYTICS_EVENT_SENT } = KIV.constants;
  const inclusionType = KIV.config.getInclusionType(KIV);
  const reportEvent = (eventType: number, streamId?: string) => {
    const event: AppEvent = { eventType, application: getApplicationCode(KIV), resid: resid ?? undefined };
    // A failed report resolves to undefined. Otherwise one rejection would end the `Promise.all`
    // below and no event would reach the queue.
    return sendAppEvent(KIV, event, { streamId: streamId ?? null, inclusionType }).catch(() => undefined);
  };
  // The number of matches sets the number of events: a script that contains `event_callback` twice
  // leads to two "sending" reports and two queue entries, and a script without it leads to none.
  const callbackMatches = Array.from(script.matchAll(/event_callback/g));
  await Promise.all(callbackMatches.map(() => reportEvent(APP_EVENT_GOOGLE_ANALYTICS_EVENT_SENDING)));
  // Creates the queue if the tag has not done so yet, and keeps entries that are already there.
  window.dataLayer ??= [];
  for (const _ of callbackMatches) {
    // The online price takes precedence, and the normal price is used only if `realEmpty` holds
    // for the online one. The amount passes through cents, so 2550 cents become 25.5.
    window.dataLayer.push({
      event: "reservation",
      transaction_id: resid,
      value: toCents(realEmpty(online_activityPrice) ? activityPrice : online_activityPrice) / 100,
      event_callback: (streamId) => void reportEvent(APP_EVENT_GOOGLE_ANALYTICS_EVENT_SENT, streamId),
    });
  }
}

/**
 * Tells the clinic's page and the clinic's analytics about a new appointment. Only logs errors, because the appointment
 * exists already.
 */
export function addReservationCallback(KIV: Kiv, reservation: BookedReservation): void {
  try {
    sendReservationToClinicPage(KIV, createCallbackRecord(KIV, reservation));
  } catch (error) {
    KIV.log(error);
  }
  // Not awaited, so the caller continues at once. Errors arrive here as a rejection, even those
  // thrown before the first await.
  sendAnalyticsEvents(KIV, reservation).catch(KIV.log);
}
