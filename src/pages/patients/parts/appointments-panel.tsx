/*
 * Shows a patient's appointments in two groups, future and past, and leaves the look of a single
 * one to the caller's render function. The panel takes the lists from the console store and
 * decides between spinner, error card and list. Each group then goes to `AppointmentRows`, which
 * draws a growing part of it and turns every visible record into an item for the caller.
 */
import type { ReactNode } from "react";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { UiSpinner, UiText, useKiv } from "../../../kit/index.ts";
import { useInfiniteScroll } from "../../../kit/use-infinite-scroll.ts";
import { useRerenderOnPendingChange } from "../../../kit/use-rerender.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { ErrorCard } from "../../../shell/components/index.ts";
import { getSavedListPosition, useRestoredListPosition } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type AppointmentItem, createAppointmentItem } from "../appointment-item.ts";
import { reloadAppointments } from "../console-thunks.ts";
import { usePatientsApp } from "../patients-context.ts";
import { useConsoleDispatch, useConsoleState } from "../store.ts";

const ITEMS_PER_BATCH = 20;

interface AppointmentsPanelProps {
  /** Renders one appointment. */
  children: (item: AppointmentItem, reservation: ReservationFields) => ReactNode;
}

/**
 * Lists the patient's future and past appointments. While the list is fetched again, the old one stays on the screen.
 */
export function PatientAppointmentsPanel({ children }: AppointmentsPanelProps) {
  const KIV = useKiv();
  const app = usePatientsApp();
  const dispatch = useConsoleDispatch();
  const { data, status, failure } = useConsoleState((state) => state.reservations);
  const { future, past } = data;
  // Called ahead of the early returns, since React needs the same hooks on each render; the flag
  // tells it whether both lists are there.
  useRestoredListPosition(KIV, Boolean(future && past));
  // Without both lists there is nothing older to keep on the screen. Pending then shows the
  // spinner, rejected the error card with a retry, and any other status nothing at all.
  if (!future || !past) {
    if (status === ApiStatus.pending) return <UiSpinner />;
    if (status !== ApiStatus.rejected) return null;
    return (
      <ErrorCard
        title={t("Kiv Console List Failed")}
        reason={failure}
        onRetry={() => dispatch(reloadAppointments(KIV, app))}
      />
    );
  }
  // From here on the status no longer decides what is drawn: a pending request only sets
  // `aria-busy`, and two empty lists still give the section with its text.
  return (
    <section
      className="qv-patient-list"
      aria-label={t("Appointments")}
      aria-busy={status === ApiStatus.pending}
      data-e2eid="patient-appointments"
    >
      {future.length + past.length === 0 && <UiText color="text_light">{t("Patient Has No Appointment")}</UiText>}
      {future.length > 0 && <h2 className="qv-patient-list__title">{t("Appointments: to come")}</h2>}
      <AppointmentRows reservations={future}>{children}</AppointmentRows>
      {empty(app.listQuery?.pastRes) && <UiText color="text_light">{t("Kiv Past Left Out")}</UiText>}
      {past.length > 0 && <h2 className="qv-patient-list__title">{t("Past")}</h2>}
      <AppointmentRows reservations={past} isPast>
        {children}
      </AppointmentRows>
    </section>
  );
}

interface AppointmentRowsProps extends AppointmentsPanelProps {
  reservations: ReservationFields[];
  isPast?: boolean;
}

function AppointmentRows({ reservations, isPast = false, children }: AppointmentRowsProps) {
  const KIV = useKiv();
  // `endRef` sits on an extra last row while more are to come. That row is keyed by the number of
  // visible items, so React mounts a new element whenever the number grows.
  const { visibleItems, isComplete, endRef } = useInfiniteScroll(
    reservations,
    ITEMS_PER_BATCH,
    getSavedListPosition().y,
  );
  // Its result is not used; it is there for the rendering it causes, in which the items are
  // created afresh. It must stay above the return for empty lists, as a hook may not be skipped.
  useRerenderOnPendingChange();
  if (reservations.length === 0) return null;
  return (
    <ul className="qv-patient-list__rows">
      {visibleItems.map((reservation) => (
        <li key={reservation.resid} id={String(reservation.resid)}>
          {children(createAppointmentItem(KIV, reservation, isPast), reservation)}
        </li>
      ))}
      {!isComplete && <li key={visibleItems.length} ref={endRef} aria-hidden="true" />}
    </ul>
  );
}
