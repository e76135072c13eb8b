import type { Kiv } from "../../../core/kiv.ts";
import { UiDivider, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import {
  isOnlyOffered,
  isReservationCancelled,
  isReservationStartPast,
  ReservationConfirmability,
} from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { ActionList } from "../actions/action-list.tsx";
import { isCallLater } from "../actions/call.ts";
import { cancel } from "../actions/cancel.tsx";
import { confirm } from "../actions/confirm.tsx";
import { actionsAt } from "../actions/index.ts";
import { reschedule } from "../actions/reschedule.ts";
import { useReservations } from "../store.ts";

export const isComing = (KIV: Kiv, reservation: ReservationFields) =>
  !isReservationCancelled(reservation) && !isReservationStartPast(KIV, reservation);

/** Only when the clinic hopes to hear it: not days before, and not from somebody who chose the time a moment ago. */
export function Attendance({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const justChosen = useReservations((state) => state.justChosen);
  const isDue =
    isComing(KIV, reservation) &&
    empty(reservation.checked_in) &&
    Number(reservation.is_confirmable) === ReservationConfirmability.confirmable &&
    reservation.resid !== justChosen;
  return isDue && <ActionList place="attendance" reservation={reservation} />;
}

/** Where a video visit will be joined. */
export const CallLater = ({ reservation }: { reservation: ReservationFields }) =>
  isCallLater(useKiv(), reservation) && (
    <UiText size="medium" color="text_light">
      {t("Kiv Video Visit Later")}
    </UiText>
  );

/** From when on the clinic will ask. */
export function AttendanceLater({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const note = useReservations((state) => confirm.note?.(KIV, reservation, state));
  const isLater = Number(reservation.is_confirmable) === ReservationConfirmability.confirmableOutOfTimeWindow;
  if (!note || !isLater || !isComing(KIV, reservation)) return null;
  if (!actionsAt(KIV, reservation, "attendance").includes(confirm)) return null;
  return (
    <UiText size="medium" color="text_light">
      {note}
    </UiText>
  );
}

/** The clinic's own pages about the appointment. */
export function CustomLinks({ reservation }: { reservation: ReservationFields }) {
  if (actionsAt(useKiv(), reservation, "links").length === 0) return null;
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
  if (actionsAt(useKiv(), reservation, "receipt").length === 0) return null;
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

/** What a patient can still change about a coming appointment, and what not. */
export function AppointmentOptions({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  if (!isComing(KIV, reservation) || isOnlyOffered(reservation)) return null;
  const changes = actionsAt(KIV, reservation, "changes");
  const canOnlyMove = changes.includes(reschedule) && !changes.includes(cancel);
  // Nobody is to give a good time up because another one is not offered here.
  const canOnlyCancel = changes.includes(cancel) && !changes.includes(reschedule) && empty(reservation.checked_in);
  return (
    <section className="qv-appointment__options">
      <UiDivider />
      <h2 className="qv-appointment__heading">{t("Kiv Appointment Options Title")}</h2>
      {/* Whoever is checked in has come. */}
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
      {(canOnlyMove || canOnlyCancel) && (
        <UiText size="medium" color="text_light">
          {t(canOnlyMove ? "Kiv Appointment Options Cannot Cancel" : "Kiv Appointment Options Cannot Move")}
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
