import type { ReactNode } from "react";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { UiSpinner, UiText, useKiv } from "../../../kit/index.ts";
import { useChanges } from "../../../kit/use-changes.ts";
import { usePortions } from "../../../kit/use-portions.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { FailedCard } from "../../../shell/components/index.ts";
import { keptListPlace, useKeptPlace } from "../../../shell/list-place.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type AppointmentItem, appointmentItem } from "../appointments.ts";
import { usePatientsApp } from "../context.ts";
import { reloadAppointments } from "../operations.ts";
import { useConsole, useConsoleDispatch } from "../store.ts";

const PORTION = 20;

interface AppointmentsPanelProps {
  /** Draws one appointment. */
  children: (item: AppointmentItem, reservation: ReservationFields) => ReactNode;
}

/** What is to come and what is past. The list stays while it is asked for anew. */
export function PatientAppointmentsPanel({ children }: AppointmentsPanelProps) {
  const KIV = useKiv();
  const app = usePatientsApp();
  const dispatch = useConsoleDispatch();
  const { data, status, failure } = useConsole((state) => state.reservations);
  const { future, past } = data;
  useKeptPlace(KIV, Boolean(future && past));
  if (!future || !past) {
    if (status === ApiStatus.pending) return <UiSpinner />;
    if (status !== ApiStatus.rejected) return null;
    return (
      <FailedCard
        title={t("Kiv Console List Failed")}
        reason={failure}
        onRetry={() => dispatch(reloadAppointments(KIV, app))}
      />
    );
  }
  return (
    <section
      className="qv-patient-list"
      aria-label={t("Appointments")}
      aria-busy={status === ApiStatus.pending}
      data-e2eid="patient-appointments"
    >
      {future.length + past.length === 0 && <UiText color="text_light">{t("Patient Has No Appointment")}</UiText>}
      {future.length > 0 && <h2 className="qv-patient-list__title">{t("Appointments: to come")}</h2>}
      <Rows reservations={future}>{children}</Rows>
      {empty(app.listQuery?.pastRes) && <UiText color="text_light">{t("Kiv Past Left Out")}</UiText>}
      {past.length > 0 && <h2 className="qv-patient-list__title">{t("Past")}</h2>}
      <Rows reservations={past} isPast>
        {children}
      </Rows>
    </section>
  );
}

interface RowsProps extends AppointmentsPanelProps {
  reservations: ReservationFields[];
  isPast?: boolean;
}

function Rows({ reservations, isPast = false, children }: RowsProps) {
  const KIV = useKiv();
  const { drawn, isWhole, endRef } = usePortions(reservations, PORTION, keptListPlace().y);
  useChanges();
  if (reservations.length === 0) return null;
  return (
    <ul className="qv-patient-list__rows">
      {drawn.map((reservation) => (
        <li key={reservation.resid} id={String(reservation.resid)}>
          {children(appointmentItem(KIV, reservation, isPast), reservation)}
        </li>
      ))}
      {!isWhole && <li key={drawn.length} ref={endRef} aria-hidden="true" />}
    </ul>
  );
}
