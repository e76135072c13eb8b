import { t } from "../../phrases/translator.ts";
import { UiText } from "../display/text.tsx";
import "../display/banner.css";

interface StoreBadge {
  imgSrc: string;
  /** Address of the app in the store. */
  link: string;
}

interface UiDownloadAppBannerProps {
  ios?: StoreBadge | null;
  android?: StoreBadge | null;
}

export function UiDownloadAppBanner({ ios, android }: UiDownloadAppBannerProps) {
  const badges = [
    { badge: ios, name: "apple-store-logo", width: 147 },
    { badge: android, name: "google-play-store-logo", width: 190 },
  ];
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
      <div className="ui-banner__badges">
        {badges.map(
          ({ badge, name, width }) =>
            badge && (
              <button
                key={name}
                type="button"
                className="ui-banner__badge"
                style={{ width }}
                onClick={() => window.open(badge.link, "_blank", "noopener")}
              >
                <img src={badge.imgSrc} alt={name} />
              </button>
            ),
        )}
      </div>
    </div>
  );
}
