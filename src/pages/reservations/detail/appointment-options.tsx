import type { Kiv } from "../../../core/kiv.ts";
import { UiDivider, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isReservationCancelled, isReservationStartPast } from "../../../records/reservation-status.ts";
import type { AppointmentAction } from "../actions/action.ts";
import { ActionButton } from "../actions/action-button.tsx";
import { cancel } from "../actions/cancel.ts";
import { appointmentActions } from "../actions/index.ts";
import { reschedule } from "../actions/reschedule.ts";

const isComing = (KIV: Kiv, reservation: ReservationFields) =>
  !isReservationCancelled(reservation) && !isReservationStartPast(KIV, reservation);

const offered = (KIV: Kiv, reservation: ReservationFields, place: AppointmentAction["place"]) =>
  appointmentActions.filter((action) => action.place === place && action.isShown(KIV, reservation));

/** The clinic has its part done; this is what it still hopes to hear. */
export function Attendance({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const actions = isComing(KIV, reservation) ? offered(KIV, reservation, "attendance") : [];
  return actions.map((action) => <ActionButton key={action.name} action={action} reservation={reservation} />);
}

/** What a patient can still change about a coming appointment, and what not. It stands last, out of a hurried thumb's way. */
export function AppointmentOptions({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  if (!isComing(KIV, reservation)) return null;
  const changes = offered(KIV, reservation, "changes");
  const canOnlyMove = changes.includes(reschedule) && !changes.includes(cancel);
  return (
    <section className="qv-appointment__options">
      <UiDivider />
      <h2 className="qv-appointment__heading">{t("Kiv Appointment Options Title")}</h2>
      <UiText size="medium" color="text_light">
        {t(changes.length > 0 ? "Kiv Appointment Options Cannot Attend" : "Kiv Appointment Options Cannot Edit")}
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
