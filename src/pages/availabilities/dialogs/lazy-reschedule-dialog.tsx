import { createLazyComponent } from "../../../kit/lazy-component.ts";
import { useLazyComponent } from "../../../kit/use-lazy-component.ts";
import { closeRescheduleDialog, useAvailabilities, useStoreAction } from "../../../scheduling/store/index.ts";

/** Loads the dialog only when the user has chosen a new slot for an appointment. */
const question = createLazyComponent(
  async () => (await import("./reschedule-confirm-dialog.tsx")).RescheduleConfirmDialog,
);

export function LazyRescheduleDialog() {
  const isOpen = useAvailabilities(({ rescheduling }) => rescheduling.confirmDialog);
  const RescheduleConfirmDialog = useLazyComponent(question, isOpen, useStoreAction(closeRescheduleDialog));
  return RescheduleConfirmDialog && <RescheduleConfirmDialog />;
}
