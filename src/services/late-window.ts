import type { Kiv } from "../core/kiv.ts";
import { leaveTo } from "../core/navigation/leave-page.ts";
import { t } from "../phrases/translator.ts";
import { isMobileApp } from "../utilities/browser.ts";

/**
 * Opens what still has to be asked for. Browsers let a page open a window only while somebody presses, not once an
 * answer has come: so the window is there at the press, and goes on to the address that `find` brings. Without one it
 * closes again. Answers whether there was an address.
 */
export async function openWhenFound(
  KIV: Kiv,
  find: () => Promise<string | undefined>,
  openOnPhone: (address: string) => void = KIV.bridge.openInSystem,
): Promise<boolean> {
  const opened = isMobileApp() ? undefined : window.open("", "_blank");
  if (opened) {
    // A foreign page must not steer the window that the app runs in.
    opened.opener = null;
    opened.document.body.textContent = t("Loading");
  }
  const address = await find().catch((failure) => {
    opened?.close();
    throw failure;
  });
  if (!address) opened?.close();
  else if (opened) opened.location.replace(address);
  else if (isMobileApp()) openOnPhone(address);
  // A browser that opens no windows at all shows it in the place of the app, where Back leads on.
  else leaveTo(address);
  return Boolean(address);
}
