/*
 * Lets the user try out two list options before they take effect. The dialog copies `options` into
 * a draft, the toggles change only that draft, and OK hands it to `onSave`. Leaving through
 * `onClose` passes nothing on, so the draft is lost.
 */
import { useState } from "react";
import { UiButton, UiDialog, UiToggle } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import type { AppointmentListOptions } from "../appointment-list-options.ts";

interface AppointmentListOptionsDialogProps {
  options: AppointmentListOptions;
  onClose: () => void;
  /**
   * Receives the full set of options, not just the changed ones. The dialog does not close itself
   * after this call, so the parent has to do that.
   */
  onSave: (options: AppointmentListOptions) => void;
}

export function AppointmentListOptionsDialog({ options, onClose, onSave }: AppointmentListOptionsDialogProps) {
  // `options` counts only when the dialog mounts. A later change of the prop does not reach the
  // draft.
  const [selectedOptions, setSelectedOptions] = useState(options);
  // Builds the click handler for one option. With future on and cancelled off, a click on the
  // cancelled toggle gives both on.
  const toggleOption = (name: keyof AppointmentListOptions) => () =>
    setSelectedOptions({ ...selectedOptions, [name]: !selectedOptions[name] });
  return (
    <UiDialog open title={t("Kiv Patients Search Options Title")} onClose={onClose}>
      <UiDialog.Content>
        <div className="qv-patients__options">
          <UiToggle
            label={t("Kiv Patients Search Options Future Appts Only")}
            enabled={selectedOptions.optFutureRes}
            onClick={toggleOption("optFutureRes")}
          />
          <UiToggle
            label={t("Kiv Patients Search Options Show Cancelled Appts")}
            enabled={selectedOptions.optCancelledRes}
            onClick={toggleOption("optCancelledRes")}
          />
        </div>
      </UiDialog.Content>
      <UiDialog.Footer>
        <div className="qv-staff-answers">
          <UiButton type="light" onClick={onClose}>
            {t("Clear")}
          </UiButton>
          <UiButton onClick={() => onSave(selectedOptions)}>{t("OK")}</UiButton>
        </div>
      </UiDialog.Footer>
    </UiDialog>
  );
}
