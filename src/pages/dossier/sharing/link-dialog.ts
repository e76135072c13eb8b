import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../framework/index.ts";
import { copyLink } from "../../../health-record/copy-link.ts";
import { t } from "../../../translations/translator.ts";

class ShareLinkDialog extends View {
  override template = "dialog_with_share_action";

  constructor(
    private readonly KIV: Kiv,
    private readonly url: string,
  ) {
    super();
  }

  override data() {
    return { download_sharing_link: this.url, shareActionAvailable: navigator.canShare?.({ url: this.url }) };
  }

  override events() {
    const { KIV, url } = this;
    return {
      "click #yes_click_modal": () => {
        // Ignores the rejection, because it only means that the user has closed the device's share menu.
        navigator.share({ url }).catch(() => {});
        KIV.execute("KIV:dialog:destroy");
      },
      "click .js-copy-button": async () => {
        if (!(await copyLink(url))) return;
        KIV.execute("KIV:dialog:destroy");
        KIV.execute("KIV:alert", { type: "success", msg: t("Link Copied To Clipboard") });
      },
    };
  }
}

/** Opens the share menu of the phone app. In a browser, opens a dialog that can also copy the link. */
export function openShareMenu(KIV: Kiv, url: string): void {
  if (KIV.config.isMobileApp()) KIV.bridge.share.open({ url }).catch(() => {});
  else KIV.execute("KIV:dialog:show", new ShareLinkDialog(KIV, url));
}
