/*
 * Shows the time, patient, doctor and place of the appointment being rescheduled and names the
 * window to match. The appointment comes from the store; without it or its start date, nothing is
 * rendered and the window's name is not set here.
 */
import { useEffect } from "react";
import { formatAppointmentTime } from "../../../core/formats/human-dates.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { patientInQuestion } from "../../../records/reservation-patient.ts";
import { isReservationResourceVisible } from "../../../records/reservation-status.ts";
import { toldApart } from "../../../records/user-fields.ts";
import { nameWindow } from "../../../shell/window-name.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isRescheduling, useAvailabilities } from "../../../visit/store/index.ts";

/** Whoever looks for a new time wants to compare it with the one they have. */
export function MovedAppointment() {
  const KIV = useKiv();
  const moved = useAvailabilities((state) => (isRescheduling(state) ? state.rescheduling.prevReservation : undefined));
  // The fallback to an empty object lets the effect below run without an appointment. Hooks must
  // run in the same order on each render, so the early return has to stay after them.
  const { start_date, startTime, name, webTitle, areaTitle, isHiddenArea } = moved ?? {};
  // The page's own name is for new appointments as well.
  useEffect(() => (start_date ? nameWindow(KIV, t("Kiv Choose New Time")) : undefined), [KIV, start_date]);
  if (!moved || !start_date) return null;
  const doctor = isReservationResourceVisible(KIV, moved) && name;
  // False unless isHiddenArea counts as empty; the filter below then drops the place together with
  // its separator.
  const place = empty(isHiddenArea) && (webTitle || areaTitle);
  return (
    <section className="qv-moved">
      <h1 className="qv-moved__title" aria-describedby="qv-time-until-now">
        {t("Kiv Choose New Time")}
      </h1>
      <p id="qv-time-until-now">
        {t("Kiv Time Until Now")} <strong>{formatAppointmentTime(KIV, start_date, startTime)}</strong>
      </p>
      <p>
        {[toldApart(KIV, patientInQuestion(KIV, moved), moved.birthday), doctor, place].filter(Boolean).join(" · ")}
      </p>
    </section>
  );
}
