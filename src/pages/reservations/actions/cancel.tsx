/*
 * Offers the cancellation of an appointment and loads the dialog's code on demand. A press checks
 * the connection, then asks the shared cancellation rules for a refusal, and shows either that
 * alert or the dialog.
 */
import { notifyIfOffline } from "../../../core/device/offline-dialog.ts";
import { createLazyComponentLoader } from "../../../kit/lazy-component.ts";
import { useLazyComponent } from "../../../kit/use-lazy-component.ts";
import { isPageBlockVisible } from "../../../records/appointment-page-blocks.ts";
import { canPatientCancel, getCancellationRefusalAlert } from "../../../records/cancellation-rules.ts";
import { t } from "../../../translations/translator.ts";
import type { ActionDialogProps, AppointmentAction } from "./appointment-action.ts";

const lazyCancelDialog = createLazyComponentLoader(async () => (await import("./cancel-dialog.tsx")).CancelDialog);

function LazyCancelDialog(props: ActionDialogProps) {
  // Returns nothing to render as long as the hook has no component. The hooks run before that
  // check, so their order stays the same on each render.
  const CancelDialog = useLazyComponent(lazyCancelDialog, props.open, props.onClose);
  return CancelDialog && <CancelDialog {...props} />;
}

export const cancelAppointmentAction: AppointmentAction = {
  name: "cancel",
  place: "changes",
  label: () => t("Cancel Reservation"),
  icon: "TrashCanLight",
  buttonStyle: { type: "light", danger: true },
  isShown: (KIV, reservation) =>
    (KIV.isFromKEZ111() || !KIV.isOneTimeUser()) &&
    isPageBlockVisible(KIV, "cancel_button") &&
    canPatientCancel(KIV, reservation),
  run({ KIV, reservation, openDialog }) {
    if (notifyIfOffline(KIV)) return;
    // Judges the appointment as the page knows it. The dialog applies the same rules again to a
    // freshly fetched one.
    const refusalAlert = getCancellationRefusalAlert(KIV, reservation);
    if (refusalAlert) KIV.execute("KIV:alert", refusalAlert);
    else openDialog();
  },
  Dialog: LazyCancelDialog,
};
