import { UiDownloadAppBanner, useKiv } from "../../../kit/index.ts";
import { externalLinkProtocolValidator } from "../../../services/form-posting.ts";
import { isMobileApp } from "../../../utilities/browser.ts";

/**
 * Shows links to the clinic's phone app. Renders nothing if the clinic has no such app, or if the page already runs
 * inside the app.
 */
export function AppPromotion() {
  const KIV = useKiv();
  const { config } = KIV;
  if (isMobileApp() || !KIV.isDownloadPageActivated()) return null;
  const getStoreUrl = (setting: "androidAppLink" | "appleAppLink", isMatchingDevice: boolean) =>
    isMatchingDevice || config.isDesktop()
      ? externalLinkProtocolValidator(KIV, config.getInstanceConfig(setting))
      : null;
  return (
    <UiDownloadAppBanner
      android={getStoreUrl("androidAppLink", config.isAndroidDevice())}
      ios={getStoreUrl("appleAppLink", config.isAppleDevice())}
    />
  );
}
