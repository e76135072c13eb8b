import { UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import {
  newRetryAttempts,
  noResultsCancelButton,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { Question } from "./question.tsx";

/** The platform has too many searches at once. */
export function RetryDialog() {
  const isOpen = useAvailabilities((state) => state.retryDialog);
  const retry = useStoreAction(newRetryAttempts);
  const cancel = useStoreAction(noResultsCancelButton);
  if (!isOpen) return null;
  const text = t("Kiv Request Not Available");
  return (
    <Question
      label={text}
      answers={[
        { text: t("Kiv Request Cancel"), onClick: () => cancel() },
        { text: t("Kiv Request Retry"), onClick: () => void retry(), isPrimary: true },
      ]}
    >
      <UiIcon name="CircleInfoSolid" size="large" /> {text}
    </Question>
  );
}
