import { UiIcon, UiText } from "../../../kit/index.ts";
import { SignInStepCard } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";

/** Shown after too many wrong attempts. The platform decides when the user may try again. */
export const TemporaryBlockedPage = () => (
  <SignInStepCard title={t("KIV User Blocked: health record")}>
    <UiIcon name="ShieldQuarteredLight" size="xxxl" color="primary" />
    <UiText>{t("KIV User Blocked Description One: health record")}</UiText>
    <UiText color="text_light">{t("KIV User Blocked Description Two")}</UiText>
  </SignInStepCard>
);
