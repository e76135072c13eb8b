import { UiButton, UiNotice } from "../kit/index.ts";
import { t } from "../translations/translator.ts";

/**
 * Warns staff that this prescription was already used for another patient, and that the clinic does not know whose it
 * is. Staff may have chosen a patient with the same name by mistake.
 */
export const UsedPrescriptionNotice = ({ onKeep }: { onKeep: () => void }) => (
  <UiNotice type="warning" customClass="qv-patient-notice">
    {t("Kiv Prescription Earlier Patient")}{" "}
    <UiButton type="text" onClick={onKeep} e2eid="summary-keep-prescription">
      {t("Kiv Prescription Keep")}
    </UiButton>
  </UiNotice>
);
