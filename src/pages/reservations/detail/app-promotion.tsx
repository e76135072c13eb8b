import { UiDownloadAppBanner, useKiv } from "../../../kit/index.ts";
import { externalLinkProtocolValidator } from "../../../services/form-posting.ts";
import { isMobileApp } from "../../../utilities/browser.ts";

/** Offers the clinic's phone app to patients who have not got it yet. */
export function AppPromotion() {
  const KIV = useKiv();
  const { config } = KIV;
  if (isMobileApp() || !KIV.isDownloadPageActivated()) return null;
  const store = (setting: "androidAppLink" | "appleAppLink", fits: boolean) =>
    fits || config.isDesktop() ? externalLinkProtocolValidator(KIV, config.getInstanceConfig(setting)) : null;
  return (
    <UiDownloadAppBanner
      android={store("androidAppLink", config.isAndroidDevice())}
      ios={store("appleAppLink", config.isAppleDevice())}
    />
  );
}
