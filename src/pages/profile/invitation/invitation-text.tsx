import { t } from "../../../phrases/translator.ts";

export const invitationText = (isDoctor: boolean) => (
  <header>
    <h1 className="qv-card__title">{t("Kiv Invitation Title")}</h1>
    <p>{isDoctor ? t("Kiv Invitation Text Resource") : t("Kiv Invitation Text")}</p>
  </header>
);
