import { isOffline } from "../../../core/device/offline-dialog.ts";
import { latePart } from "../../../kit/late-part.ts";
import { useLatePart } from "../../../kit/use-late-part.ts";
import { t } from "../../../phrases/translator.ts";
import { mayPatientCancel, whyNotCancelled } from "../../../records/cancelling.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import type { ActionDialogProps, AppointmentAction } from "./action.ts";

const dialog = latePart(async () => (await import("./cancel-dialog.tsx")).CancelDialog);

function LateDialog(props: ActionDialogProps) {
  const CancelDialog = useLatePart(dialog, props.open, props.onClose);
  return CancelDialog && <CancelDialog {...props} />;
}

export const cancel: AppointmentAction = {
  name: "cancel",
  place: "changes",
  label: () => t("Cancel Reservation"),
  icon: "TrashCanLight",
  look: { type: "light", danger: true },
  isShown: (KIV, reservation) =>
    (KIV.isFromKEZ111() || !KIV.isOneTimeUser()) &&
    isBlockAllowed(KIV, "cancel_button") &&
    mayPatientCancel(KIV, reservation),
  run({ KIV, reservation, ask }) {
    if (isOffline(KIV)) return;
    const refusal = whyNotCancelled(KIV, reservation);
    if (refusal) KIV.execute("KIV:alert", refusal);
    else ask();
  },
  Dialog: LateDialog,
};
