import { createLazyComponentLoader } from "../../../kit/lazy-component.ts";
import { useLazyComponent } from "../../../kit/use-lazy-component.ts";
import { closeRescheduleDialog, useAvailabilities, useStoreAction } from "../../../scheduling/store/index.ts";

/**
 * Loads the code of the dialog after the list, because the dialog is needed only when the user has chosen a new slot
 * for an appointment.
 */
const lazyConfirmDialog = createLazyComponentLoader(
  async () => (await import("./reschedule-confirm-dialog.tsx")).RescheduleConfirmDialog,
);

export function LazyRescheduleDialog() {
  const isOpen = useAvailabilities(({ rescheduling }) => rescheduling.confirmDialog);
  const RescheduleConfirmDialog = useLazyComponent(lazyConfirmDialog, isOpen, useStoreAction(closeRescheduleDialog));
  return RescheduleConfirmDialog && <RescheduleConfirmDialog />;
}
