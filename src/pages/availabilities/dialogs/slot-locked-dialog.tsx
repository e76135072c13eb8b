import { UiText } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import {
  confirmRetry,
  setLockRequestErrorDialog,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { Question } from "./question.tsx";

/** Somebody else holds the chosen time. */
export function SlotLockedDialog() {
  const isOpen = useAvailabilities((state) => state.lockRequestErrorDialog);
  const dispatch = useAvailabilitiesDispatch();
  const refresh = useStoreAction(confirmRetry);
  if (!isOpen) return null;
  return (
    <Question
      title={t("Kiv Slot Taken")}
      answers={[
        { text: t("Availabilities Slot Locked Button Refresh"), onClick: () => void refresh() },
        {
          text: t("Availabilities Slot Locked Button Continue"),
          onClick: () => void dispatch(setLockRequestErrorDialog(false)),
          isPrimary: true,
        },
      ]}
    >
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
      <UiText size="medium" dangerouslySetInnerHTML={t("Availabilities Slot Locked")} />
    </Question>
  );
}
