/*
 * Runs what follows a cancellation, in order: an optional event through the phone bridge, the
 * release of the prescribed service, and a detailed analytics event. Nothing here checks that the
 * appointment was really cancelled.
 */
import { ANALYTICS_EVENTS, AnalyticsSender } from "../core/device/analytics.ts";
import type { Kiv } from "../core/kiv.ts";
import { getPageGlobals } from "../core/start/globals.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { empty } from "../utilities/emptiness.ts";
import { savePrescribedServiceBookedStatus } from "./prescription-criteria.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { getPatientId } from "./reservation-patient.ts";

/**
 * Sends the analytics events, and saves that the prescribed service can be booked again. Call this after an appointment
 * was cancelled.
 */
export function trackCancellationAndReleasePrescription(KIV: Kiv, reservation: ReservationFields): void {
  // Limits only the bridge event. The event at the end is sent in browsers too.
  const isTracked = isMobileApp(true) && !empty(getPageGlobals().customerConfig?.googleAnalytics);
  if (isTracked) KIV.bridge.analytics?.trackEvent("Reservation", "Cancel");
  const { activityid, idnumber } = reservation;
  // The last argument, 0, marks the service as not booked, for the patient of the reservation.
  savePrescribedServiceBookedStatus(KIV, [activityid], { userid: getPatientId(KIV, reservation), idnumber }, 0);
  const details = {
    typology: reservation.typologyTitle,
    activity: reservation.activityTitle,
    insurance: reservation.insurance_title || reservation.insuranceTitle,
    area: reservation.areaTitle,
    resource: reservation.resourceName,
  };
  // Drops empty details, so an appointment without insurance sends no `insurance` key.
  const nonEmptyDetails = Object.fromEntries(Object.entries(details).filter(([, text]) => !empty(text)));
  AnalyticsSender.send(ANALYTICS_EVENTS.RESERVATION_CANCELLED, nonEmptyDetails);
}
