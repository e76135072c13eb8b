import type { Analytics } from "../../bridge/bridge.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { getPageGlobals } from "../start/globals.ts";

/** The names of all analytics events. Keep the values, so that reports stay comparable. */
export const ANALYTICS_EVENTS = {
  LOGIN_FAILED: "login_failed",
  LOGIN: "login",
  /** A sign-in between the choice of a slot and its booking. */
  LOGIN_WHILE_BOOKING: "login_while_booking",
  PASSWORD_RECOVERY: "password_recovery",
  PASSWORD_RECOVERY_WHILE_BOOKING: "password_recovery_while_booking",
  SHOWN_ON_SITE: "shown_on_site",
  RESERVATION_CANCELLED: "reservation_cancelled",
  BOOKING_SUMMARY_LEFT: "summary_left",
  /** The patient has left the form for a request to the clinic, because they want to change the search. */
  DEFERRED_REQUEST_LEFT: "request_left",
  RESERVATION_BOOKED: "reservation_booked",
  CRITERION_CHOSEN: "criterion_chosen",
  SEARCH_STARTED: "search_started",
  SEVERAL_RESERVATIONS_BOOKED: "several_reservations_booked",
  REGISTRATION_REFUSED: "registration_refused",
  REGISTRATION_SENT: "registration_sent",
  REGISTERED: "registered",
  /** The registration events of users who sign in on another site. */
  EXTERNAL_REGISTRATION_REFUSED: "sign_on_registration_refused",
  EXTERNAL_REGISTRATION_SENT: "sign_on_registration_sent",
  EXTERNAL_USER_REGISTERED: "sign_on_registered",
} as const;
export type AnalyticsEventName = (typeof ANALYTICS_EVENTS)[keyof typeof ANALYTICS_EVENTS];

let tracker: Analytics | undefined;
let log: (message: unknown) => void = () => {};

/** Counts what patients do, if the clinic's app has an analytics tracker. */
export const AnalyticsSender = {
  start(KIV: Kiv): void {
    const hasTracker = Boolean(getPageGlobals().customerConfig?.googleAnalytics);
    tracker = isMobileApp(true) && hasTracker ? KIV.bridge.analytics : undefined;
    log = KIV.log;
  },

  /** `details` are only logged and never leave the device, because they contain treatments and doctors. */
  send(event: AnalyticsEventName, details?: Record<string, unknown>): void {
    log({ event, ...details });
    tracker?.trackEvent("KIV", event);
  },
};
