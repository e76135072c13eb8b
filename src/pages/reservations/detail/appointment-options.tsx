import { UiDivider, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isReservationCancelled, isReservationStartPast } from "../../../records/reservation-status.ts";
import { ActionButton } from "../actions/action-button.tsx";
import { cancel } from "../actions/cancel.ts";
import { appointmentActions } from "../actions/index.ts";
import { reschedule } from "../actions/reschedule.ts";

/** What a patient can still change about a coming appointment, and what not. */
export function AppointmentOptions({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  if (isReservationCancelled(reservation) || isReservationStartPast(KIV, reservation)) return null;
  const offered = appointmentActions.filter((action) => action.isShown(KIV, reservation));
  const attendance = offered.filter(({ place }) => place === "attendance");
  const changes = offered.filter(({ place }) => place === "changes");

  const cannotEdit = t("Kiv Appointment Options Cannot Edit");
  const cannotAttend = t("Kiv Appointment Options Cannot Attend");
  const canOnlyMove = changes.includes(reschedule) && !changes.includes(cancel);
  return (
    <section className="qv-appointment__options">
      <UiDivider />
      <h2 className="qv-appointment__heading">{t("Kiv Appointment Options Title")}</h2>
      {attendance.map((action) => (
        <ActionButton key={action.name} action={action} reservation={reservation} />
      ))}
      {attendance.length > 0 && <UiDivider>{` ${t("Or")} `}</UiDivider>}
      <UiText size="medium" color="text_light">
        {changes.length > 0 ? cannotAttend : cannotEdit}
      </UiText>
      {changes.length > 0 && (
        <div className="qv-appointment__changes">
          {changes.map((action) => (
            <ActionButton key={action.name} action={action} reservation={reservation} />
          ))}
        </div>
      )}
      {canOnlyMove && (
        <UiText size="medium" color="text_light">
          {t("Kiv Appointment Options Cannot Cancel")}
        </UiText>
      )}
    </section>
  );
}
