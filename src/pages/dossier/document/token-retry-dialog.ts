/*
 * Shows a dialog when a token is missing, expired or refused, and lets the user try again or
 * cancel. Both buttons close the dialog, but only the confirm button goes on to the retry.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../framework/index.ts";
import { t } from "../../../translations/translator.ts";

class TokenRetryDialog extends View {
  override template = "retry_dialog";

  constructor(
    private readonly retry: () => void,
    private readonly isRefused: boolean,
  ) {
    super();
  }

  override data() {
    // A refused request and an expired token differ in the message and in the label of the confirm
    // button.
    return {
      msg: t(this.isRefused ? "Dossier Token Refused" : "Kiv Token Expired Message"),
      confirm_btn_label: t(this.isRefused ? "Retry" : "Kiv Token Expired Retry"),
      cancel_btn_label: t("Cancel"),
    };
  }

  override events() {
    return {
      "click .js-dialog-confirm-btn": () => this.retry(),
      "click .js-dialog-cancel-btn": () => this.trigger("close"),
    };
  }
}

/** Tells the user that the document's token has expired or was refused. `retry` fetches a new token. */
export function showTokenRetryDialog(KIV: Kiv, retry: () => void, isRefused = false): void {
  const close = () => KIV.execute("KIV:dialog:destroy");
  const dialog = new TokenRetryDialog(() => {
    // Closed before the retry, so that this call cannot destroy a dialog that the retry itself
    // opens.
    close();
    KIV.execute("KIV:clearAlert");
    retry();
  }, isRefused);
  dialog.on("close", close);
  KIV.execute("KIV:dialog:show", dialog);
}
