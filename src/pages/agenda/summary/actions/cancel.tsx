/*
 * Provides the controls that end an appointment and the menu that groups them. A click does not
 * change the appointment itself: it sets the visibility of the cancel or no-show question through
 * the operations from the context. The menu's open state lives in withClickOutside, which hands it
 * down together with the handler that switches it.
 */
import { useState } from "react";
import { constants } from "../../../../core/constants.ts";
import type { Kiv } from "../../../../core/kiv.ts";
import { returnFocus } from "../../../../kit/elements.ts";
import {
  type ClickOutsideProps,
  UiButton,
  UiIcon,
  type UiIconName,
  UiPopover,
  useKiv,
  withClickOutside,
} from "../../../../kit/index.ts";
import { t } from "../../../../phrases/translator.ts";
import { mayStaffCancel } from "../../../../records/cancelling.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { isReservationCancelled, isReservationNoShow } from "../../../../records/reservation-status.ts";
import { refundedPercent } from "../../../../staff/cancellation.ts";
import { wholeNumber } from "../../../../utilities/numbers.ts";
import { useOperations, useReservation } from "../context.ts";

/**
 * Any refunded share above 0 selects the refund wording, so the user learns of it before opening
 * the question.
 */
export const cancelLabel = (KIV: Kiv, reservation: ReservationFields): string =>
  refundedPercent(KIV, reservation) > 0 ? t("Kiv Resource Cancel Refund") : t("Kiv Resource Cancel");

export function SummaryCancelButton({ onClick }: { onClick?: () => void }) {
  const KIV = useKiv();
  const reservation = useReservation();
  const { setCancelReservationDialogVisibility } = useOperations();
  // The right to cancel is checked here as well as in the action block, because the phone menu in
  // the card's header renders this button without that check.
  if (!mayStaffCancel(KIV, reservation)) return null;
  const isMobile = KIV.config.isMobile();
  return (
    <UiButton
      type={isMobile ? "text" : "light"}
      danger
      onClick={() => {
        // Runs before the question is requested, which lets a menu entry close its menu and return
        // the focus first.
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
 * The status is converted by wholeNumber before the strict comparison, and a meeting that has
 * ended disables the button but leaves it visible.
 */
export function NoShowButton({ link, onClick }: { link?: boolean; onClick?: () => void }) {
  const { meeting_status } = useReservation();
  const { setNoShowupDialogVisibility } = useOperations();
  return (
    <UiButton
      type={link ? "text" : "light"}
      disabled={wholeNumber(meeting_status) === constants.MEETING_STATUS_ENDED}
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

interface MenuProps extends ClickOutsideProps {
  icon: UiIconName;
}

function Menu({ icon, open, onClick, hocRef }: MenuProps) {
  const isMobile = useKiv().config.isMobile();
  // A state setter serves as the ref, so mounting the button renders the menu again with a popover
  // anchor in place of null.
  const [button, setButton] = useState<HTMLElement | null>(null);
  const reservation = useReservation();
  // Placed after the hooks, so their order stays the same when the status changes while the menu
  // is mounted.
  if (isReservationCancelled(reservation) || isReservationNoShow(reservation)) return null;
  // The entry goes with the menu, and the question gives the focus back to where it came from.
  const choose = () => {
    returnFocus(button);
    onClick?.();
  };
  // On a phone both actions are entries and use choose. Elsewhere cancelling stands outside the
  // popover and gets the toggle only while the menu is open, since calling it on a closed menu
  // would open it.
  return (
    <div ref={hocRef} className="qv-agenda-visit__menu">
      {!isMobile && <SummaryCancelButton onClick={open ? onClick : undefined} />}
      <button
        ref={setButton}
        type="button"
        className="qv-agenda-visit__menu-button"
        aria-label={t("KIV Summary More Actions")}
        aria-expanded={open}
        onClick={() => onClick?.()}
      >
        <UiIcon name={icon} size="medium" />
      </button>
      <UiPopover open={open} anchorEl={button}>
        <div className="qv-agenda-visit__menu-entries">
          {isMobile && <SummaryCancelButton onClick={choose} />}
          <NoShowButton link onClick={choose} />
        </div>
      </UiPopover>
    </div>
  );
}

/** What ends an appointment stands behind one more step. */
export const SummaryActionsMenu = withClickOutside(Menu);
