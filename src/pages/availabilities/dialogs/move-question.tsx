import { latePart } from "../../../kit/late-part.ts";
import { useLatePart } from "../../../kit/use-late-part.ts";
import { clearRescheduleDialog, useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";

/** Only who moves an appointment needs it, and not before a time is chosen. */
const question = latePart(async () => (await import("./reschedule-confirm-dialog.tsx")).RescheduleConfirmDialog);

export function MoveQuestion() {
  const isAsked = useAvailabilities(({ rescheduling }) => rescheduling.confirmDialog);
  const RescheduleConfirmDialog = useLatePart(question, isAsked, useStoreAction(clearRescheduleDialog));
  return RescheduleConfirmDialog && <RescheduleConfirmDialog />;
}
