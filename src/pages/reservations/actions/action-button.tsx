/*
 * Renders one appointment action, either through its own `Control` or as a standard button with an
 * optional note above it and an optional dialog. A click passes `run` a context with access to the
 * store and the dialog. If `run` returns a promise, the button shows that it is loading until the
 * promise settles.
 */
import { useState } from "react";
import { useStore } from "react-redux";
import { UiButton, UiText, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { t } from "../../../translations/translator.ts";
import { type ReservationsState, useReservationsDispatch, useReservationsState } from "../store.ts";
import type { AppointmentAction } from "./appointment-action.ts";

interface ActionButtonProps {
  action: AppointmentAction;
  reservation: ReservationFields;
}

export function ActionButton({ action, reservation }: ActionButtonProps) {
  const { Control } = action;
  return Control ? (
    <Control name={action.name} reservation={reservation} />
  ) : (
    <StandardActionButton action={action} reservation={reservation} />
  );
}

function StandardActionButton({ action, reservation }: ActionButtonProps) {
  const KIV = useKiv();
  // Lets an action read the state at the time it runs, not as it was at the last render.
  const { getState } = useStore<ReservationsState>();
  const dispatch = useReservationsDispatch();
  const note = useReservationsState((state) => action.note?.(KIV, reservation, state));
  const [isDialogOpen, setDialogOpen] = useState(false);
  const [isRunning, setRunning] = useState(false);
  const { Dialog } = action;
  const runAction = async () => {
    // Removes the alert of the previous attempt.
    KIV.execute("KIV:clearAlert");
    const promise = action.run?.({ KIV, reservation, dispatch, getState, openDialog: () => setDialogOpen(true) });
    // Actions that return nothing, for example because they only open their dialog, never enter
    // the loading state.
    if (!promise) return;
    setRunning(true);
    try {
      await promise;
    } catch (error) {
      KIV.log(error);
      // A rejection without a reason, as from `Promise.reject()`, is logged but shows no alert.
      if (error) KIV.execute("KIV:alert:danger", { msg: t("Something Went Wrong") });
    }
    setRunning(false);
  };
  return (
    <div>
      {note && (
        <div className="qv-appointment__action-note">
          <UiText size="medium" color="text_light">
            {note}
          </UiText>
        </div>
      )}
      <UiButton
        {...action.buttonStyle}
        icon={action.icon}
        width={KIV.config.isMobile() ? "100%" : undefined}
        disabled={action.isDisabled?.(reservation)}
        loading={isRunning}
        onClick={runAction}
        e2eid={`reservation-${action.name}`}
      >
        {action.label(KIV, reservation)}
      </UiButton>
      {Dialog && <Dialog reservation={reservation} open={isDialogOpen} onClose={() => setDialogOpen(false)} />}
    </div>
  );
}
