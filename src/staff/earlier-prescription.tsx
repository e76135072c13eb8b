import { UiButton, UiNotice } from "../kit/index.ts";
import { t } from "../phrases/translator.ts";

interface EarlierPatient {
  onKeep: () => void;
}

/** Staff can tell whose it is: a namesake may have been chosen by mistake. */
const OfEarlierPatient = ({ onKeep, what, text }: EarlierPatient & { what: string; text: string }) => (
  <UiNotice type="warning" customClass="qv-patient-notice">
    {text}{" "}
    <UiButton type="text" onClick={onKeep} e2eid={`summary-keep-${what}`}>
      {t("Kiv Prescription Keep")}
    </UiButton>
  </UiNotice>
);

/** The prescription has been used for another patient before, and the clinic does not know whose it is. */
export const EarlierPrescription = ({ onKeep }: EarlierPatient) => (
  <OfEarlierPatient onKeep={onKeep} what="prescription" text={t("Kiv Prescription Earlier Patient")} />
);

/** The same for the request that the clinic's link has opened the app with. */
export const EarlierRequest = ({ onKeep }: EarlierPatient) => (
  <OfEarlierPatient onKeep={onKeep} what="request" text={t("Kiv Request Earlier Patient")} />
);

/** On the way from the link to the booking nobody is asked about it. */
export const AnsweredRequest = () => <UiNotice customClass="qv-patient-notice">{t("Kiv Request Answered")}</UiNotice>;
