import type { Kiv } from "../../../core/kiv.ts";
import { UiDivider, UiText, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  isReservationCancelled,
  isReservationStartPast,
  isUnacceptedOffer,
  ReservationConfirmability,
} from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { ActionList } from "../actions/action-list.tsx";
import { cancelAppointmentAction } from "../actions/cancel.tsx";
import { confirmAttendanceAction } from "../actions/confirm.tsx";
import { getSectionActions } from "../actions/index.ts";
import { rescheduleAction } from "../actions/reschedule.ts";
import { isCallOnLaterDay } from "../actions/video-call.ts";
import { useReservationsState } from "../store.ts";

export const isUpcoming = (KIV: Kiv, reservation: ReservationFields) =>
  !isReservationCancelled(reservation) && !isReservationStartPast(KIV, reservation);

/**
 * Lets the patient confirm the appointment during the clinic's confirmation period. Renders nothing after the check-in,
 * or if the patient has just booked or rescheduled the appointment.
 */
export function ConfirmAttendanceButton({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const recentlyBookedResid = useReservationsState((state) => state.recentlyBookedResid);
  const canConfirm =
    isUpcoming(KIV, reservation) &&
    empty(reservation.checked_in) &&
    Number(reservation.is_confirmable) === ReservationConfirmability.confirmable &&
    reservation.resid !== recentlyBookedResid;
  return canConfirm && <ActionList place="attendance" reservation={reservation} />;
}

/** Explains where the patient can join a video appointment on a later day. */
export const LaterVideoCallHint = ({ reservation }: { reservation: ReservationFields }) =>
  isCallOnLaterDay(useKiv(), reservation) && (
    <UiText size="medium" color="text_light">
      {t("Kiv Video Visit Later")}
    </UiText>
  );

/** Shows the time from which the patient can confirm the appointment. */
export function ConfirmableFromHint({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const note = useReservationsState((state) => confirmAttendanceAction.note?.(KIV, reservation, state));
  const isLater = Number(reservation.is_confirmable) === ReservationConfirmability.confirmableOutOfTimeWindow;
  if (!note || !isLater || !isUpcoming(KIV, reservation)) return null;
  if (!getSectionActions(KIV, reservation, "attendance").includes(confirmAttendanceAction)) return null;
  return (
    <UiText size="medium" color="text_light">
      {note}
    </UiText>
  );
}

/** Shows links to the clinic's own pages about the appointment. */
export function CustomLinksBlock({ reservation }: { reservation: ReservationFields }) {
  if (getSectionActions(useKiv(), reservation, "links").length === 0) return null;
  return (
    <section className="qv-appointment__options">
      <UiDivider />
      <h2 className="qv-appointment__heading">{t("Kiv Appointment Additional Options Title")}</h2>
      <div className="qv-appointment__changes">
        <ActionList place="links" reservation={reservation} />
      </div>
    </section>
  );
}

export function ReceiptBlock({ reservation }: { reservation: ReservationFields }) {
  if (getSectionActions(useKiv(), reservation, "receipt").length === 0) return null;
  return (
    <>
      <UiDivider />
      <div className="qv-appointment__receipt">
        <UiText size="medium" color="text_light">
          {t("KIV Consider The Environment")}
        </UiText>
        <ActionList place="receipt" reservation={reservation} />
      </div>
    </>
  );
}

/** Shows how the patient can change an upcoming appointment, and explains which changes are not possible. */
export function AppointmentOptions({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  if (!isUpcoming(KIV, reservation) || isUnacceptedOffer(reservation)) return null;
  const changes = getSectionActions(KIV, reservation, "changes");
  const canOnlyReschedule = changes.includes(rescheduleAction) && !changes.includes(cancelAppointmentAction);
  // Explains that rescheduling is not possible here. Otherwise patients might cancel because they expect to get another
  // slot.
  const canOnlyCancel =
    changes.includes(cancelAppointmentAction) && !changes.includes(rescheduleAction) && empty(reservation.checked_in);
  return (
    <section className="qv-appointment__options">
      <UiDivider />
      <h2 className="qv-appointment__heading">{t("Kiv Appointment Options Title")}</h2>
      {/* After the check-in, hides the text for patients who cannot attend. */}
      {(changes.length === 0 || empty(reservation.checked_in)) && (
        <UiText size="medium" color="text_light">
          {t(changes.length > 0 ? "Kiv Appointment Options Cannot Attend" : "Kiv Appointment Options Cannot Edit")}
        </UiText>
      )}
      {KIV.isOneTimeUser() && !KIV.isFromKEZ111() && (
        <UiText size="medium" color="text_light">
          {t("Kiv Visit Seen Again")}
        </UiText>
      )}
      {(canOnlyReschedule || canOnlyCancel) && (
        <UiText size="medium" color="text_light">
          {t(canOnlyReschedule ? "Kiv Appointment Options Cannot Cancel" : "Kiv Appointment Options Cannot Move")}
        </UiText>
      )}
      {changes.length > 0 && (
        <div className="qv-appointment__changes">
          <ActionList place="changes" reservation={reservation} />
        </div>
      )}
    </section>
  );
}
