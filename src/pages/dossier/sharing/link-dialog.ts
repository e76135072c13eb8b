import type { Kiv } from "../../../core/kiv.ts";
import { copyLink } from "../../../health-record/copy-link.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";

class LinkDialog extends View {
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
        // Whoever closes the device's own choice has changed their mind, and that is no failure.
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

/** Hands the link over by what the device offers. */
export function passOnLink(KIV: Kiv, url: string): void {
  if (KIV.config.isMobileApp()) KIV.bridge.share.open({ url }).catch(() => {});
  else KIV.execute("KIV:dialog:show", new LinkDialog(KIV, url));
}
