/*
 * Shows a question with two answers while the store's `retryDialog` is set. It has no open state
 * of its own, so it closes only when that value changes.
 */
import { UiIcon } from "../../../kit/index.ts";
import {
  newRetryAttempts,
  noResultsCancelButton,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { QuestionDialog } from "./question-dialog.tsx";

/** Offers to search again after the platform was too busy. */
export function RetryDialog() {
  const isOpen = useAvailabilities((state) => state.retryDialog);
  const retry = useStoreAction(newRetryAttempts);
  const cancel = useStoreAction(noResultsCancelButton);
  // Comes after the hooks, which React must call in the same order whether the dialog is open or
  // not.
  if (!isOpen) return null;
  const text = t("Kiv Request Not Available");
  return (
    <QuestionDialog
      label={text}
      answers={[
        { text: t("Kiv Request Cancel"), onClick: () => cancel() },
        { text: t("Kiv Request Retry"), onClick: () => void retry(), isPrimary: true },
      ]}
    >
      <UiIcon name="CircleInfoSolid" size="large" /> {text}
    </QuestionDialog>
  );
}
