/*
 * Collects an address and a message, checks them, and hands a finished mail to the caller's send
 * function. The dialog makes no request itself: it closes first, then passes on both the mail and
 * the raw input, which can come back later as the draft that fills the form.
 */
import type { Kiv } from "../../core/kiv.ts";
import { View } from "../../framework/index.ts";
import type { Download } from "../../records/downloads.ts";
import { focusInvalidField } from "../../shell/focus-invalid-field.ts";
import { t } from "../../translations/translator.ts";
import { validator } from "../../utilities/validator.ts";
import type { ResultMail } from "./requests.ts";
import "./downloads-share-dialog.hbs";

/** Returns the email's text with the sender's name, the kind of result, its link and the sender's message. */
function formatMailText(KIV: Kiv, result: Download, message: string): string {
  const { fname, lname, lname_2 } = KIV.getLoggedUserData() ?? {};
  // The second last name counts only when there is a first: "Rossi" and "Bianchi" give "Rossi
  // Bianchi", but "Bianchi" alone is dropped.
  const lastNames = lname && [lname, lname_2].filter(Boolean).join(" ");
  // The order matters, because the translated text receives these values as a list. An absent name
  // keeps its place as undefined.
  const parts = [fname, lastNames, result.get("category_description"), result.get("url"), message];
  return t("e_share_document_body_old", parts, true);
}

export interface MailDraft {
  address: string;
  message: string;
}

interface ShareDialogOptions {
  result: Download;
  downloadFileUrl: string;
  draft?: MailDraft;
  send(shared: ResultMail, draft: MailDraft): void;
}

/** Dialog that sends the link to a result by email. */
export class ShareDialog extends View {
  override template = "downloads-share-dialog";

  constructor(
    private readonly KIV: Kiv,
    private readonly options: ShareDialogOptions,
  ) {
    super();
  }

  override data() {
    return this.options.draft ?? {};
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
    const getFieldValue = (id: string) => this.find<HTMLInputElement | HTMLTextAreaElement>(id)?.value ?? "";
    const [address, message] = [getFieldValue("#share-contact").trim(), getFieldValue("#share-body")];
    const errors = await KIV.TM.checkFormRequiredFields(form);
    // Replaces a message about a missing address, so an empty address field also reports an
    // invalid email.
    if (!validator.isEmail(address)) errors.address = t("A Valid Email is Required");
    // Old marks go before new ones are set, otherwise a corrected field would stay marked.
    KIV.TM.clearFormErrors(form);
    if (Object.keys(errors).length > 0) {
      KIV.TM.markErrors(errors, form);
      // The address takes precedence when both fields have errors.
      focusInvalidField(this.find(`[name="${errors.address ? "address" : "body"}"]`));
      return;
    }
    const { result, downloadFileUrl, send } = this.options;
    const body = formatMailText(KIV, result, message);
    KIV.execute("KIV:dialog:destroy");
    // The draft holds the message as typed, not the formatted body, so that a reopened dialog does
    // not wrap the text twice.
    send({ body, address, downloadFileUrl, downloadFileName: result.get("filename") ?? "" }, { address, message });
  }
}
