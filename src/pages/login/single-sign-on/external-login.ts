import type { Kiv } from "../../../core/kiv.ts";
import { pageGlobals } from "../../../core/start/globals.ts";
import { handleSchemaUrl } from "../../../services/deep-links.ts";

/** Where the phone build's customer file names no scheme of its own. */
const APP_SCHEME = "zevidodavarerodo";

/** The link into the app that an address is. One that only carries such a link somewhere inside is none. */
export function appLinkIn(address: string, scheme = pageGlobals().customerConfig?.schemaUrl || APP_SCHEME) {
  const link = address.replace(/^http:\/\//, "");
  return link.startsWith(`${scheme}://`) ? link : undefined;
}

const openInApp = (KIV: Kiv, address: string) => KIV.bridge.inAppBrowser.open(address, "_blank", "location=no");

/** The sign-in page of the customer's own accounts, which ends by a link back into the app. */
export function externalLogin(KIV: Kiv): void {
  const address = pageGlobals().customerConfig?.loginUrl;
  if (!address) return;
  const opened = openInApp(KIV, `${address}&lang=${KIV.config.get("lang")}`);
  opened.addEventListener("exit", () => opened.close());
  opened.addEventListener("loadstart", ({ url = "" }) => {
    const link = appLinkIn(url);
    if (!link) return;
    handleSchemaUrl(KIV, link);
    opened.close();
  });
}

export function externalRegistration(KIV: Kiv): void {
  const address = pageGlobals().customerConfig?.registrationUrl;
  if (address) openInApp(KIV, address);
}

export function externalPasswordRecovery(KIV: Kiv): void {
  const address = pageGlobals().customerConfig?.forgotPasswordUrl;
  if (address) KIV.bridge.openInSystem(address);
}
