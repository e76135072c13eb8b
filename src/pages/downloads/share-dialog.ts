import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import type { Download } from "../../records/downloads.ts";
import { View } from "../../screen/index.ts";
import { focusError } from "../../shell/focus-error.ts";
import { validator } from "../../utilities/validator.ts";
import type { SharedResult } from "./requests.ts";
import "./downloads-share-dialog.hbs";

/** The whole e-mail: who sends it, what it is about, and the person's own words. */
function mailText(KIV: Kiv, result: Download, message: string): string {
  const { fname, lname, lname_2 } = KIV.getLoggedUserData() ?? {};
  const family = lname && [lname, lname_2].filter(Boolean).join(" ");
  const parts = [fname, family, result.get("category_description"), result.get("url"), message];
  return t("e_share_document_body_old", parts, true);
}

export interface MailDraft {
  address: string;
  message: string;
}

interface Sharing {
  result: Download;
  downloadFileUrl: string;
  draft?: MailDraft;
  send(shared: SharedResult, draft: MailDraft): void;
}

/** Sends somebody else the way to a result. */
export class ShareDialog extends View {
  override template = "downloads-share-dialog";

  constructor(
    private readonly KIV: Kiv,
    private readonly sharing: Sharing,
  ) {
    super();
  }

  override data() {
    return this.sharing.draft ?? {};
  }

  override events() {
    return {
      "click .dismiss": () => this.KIV.execute("KIV:dialog:destroy"),
      submit: (event: Event) => {
        event.preventDefault();
        void this.send();
      },
    };
  }

  private async send() {
    const { KIV } = this;
    const form = this.find("#share_form");
    if (!form) return;
    const typed = (id: string) => this.find<HTMLInputElement | HTMLTextAreaElement>(id)?.value ?? "";
    const [address, message] = [typed("#share-contact").trim(), typed("#share-body")];
    const errors = await KIV.TM.checkFormRequiredFields(form);
    if (!validator.isEmail(address)) errors.address = t("A Valid Email is Required");
    KIV.TM.clearFormErrors(form);
    if (Object.keys(errors).length > 0) {
      KIV.TM.markErrors(errors, form);
      focusError(this.find(`[name="${errors.address ? "address" : "body"}"]`));
      return;
    }
    const { result, downloadFileUrl, send } = this.sharing;
    const body = mailText(KIV, result, message);
    KIV.execute("KIV:dialog:destroy");
    send({ body, address, downloadFileUrl, downloadFileName: result.get("filename") ?? "" }, { address, message });
  }
}
