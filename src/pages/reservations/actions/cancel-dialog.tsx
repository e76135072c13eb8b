import { useEffect, useState } from "react";
import { UiAsyncSelect, UiButton, UiDialog, UiFormField, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { CancellationReason } from "../../../records/reservation-requests.ts";
import { SvgSpinner } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { useReservationsDispatch } from "../store.ts";
import type { ActionDialogProps } from "./action.ts";
import {
  asksForReason,
  cancellationReasons,
  cancellationText,
  carryOutCancellation,
  isImmediate,
} from "./cancellation.ts";

/** Tells what a cancellation costs, asks for its reason and carries it out. */
export function CancelDialog({ reservation, open, onClose, anchorEl }: ActionDialogProps) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const asks = asksForReason(KIV, reservation);
  const [reasons, setReasons] = useState<CancellationReason[]>();
  const [reason, setReason] = useState<CancellationReason>();

  useEffect(() => {
    if (!open || !asks) return;
    let isCurrent = true;
    setReasons(undefined);
    setReason(undefined);
    cancellationReasons(KIV).then((found) => isCurrent && setReasons(found));
    return () => {
      isCurrent = false;
    };
  }, [KIV, open, asks]);

  const width = KIV.config.isMobile() ? "100%" : undefined;
  const hasReasons = asks && !!reasons?.length;
  const confirm = () => {
    onClose();
    dispatch(carryOutCancellation(KIV, reservation, reason?.value ?? ""));
  };
  return (
    <UiDialog
      open={open}
      label={t("Cancel Reservation")}
      onClose={onClose}
      closeButton={false}
      fullScreen={KIV.config.isMobile() && hasReasons}
      anchorEl={anchorEl}
      e2eid="reservation-cancel-dialog"
    >
      {asks && !reasons ? (
        <SvgSpinner />
      ) : (
        <>
          <UiDialog.Content>
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
            <UiText size="medium" dangerouslySetInnerHTML={cancellationText(KIV, reservation)} />
            {hasReasons && (
              <UiFormField title={t("Cancel Reason")}>
                <UiAsyncSelect options={reasons} onChange={setReason} />
              </UiFormField>
            )}
          </UiDialog.Content>
          <UiDialog.Footer>
            <div className="qv-appointment__answers">
              <UiButton type="light" width={width} onClick={onClose}>
                {t("Cancellation Reason Cancel")}
              </UiButton>
              <UiButton
                width={width}
                disabled={hasReasons && isImmediate(reservation) && empty(reason?.value)}
                onClick={confirm}
                danger
              >
                {t("Cancellation Reason Confirm")}
              </UiButton>
            </div>
          </UiDialog.Footer>
        </>
      )}
    </UiDialog>
  );
}
