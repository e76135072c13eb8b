import type { Id } from "../../../core/envelope.ts";
import { UiIcon, type UiIconName, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { visitWithOwnPayment } from "../../../records/own-payment.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import { getReservationStatusTag } from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import type { AppointmentItem } from "../appointments.ts";
import { useNextAwaited } from "../store.ts";

interface AppointmentRowProps {
  item: AppointmentItem;
  reservation: ReservationFields;
  /** A list of several people's appointments says whose each one is. */
  namesPatient: boolean;
  onOpen: (resid: Id) => void;
  onMove: (resid: Id) => void;
  onCancel: (resid: Id) => void;
}

export function AppointmentRow({ item, reservation, namesPatient, onOpen, onMove, onCancel }: AppointmentRowProps) {
  const KIV = useKiv();
  const { status_class, status_text } = getReservationStatusTag(KIV, visitWithOwnPayment(KIV, reservation));
  const place = !wholeNumber(reservation.isHiddenArea) && KIV.config.isSearchWidgetEnabled("areas");
  const doctor = KIV.config.isSearchWidgetEnabled("resources") && reservation.name;
  const details = [doctor, place && (reservation.webTitle || reservation.areaTitle)].filter((part) => !empty(part));
  const isNextAwaited = useNextAwaited();
  const mayMove = item.isReschedulable && wholeNumber(reservation.is_reschedulable) === 1;
  return (
    <div className="qv-patient-row">
      <div className="qv-patient-row__when">
        <strong>{item.date}</strong>
        <span className={`qv-staff-status qv-staff-status--${status_class}`}>{status_text}</span>
        {item.payment && <span className="qv-staff-status qv-staff-status--warning">{item.payment}</span>}
      </div>
      <div className="qv-patient-row__what">
        {namesPatient && <strong>{getPatientCompleteName(reservation)}</strong>}
        <span>{serviceName(reservation)}</span>
        <span className="qv-patient-row__details">{details.join(" · ")}</span>
      </div>
      <div className="qv-patient-row__actions">
        {mayMove && (
          <RowButton
            item={item}
            icon="ClockRotateLeftLight"
            label="Kiv Reschedule Button"
            run={onMove}
            disabled={isNextAwaited}
          />
        )}
        <RowButton item={item} icon="ChevronRightSolid" label="View" run={onOpen} />
        {item.isCancellable && (
          <RowButton
            item={item}
            icon="TrashCanLight"
            label="Cancel Reservation"
            run={onCancel}
            disabled={isNextAwaited}
            isDanger
          />
        )}
      </div>
    </div>
  );
}

interface RowButtonProps {
  item: AppointmentItem;
  icon: UiIconName;
  label: "Kiv Reschedule Button" | "Cancel Reservation" | "View";
  run: (resid: Id) => void;
  isDanger?: boolean;
  disabled?: boolean;
}

const RowButton = ({ item: { resid, date }, icon, label, run, isDanger = false, disabled }: RowButtonProps) => (
  <button
    type="button"
    className={`qv-patient-row__button ${isDanger ? "qv-patient-row__button--danger" : ""}`}
    data-model-id={resid}
    aria-label={`${t(label)}, ${date}`}
    disabled={disabled}
    onClick={() => run(resid)}
  >
    <UiIcon name={icon} size="small" />
    {t(label)}
  </button>
);
