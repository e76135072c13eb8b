import { UiIcon, UiText } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ScreenCard } from "../../../shell/components/index.ts";

/** After too many wrong answers. How long it lasts is the platform's to say. */
export const TemporaryBlockedPage = () => (
  <ScreenCard title={t("KIV User Blocked: health record")}>
    <UiIcon name="ShieldQuarteredLight" size="xxxl" color="primary" />
    <UiText>{t("KIV User Blocked Description One: health record")}</UiText>
    <UiText color="text_light">{t("KIV User Blocked Description Two")}</UiText>
  </ScreenCard>
);
