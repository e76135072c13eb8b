import { UiDownloadAppBanner, useKiv } from "../../../kit/index.ts";
import { externalLinkProtocolValidator } from "../../../services/form-posting.ts";
import { isMobileApp } from "../../../utilities/browser.ts";

/** Offers the clinic's phone app to patients who have not got it yet. */
export function AppPromotion() {
  const KIV = useKiv();
  const { config } = KIV;
  if (isMobileApp() || !KIV.isDownloadPageActivated()) return null;

  const badge = (setting: "androidAppLink" | "appleAppLink", fits: boolean, picture: string) => {
    const link = externalLinkProtocolValidator(KIV, config.getInstanceConfig(setting));
    return link && (fits || config.isDesktop()) ? { link, imgSrc: `${config.getKivImageBaseUrl()}/${picture}` } : null;
  };
  const lang = config.get("lang");
  return (
    <UiDownloadAppBanner
      android={badge(
        "androidAppLink",
        config.isAndroidDevice(),
        `google-play-store/google-play-store-badge_${lang}.png`,
      )}
      ios={badge("appleAppLink", config.isAppleDevice(), `apple-store/apple-store-badge_${lang}.svg`)}
    />
  );
}
