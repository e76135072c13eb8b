import { t } from "../../translations/translator.ts";
import { UiButton } from "../actions/button.tsx";
import { UiNotice } from "../display/notice.tsx";
import { UiText } from "../display/text.tsx";
import "../display/banner.css";

/** Lets a one-time user end the session on a shared computer. */
export const UiOneTimeSessionBanner = ({ onClick }: { onClick?: () => void }) => (
  <div className="ui-one-time-session">
    <UiNotice type="warning">
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
      <UiText size="medium" dangerouslySetInnerHTML={t("Onetime Kill Session Description")} />
      <div className="ui-one-time-session__action">
        <UiButton onClick={onClick}>{t("Onetime Kill Session")}</UiButton>
      </div>
    </UiNotice>
  </div>
);
