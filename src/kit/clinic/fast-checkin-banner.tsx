/*
 * Tells patients about fast check-in: a wide window gets a banner with title and icon, a narrow
 * one the info text alone.
 */
import { t } from "../../translations/translator.ts";
import { UiIcon } from "../display/icon.tsx";
import { UiText } from "../display/text.tsx";
import { useIsNarrowWindow } from "../theme/theme-context.tsx";
import "../display/banner.css";

export function UiFastCheckinBanner() {
  const info = (
    <UiText size="medium" color="text_light">
      {t("KIV Fast Checkin Info")}
    </UiText>
  );
  // Runs before either return, so the order of hooks stays the same.
  if (useIsNarrowWindow()) return info;
  return (
    <div className="ui-banner ui-banner--row">
      <div className="ui-banner__texts">
        <UiText size="medium" weight="medium">
          {t("KIV Fast Checkin Title")}
        </UiText>
        {info}
      </div>
      <UiIcon name="FastCheckin" color="chinese_blue" size="xxxl" />
    </div>
  );
}
