import { formatAppointmentTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { isSameStart } from "../utilities/clock.ts";
import { empty } from "../utilities/emptiness.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isReservationCancelled } from "./reservation-status.ts";

/** Where an appointment stands, or is to stand. */
export type Place = Pick<ReservationFields, "start_date" | "startTime" | "resourceid">;

export const standsAt = (now: ReservationFields, place: Place): boolean =>
  isSameStart(now, place) && (empty(place.resourceid) || String(now.resourceid) === String(place.resourceid));

const timeOf = (KIV: Kiv, { start_date, startTime }: Place) => formatAppointmentTime(KIV, start_date ?? "", startTime);

/** For whoever does not see the appointment itself: the old time is what they have in mind. */
export const toldWithNewTime = (KIV: Kiv, to: Place, msg = t("Kiv Move Arrived")): string =>
  `${msg} ${t("Kiv Move New Time", [timeOf(KIV, to)])}`;

/** What to say of an appointment that does not stand where it was to be moved. */
export function whyNotMoved(KIV: Kiv, now: ReservationFields, from: Place): string {
  if (isReservationCancelled(now)) return t("Kiv Move Cancelled");
  return standsAt(now, from) ? t("Kiv Change Not Made") : t("Kiv Move Elsewhere", [timeOf(KIV, now)]);
}
