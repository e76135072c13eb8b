/*
 * Offers the two ways to end an appointment, cancelling and marking a no-show, as buttons that
 * only open a confirmation dialog. The buttons read the appointment from the context and set a
 * dialog's visibility through the summary operations. The menu arranges them by device and
 * receives its open state and toggle from withClickOutside. Whoever renders a button may pass an
 * onClick, which runs before the dialog is requested.
 */
import { useState } from "react";
import { constants } from "../../../../core/constants.ts";
import type { Kiv } from "../../../../core/kiv.ts";
import { focusForKeyboardUser } from "../../../../kit/element-props.ts";
import {
  type DropdownStateProps,
  UiButton,
  UiIcon,
  type UiIconName,
  UiPopover,
  useKiv,
  withClickOutside,
} from "../../../../kit/index.ts";
import { canStaffCancel } from "../../../../records/cancellation-rules.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { isReservationCancelled, isReservationNoShow } from "../../../../records/reservation-status.ts";
import { getRefundPercent } from "../../../../staff/staff-cancellation.ts";
import { t } from "../../../../translations/translator.ts";
import { toInteger } from "../../../../utilities/numbers.ts";
import { useReservation, useSummaryOperations } from "../context.ts";

/**
 * The wording depends on whether anything is refunded: 0 percent gives the plain label, while 50
 * percent gives the one that mentions a refund.
 */
export const cancelLabel = (KIV: Kiv, reservation: ReservationFields): string =>
  getRefundPercent(KIV, reservation) > 0 ? t("Kiv Resource Cancel Refund") : t("Kiv Resource Cancel");

export function SummaryCancelButton({ onClick }: { onClick?: () => void }) {
  const KIV = useKiv();
  const reservation = useReservation();
  const { setCancelReservationDialogVisibility } = useSummaryOperations();
  // Staff who may not cancel get no button at all, so callers can render this component without
  // checking first.
  if (!canStaffCancel(KIV, reservation)) return null;
  const isMobile = KIV.config.isMobile();
  return (
    <UiButton
      type={isMobile ? "text" : "light"}
      danger
      onClick={() => {
        // The menu's handler goes first, so that focus is back on the menu button before the
        // dialog is requested.
        onClick?.();
        setCancelReservationDialogVisibility(true);
      }}
      e2eid="summary-cancel"
    >
      {cancelLabel(KIV, reservation)}
    </UiButton>
  );
}

/**
 * With link set it looks like a menu entry, otherwise like a separate button. It is disabled once
 * the meeting has ended; the status passes through toInteger first because the comparison is
 * strict.
 */
export function NoShowButton({ link, onClick }: { link?: boolean; onClick?: () => void }) {
  const { meeting_status } = useReservation();
  const { setNoShowupDialogVisibility } = useSummaryOperations();
  return (
    <UiButton
      type={link ? "text" : "light"}
      disabled={toInteger(meeting_status) === constants.MEETING_STATUS_ENDED}
      onClick={() => {
        onClick?.();
        setNoShowupDialogVisibility(true);
      }}
      e2eid="summary-no-show"
    >
      {t("KIV Resource Patient No Show Up")}
    </UiButton>
  );
}

/**
 * The open state, the toggle and the ref for outside clicks are inherited, so a caller of the
 * wrapped menu supplies the icon.
 */
interface CancelAndNoShowButtonsProps extends DropdownStateProps {
  icon: UiIconName;
}

function CancelAndNoShowButtons({ icon, open, onClick, hocRef }: CancelAndNoShowButtonsProps) {
  const isMobile = useKiv().config.isMobile();
  // Kept in state and not in a ref, because storing the element triggers a render in which the
  // popover receives its anchor.
  const [buttonElement, setButtonElement] = useState<HTMLElement | null>(null);
  const reservation = useReservation();
  // An appointment that is already cancelled or marked as a no-show has nothing left to end.
  if (isReservationCancelled(reservation) || isReservationNoShow(reservation)) return null;
  // Focuses the menu button before the menu closes. The dialog that opens next returns the focus there.
  const closeMenu = () => {
    focusForKeyboardUser(buttonElement);
    onClick?.();
  };
  // The same onClick opens and closes the menu. The cancel button beside it therefore receives the
  // handler only while the menu is open; passing it when closed would open the menu behind the
  // dialog.
  return (
    <div ref={hocRef} className="qv-agenda-visit__menu">
      {!isMobile && <SummaryCancelButton onClick={open ? onClick : undefined} />}
      <button
        ref={setButtonElement}
        type="button"
        className="qv-agenda-visit__menu-button"
        aria-label={t("KIV Summary More Actions")}
        aria-expanded={open}
        onClick={() => onClick?.()}
      >
        <UiIcon name={icon} size="medium" />
      </button>
      <UiPopover open={open} anchorEl={buttonElement}>
        <div className="qv-agenda-visit__menu-entries">
          {isMobile && <SummaryCancelButton onClick={closeMenu} />}
          <NoShowButton link onClick={closeMenu} />
        </div>
      </UiPopover>
    </div>
  );
}

/**
 * Shows the actions that end an appointment. On a phone, the menu contains both actions, so that they are not tapped by
 * accident. On larger screens, the cancel button is next to the menu.
 */
export const CancelAndNoShowMenu = withClickOutside(CancelAndNoShowButtons);
