/*
 * Offers buttons that open a mobile app's pages in Apple's and Google's stores, below a title and
 * a description. The caller supplies the links: a store without one gets no button, and without
 * any link the whole banner is left out.
 */
import { faApple, faGooglePlay } from "@fortawesome/free-brands-svg-icons";
import { t } from "../../translations/translator.ts";
import { UiButton } from "../actions/button.tsx";
import { UiText } from "../display/text.tsx";
import "../display/banner.css";

interface UiDownloadAppBannerProps {
  /** URLs of the app in Apple's and Google's app stores. */
  ios?: string | null;
  android?: string | null;
}

export function UiDownloadAppBanner({ ios, android }: UiDownloadAppBannerProps) {
  // The text is also the button's React key, so the two translations must differ.
  const stores = [
    { link: ios, icon: faApple, text: t("Download Mobile App Apple") },
    { link: android, icon: faGooglePlay, text: t("Download Mobile App Android") },
  ];
  // An empty string counts as a missing link, just like null.
  if (!ios && !android) return null;
  return (
    <div className="ui-banner">
      <div className="ui-banner__texts">
        <UiText size="large" weight="semiBold">
          {t("Download Mobile App")}
        </UiText>
        <UiText size="medium" color="text_light">
          {t("Download Mobile App Desc")}
        </UiText>
      </div>
      <div className="ui-banner__stores">
        {stores.map(
          ({ link, icon, text }) =>
            link && (
              <UiButton key={text} type="light" icon={icon} onClick={() => window.open(link, "_blank", "noopener")}>
                {text}
              </UiButton>
            ),
        )}
      </div>
    </div>
  );
}
