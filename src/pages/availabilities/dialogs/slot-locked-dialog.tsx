/*
 * Shows a question while the store's `lockRequestErrorDialog` is set, and lets the user either run
 * the store's retry action or just close the dialog. Both answers work through the store, because
 * the component keeps no state.
 */
import { UiText } from "../../../kit/index.ts";
import {
  confirmRetry,
  setSlotLockedDialogShown,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { QuestionDialog } from "./question-dialog.tsx";

/** Says that the selected slot is not available, for example because another patient is booking it. */
export function SlotLockedDialog() {
  const isOpen = useAvailabilities((state) => state.lockRequestErrorDialog);
  const dispatch = useAvailabilitiesDispatch();
  const refreshSlots = useStoreAction(confirmRetry);
  // Stays below the hooks, so that their order is the same when the dialog opens.
  if (!isOpen) return null;
  return (
    <QuestionDialog
      title={t("Kiv Slot Taken")}
      answers={[
        { text: t("Availabilities Slot Locked Button Refresh"), onClick: () => void refreshSlots() },
        {
          text: t("Availabilities Slot Locked Button Continue"),
          // Only resets the dialog's flag. Unlike the other answer, it does not start
          // `confirmRetry`.
          onClick: () => void dispatch(setSlotLockedDialogShown(false)),
          isPrimary: true,
        },
      ]}
    >
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
      <UiText size="medium" dangerouslySetInnerHTML={t("Availabilities Slot Locked")} />
    </QuestionDialog>
  );
}
