import { UiText } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import {
  confirmRetry,
  setLockRequestErrorDialog,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { useMobileForm } from "../list/mobile-form.ts";
import { Question } from "./question.tsx";

/** Somebody else holds the chosen time. */
export function SlotLockedDialog() {
  const isOpen = useAvailabilities((state) => state.lockRequestErrorDialog);
  const dispatch = useAvailabilitiesDispatch();
  const refresh = useStoreAction(confirmRetry);
  const isMobile = useMobileForm();
  if (!isOpen) return null;
  return (
    <Question
      label={t("Kiv Slot Taken")}
      fullScreen={isMobile}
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
