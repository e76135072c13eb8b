import { UiButton, UiNotice } from "../kit/index.ts";
import { t } from "../phrases/translator.ts";

/**
 * The prescription has been used for another patient before, and the clinic does not know whose it is. Staff can tell: a
 * namesake may have been chosen by mistake.
 */
export const EarlierPrescription = ({ onKeep }: { onKeep: () => void }) => (
  <UiNotice type="warning" customClass="qv-patient-notice">
    {t("Kiv Prescription Earlier Patient")}{" "}
    <UiButton type="text" onClick={onKeep} e2eid="summary-keep-prescription">
      {t("Kiv Prescription Keep")}
    </UiButton>
  </UiNotice>
);
