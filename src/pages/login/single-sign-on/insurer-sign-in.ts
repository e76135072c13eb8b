import type { Kiv } from "../../../core/kiv.ts";
import { getPageGlobals } from "../../../core/start/globals.ts";
import { handleSchemaUrl } from "../../../services/deep-links.ts";

/** URL scheme of the phone app, unless the build's customer file contains another one. */
const DEFAULT_APP_SCHEME = "zevidodavarerodo";

/**
 * Returns the URL if it is a link into the app, otherwise undefined. An app link inside a query parameter does not
 * count.
 */
export function findAppLink(url: string, scheme = getPageGlobals().customerConfig?.schemaUrl || DEFAULT_APP_SCHEME) {
  const link = url.replace(/^http:\/\//, "");
  return link.startsWith(`${scheme}://`) ? link : undefined;
}

const openInAppBrowser = (KIV: Kiv, url: string) => KIV.bridge.inAppBrowser.open(url, "_blank", "location=no");

/** Opens the insurer's sign-in page in the app's browser. A link into the app completes the sign-in. */
export function externalLogin(KIV: Kiv): void {
  const url = getPageGlobals().customerConfig?.loginUrl;
  if (!url) return;
  const browserWindow = openInAppBrowser(KIV, `${url}&lang=${KIV.config.get("lang")}`);
  browserWindow.addEventListener("exit", () => browserWindow.close());
  browserWindow.addEventListener("loadstart", ({ url = "" }) => {
    const link = findAppLink(url);
    if (!link) return;
    handleSchemaUrl(KIV, link);
    browserWindow.close();
  });
}

export function openInsurerRegistration(KIV: Kiv): void {
  const url = getPageGlobals().customerConfig?.registrationUrl;
  if (url) openInAppBrowser(KIV, url);
}

export function openInsurerPasswordRecovery(KIV: Kiv): void {
  const url = getPageGlobals().customerConfig?.forgotPasswordUrl;
  if (url) KIV.bridge.openInSystem(url);
}
