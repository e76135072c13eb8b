import type { Analytics } from "../../bridge/bridge.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import { pageGlobals } from "../start/globals.ts";

/** Pages add the names of their own events here, so that the tracker's reports stay comparable. */
export const analyticsEvents = {
  LOGIN_FAILED: "login_failed",
  LOGIN: "login",
  /** Signed in on the way from a chosen slot to its booking. */
  LOGIN_WHILE_BOOKING: "login_while_booking",
  PASSWORD_RECOVERY: "password_recovery",
  PASSWORD_RECOVERY_WHILE_BOOKING: "password_recovery_while_booking",
  SHOWN_ON_SITE: "shown_on_site",
  RESERVATION_CANCELLED: "reservation_cancelled",
  SUMMARY_LEFT: "summary_left",
  /** To change the search, from the page of a request to the clinic. */
  REQUEST_LEFT: "request_left",
  RESERVATION_BOOKED: "reservation_booked",
  CRITERION_CHOSEN: "criterion_chosen",
  SEARCH_STARTED: "search_started",
  SEVERAL_RESERVATIONS_BOOKED: "several_reservations_booked",
  REGISTRATION_REFUSED: "registration_refused",
  REGISTRATION_SENT: "registration_sent",
  REGISTERED: "registered",
  /** The same for people who come from an identity provider. */
  SIGN_ON_REGISTRATION_REFUSED: "sign_on_registration_refused",
  SIGN_ON_REGISTRATION_SENT: "sign_on_registration_sent",
  SIGN_ON_REGISTERED: "sign_on_registered",
} as const;
export type AnalyticsEvent = (typeof analyticsEvents)[keyof typeof analyticsEvents];

let tracker: Analytics | undefined;
let log: (message: unknown) => void = () => {};

/** Counts what patients do, where the clinic's app names a tracker. */
export const AnalyticsSender = {
  start(KIV: Kiv): void {
    const isNamed = Boolean(pageGlobals().customerConfig?.googleAnalytics);
    tracker = isMobileApp(true) && isNamed ? KIV.bridge.analytics : undefined;
    log = KIV.log;
  },

  /** The details name treatments and doctors: they help while developing, and never leave the device. */
  send(event: AnalyticsEvent, details?: Record<string, unknown>): void {
    log({ event, ...details });
    tracker?.trackEvent("KIV", event);
  },
};
