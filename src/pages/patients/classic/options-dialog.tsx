import { useState } from "react";
import { UiButton, UiDialog, UiToggle } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ListOptions } from "../options.ts";

interface OptionsDialogProps {
  options: ListOptions;
  onClose: () => void;
  onSave: (options: ListOptions) => void;
}

export function OptionsDialog({ options, onClose, onSave }: OptionsDialogProps) {
  const [chosen, setChosen] = useState(options);
  const flip = (name: keyof ListOptions) => () => setChosen({ ...chosen, [name]: !chosen[name] });
  return (
    <UiDialog open title={t("Kiv Patients Search Options Title")} onClose={onClose}>
      <UiDialog.Content>
        <div className="qv-patients__options">
          <UiToggle
            label={t("Kiv Patients Search Options Future Appts Only")}
            enabled={chosen.optFutureRes}
            onClick={flip("optFutureRes")}
          />
          <UiToggle
            label={t("Kiv Patients Search Options Show Cancelled Appts")}
            enabled={chosen.optCancelledRes}
            onClick={flip("optCancelledRes")}
          />
        </div>
      </UiDialog.Content>
      <UiDialog.Footer>
        <div className="qv-staff-answers">
          <UiButton type="light" onClick={onClose}>
            {t("Clear")}
          </UiButton>
          <UiButton onClick={() => onSave(chosen)}>{t("OK")}</UiButton>
        </div>
      </UiDialog.Footer>
    </UiDialog>
  );
}
