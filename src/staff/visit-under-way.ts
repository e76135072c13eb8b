import type { Id } from "../core/envelope.ts";
import { formatAppointmentTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { getPatientCompleteName } from "../records/reservation-patient.ts";
import { pathSegment } from "../utilities/path-segment.ts";

/** The visit's page for its doctor. What is written there and not saved is marked by it, too. */
export const summaryRoute = (resid: Id | null | undefined): string => `agenda/${pathSegment(resid)}/summary`;

/** What was booked last, if that is it. */
export function bookedLast(KIV: Kiv, resid: Id): ReservationFields | undefined {
  const booked = KIV.localStorage.get("last_reservation_added");
  return booked && String(booked.resid) === String(resid) ? booked : undefined;
}

/**
 * The way from an appointment that was just booked (`isBooked`) to the visit during which it was: the patient may still be
 * in the room, and both look the same. It names the patient, since somebody else may have been booked for meanwhile.
 */
export function wayToVisit(KIV: Kiv, isBooked: boolean): { label: string; open(): void } | undefined {
  const visit = isBooked && KIV.localStorage.get("visitUnderWay");
  if (!visit) return undefined;
  const time = formatAppointmentTime(KIV, visit.start_date ?? "", visit.startTime);
  return {
    label: t("Kiv Back To Visit", [`${visit.whom}, ${time}`]),
    open: () => KIV.changePage("agenda", summaryRoute(visit.resid)),
  };
}

/** For whoever books the next appointment from this one. After a second one the way still leads to the first. */
export function beginFromVisit(KIV: Kiv, reservation: ReservationFields): void {
  const { resid, start_date, startTime } = reservation;
  const isFollowUp = Boolean(bookedLast(KIV, resid ?? "") && KIV.localStorage.get("visitUnderWay"));
  const whom = getPatientCompleteName(reservation).trim();
  if (!isFollowUp) KIV.localStorage.set("visitUnderWay", { resid, start_date, startTime, whom });
}

/** Whoever looks at the day, or at another visit, has gone on. */
export const forgetVisit = (KIV: Kiv): void => void KIV.localStorage.unset("visitUnderWay");
