import { useState } from "react";
import { useStore } from "react-redux";
import { UiButton, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { type ReservationsState, useReservations, useReservationsDispatch } from "../store.ts";
import type { AppointmentAction } from "./action.ts";

interface ActionButtonProps {
  action: AppointmentAction;
  reservation: ReservationFields;
}

export function ActionButton({ action, reservation }: ActionButtonProps) {
  const { Control } = action;
  return Control ? (
    <Control name={action.name} reservation={reservation} />
  ) : (
    <PlainButton action={action} reservation={reservation} />
  );
}

function PlainButton({ action, reservation }: ActionButtonProps) {
  const KIV = useKiv();
  const { getState } = useStore<ReservationsState>();
  const dispatch = useReservationsDispatch();
  const note = useReservations((state) => action.note?.(KIV, reservation, state));
  const [asking, setAsking] = useState(false);
  const [isRunning, setRunning] = useState(false);
  const { Dialog } = action;
  const run = async () => {
    // What the last attempt had to say is over.
    KIV.execute("KIV:clearAlert");
    const running = action.run?.({ KIV, reservation, dispatch, getState, ask: () => setAsking(true) });
    if (!running) return;
    setRunning(true);
    try {
      await running;
    } catch (failure) {
      KIV.log(failure);
      if (failure) KIV.execute("KIV:alert:danger", { msg: t("Something Went Wrong") });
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
        {...action.look}
        icon={action.icon}
        width={KIV.config.isMobile() ? "100%" : undefined}
        disabled={action.isDisabled?.(reservation)}
        loading={isRunning}
        onClick={run}
        e2eid={`reservation-${action.name}`}
      >
        {action.label(KIV, reservation)}
      </UiButton>
      {Dialog && <Dialog reservation={reservation} open={asking} onClose={() => setAsking(false)} />}
    </div>
  );
}
