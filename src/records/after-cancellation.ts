/*
 * Reports one cancelled reservation to three receivers in turn: the device's analytics bridge, the
 * prescription notes and the app's own analytics. Nothing is awaited or returned, and an exception
 * in one step keeps the later ones from running.
 */
import { AnalyticsSender, analyticsEvents } from "../core/device/analytics.ts";
import type { Kiv } from "../core/kiv.ts";
import { pageGlobals } from "../core/start/globals.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { empty } from "../utilities/emptiness.ts";
import { notePrescribed } from "./prescribed.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { patientOf } from "./reservation-patient.ts";

/** What the rest of the app has to know once an appointment is cancelled. */
export function tellOfCancellation(KIV: Kiv, reservation: ReservationFields): void {
  // This condition guards only the bridge call; the event at the end is sent regardless of it.
  const isTracked = isMobileApp(true) && !empty(pageGlobals().customerConfig?.googleAnalytics);
  if (isTracked) KIV.bridge.analytics?.trackEvent("Reservation", "Cancel");
  const { activityid, idnumber } = reservation;
  notePrescribed(KIV, [activityid], { userid: patientOf(KIV, reservation), idnumber }, 0);
  // `insurance_title` wins, and `insuranceTitle` steps in when it is missing or an empty string.
  const details = {
    typology: reservation.typologyTitle,
    activity: reservation.activityTitle,
    insurance: reservation.insurance_title || reservation.insuranceTitle,
    area: reservation.areaTitle,
    resource: reservation.resourceName,
  };
  // Drops details without a text, so a reservation with only an `activityTitle` sends `activity`
  // alone.
  const known = Object.fromEntries(Object.entries(details).filter(([, text]) => !empty(text)));
  AnalyticsSender.send(analyticsEvents.RESERVATION_CANCELLED, known);
}
