import { useState } from "react";
import { UiButton, UiDialog, UiToggle } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import type { ListOptions } from "../list-options.ts";

interface ListOptionsDialogProps {
  options: ListOptions;
  onClose: () => void;
  onSave: (options: ListOptions) => void;
}

export function ListOptionsDialog({ options, onClose, onSave }: ListOptionsDialogProps) {
  const [selectedOptions, setSelectedOptions] = useState(options);
  const toggleOption = (name: keyof ListOptions) => () =>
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
