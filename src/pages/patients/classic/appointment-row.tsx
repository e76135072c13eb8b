/*
 * Draws one appointment of the classic list: when it is and in what state, what it is for, and
 * buttons to move, open or cancel it. Texts and permissions come prepared in `item`, while the
 * state, the names and the place are worked out from the raw reservation. The row changes nothing
 * itself; a click hands the `resid` to the callback of its parent.
 */
import type { Id } from "../../../core/platform-data.ts";
import { UiIcon, type UiIconName, useKiv } from "../../../kit/index.ts";
import { applyPendingPaymentToAppointment } from "../../../records/apply-pending-payment.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import { getReservationStatusTag } from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import type { AppointmentItem } from "../appointment-item.ts";
import { useIsSearchingNextPatient } from "../store.ts";

interface AppointmentRowProps {
  /**
   * Must describe the same appointment as `reservation`: the buttons act on the `resid` of the
   * item, while the names beside them come from the reservation.
   */
  item: AppointmentItem;
  reservation: ReservationFields;
  /** True in a list with appointments of several patients. */
  showsPatientName: boolean;
  onOpen: (resid: Id) => void;
  onReschedule: (resid: Id) => void;
  onCancel: (resid: Id) => void;
}

export function AppointmentRow({
  item,
  reservation,
  showsPatientName,
  onOpen,
  onReschedule,
  onCancel,
}: AppointmentRowProps) {
  const KIV = useKiv();
  // The state is read after a pending payment has been applied, not from the bare reservation.
  // Class and text come from one call, so colour and wording agree.
  const { status_class, status_text } = getReservationStatusTag(
    KIV,
    applyPendingPaymentToAppointment(KIV, reservation),
  );
  // Both must hold: the area is not marked as hidden, and the clinic searches by areas at all.
  const isLocationVisible = !toInteger(reservation.isHiddenArea) && KIV.config.isSearchWidgetEnabled("areas");
  // Becomes `false` when the clinic does not search by doctors. The filter below has to drop that,
  // or joining would print the word "false".
  const doctor = KIV.config.isSearchWidgetEnabled("resources") && reservation.name;
  const details = [doctor, isLocationVisible && (reservation.webTitle || reservation.areaTitle)].filter(
    (part) => !empty(part),
  );
  // While this is true, moving and cancelling are disabled, but the appointment can still be
  // opened.
  const isSearchingNextPatient = useIsSearchingNextPatient();
  // Stricter than the item alone: the raw flag must also come out as exactly 1, so another
  // non-empty value shows no button.
  const canReschedule = item.isReschedulable && toInteger(reservation.is_reschedulable) === 1;
  return (
    <div className="qv-patient-row">
      <div className="qv-patient-row__when">
        <strong>{item.date}</strong>
        <span className={`qv-staff-status qv-staff-status--${status_class}`}>{status_text}</span>
        {item.payment && <span className="qv-staff-status qv-staff-status--warning">{item.payment}</span>}
      </div>
      <div className="qv-patient-row__what">
        {showsPatientName && <strong>{getPatientCompleteName(reservation)}</strong>}
        <span>{getServiceName(reservation)}</span>
        <span className="qv-patient-row__details">{details.join(" · ")}</span>
      </div>
      <div className="qv-patient-row__actions">
        {canReschedule && (
          <RowButton
            item={item}
            icon="ClockRotateLeftLight"
            label="Kiv Reschedule Button"
            run={onReschedule}
            disabled={isSearchingNextPatient}
          />
        )}
        <RowButton item={item} icon="ChevronRightSolid" label="View" run={onOpen} />
        {item.isCancellable && (
          <RowButton
            item={item}
            icon="TrashCanLight"
            label="Cancel Reservation"
            run={onCancel}
            disabled={isSearchingNextPatient}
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
  /**
   * These are translation keys. The same key gives the visible text and the start of the
   * accessible name.
   */
  label: "Kiv Reschedule Button" | "Cancel Reservation" | "View";
  run: (resid: Id) => void;
  isDanger?: boolean;
  disabled?: boolean;
}

/**
 * Every row repeats the same labels, so the accessible name adds the date to tell them apart, as
 * in "View, 12 May 10:00".
 */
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
