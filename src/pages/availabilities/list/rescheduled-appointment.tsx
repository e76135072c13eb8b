/*
 * Draws a section with the old time, the patient, the doctor and the place of the appointment that
 * is being moved, and sets the document title to match. All its data comes from the previous
 * reservation in the store. Without that reservation or its start date, it draws nothing and
 * leaves the title alone.
 */
import { useEffect } from "react";
import { formatAppointmentDateTime } from "../../../core/formats/human-dates.ts";
import { useKiv } from "../../../kit/index.ts";
import { getPatientNameForStaffAndFamilies } from "../../../records/reservation-patient.ts";
import { isReservationResourceVisible } from "../../../records/reservation-status.ts";
import { addBirthdayToNameForStaff } from "../../../records/user-fields.ts";
import { isRescheduling, useAvailabilities } from "../../../scheduling/store/index.ts";
import { setDocumentTitle } from "../../../shell/document-title.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";

/** Shows the appointment that is being rescheduled, so that the patient can compare it with the new slots. */
export function RescheduledAppointment() {
  const KIV = useKiv();
  const appointment = useAvailabilities((state) =>
    isRescheduling(state) ? state.rescheduling.prevReservation : undefined,
  );
  // The empty object lets the fields be read before the check below, so that the effect is
  // registered on each render, as React requires.
  const { start_date, startTime, name, webTitle, areaTitle, isHiddenArea } = appointment ?? {};
  // Sets a title for rescheduling, because the page's own title is about new appointments.
  useEffect(() => (start_date ? setDocumentTitle(KIV, t("Kiv Choose New Time")) : undefined), [KIV, start_date]);
  if (!appointment || !start_date) return null;
  // This is false if the doctor must stay hidden. The same goes for the place below, and
  // `filter(Boolean)` then drops the part together with its separator, as in "Anna Rinaldi · Porta
  // Nuova".
  const doctor = isReservationResourceVisible(KIV, appointment) && name;
  const areaTitleText = empty(isHiddenArea) && (webTitle || areaTitle);
  return (
    <section className="qv-moved">
      <h1 className="qv-moved__title" aria-describedby="qv-time-until-now">
        {t("Kiv Choose New Time")}
      </h1>
      <p id="qv-time-until-now">
        {t("Kiv Time Until Now")} <strong>{formatAppointmentDateTime(KIV, start_date, startTime)}</strong>
      </p>
      <p>
        {[
          addBirthdayToNameForStaff(KIV, getPatientNameForStaffAndFamilies(KIV, appointment), appointment.birthday),
          doctor,
          areaTitleText,
        ]
          .filter(Boolean)
          .join(" · ")}
      </p>
    </section>
  );
}
