/*
 * Draws the two pages that a recipient of a shared document meets: the form for the passcode and
 * the summary with its buttons. Both leave validation to the code that creates them, which must
 * listen for "checkPasscode:click" and "link:old". The form is then answered through tryAgain or
 * lock. On the summary, every button goes through a time check against the limit that onShow has
 * set, and file addresses are built at the click from the token in the page's URL.
 */
import { isOn } from "../../../core/envelope.ts";
import { isTimestampBeforeNow } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { PASSCODE_MIN_LENGTH } from "../../../health-record/constants.ts";
import { type DossierDocumentFields, getDocumentOpenMode } from "../../../health-record/document.ts";
import { DocumentLinks } from "../../../health-record/document-links.ts";
import { loadDropboxDropins, saveToFileService } from "../../../health-record/file-saver.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { documentTexts } from "../episode/documents.ts";
import "./dossier-document-passcode.hbs";
import "./dossier-shared_document-summary-information.hbs";

/**
 * Reports a passcode that is long enough and keeps the form open, so that the listener can ask for
 * another one.
 */
export class Passcode extends View {
  override template = "dossier-document-passcode";

  constructor(private readonly KIV: Kiv) {
    super({ className: "qv-dossier" });
  }

  private get field() {
    return this.find<HTMLInputElement>("#passcodeInput");
  }

  override events() {
    return {
      "submit form": (event: Event) => {
        // Keeps the browser from sending the form and leaving the page.
        event.preventDefault();
        const passcode = this.field?.value.trim() ?? "";
        if (passcode.length >= PASSCODE_MIN_LENGTH) {
          this.trigger("checkPasscode:click", passcode);
          return;
        }
        // A passcode that is too short costs no request: the person is told at once and can type
        // on.
        this.KIV.execute("KIV:alert:danger", { msg: t("Incomplete Shared Passcode") });
        this.field?.focus({ preventScroll: true });
      },
    };
  }

  override onShow(): void {
    this.field?.focus({ preventScroll: true });
  }

  /**
   * For a refused passcode: the field is emptied and ready for typing. After a request without an
   * answer it is not called, so the text stays.
   */
  tryAgain(): void {
    if (this.field) this.field.value = "";
    this.field?.focus({ preventScroll: true });
  }

  /** No passcode opens this share any more. */
  lock(): void {
    for (const control of this.findAll<HTMLInputElement | HTMLButtonElement>("input, button")) control.disabled = true;
  }
}

/** For so long a page that was left open may hand out the document. */
const DAY = 86_400;

/** What somebody sees who has been sent a document. The token of the link opens its content. */
export class SharedSummary extends View {
  override template = "dossier-shared_document-summary-information";
  /**
   * False until the Dropbox script is known to be available, so the first render comes without
   * that option.
   */
  private saveOnCloud = false;
  private expiration = 0;

  constructor(
    private readonly KIV: Kiv,
    private readonly document: DossierDocumentFields,
  ) {
    super({ className: "qv-dossier" });
  }

  /**
   * The order matters when both conditions hold: expiry is then the reason given.
   */
  private get closedText(): string | undefined {
    if (!empty(this.document.expired)) return t("Dossier Document Expired");
    return empty(this.document.is_downloadable) ? t("Dossier Document Not Downloadable") : undefined;
  }

  override data() {
    return {
      ...documentTexts(this.document),
      closedText: this.closedText,
      buttonsVisibility: getDocumentOpenMode(this.KIV, this.document.type),
      saveOnCloud: this.saveOnCloud,
    };
  }

  /**
   * `token` comes last and so overrides an entry of the same name in `query`.
   */
  private address(query: Record<string, unknown> = {}): string {
    return DocumentLinks.getFileDownloadUrl(this.KIV, { ...query, token: this.KIV.querystring.token });
  }

  override events() {
    const { KIV, document } = this;
    // Wraps a handler: past the limit it asks for a new validation through "link:old" and leaves
    // the action undone.
    const withLink = (action: () => unknown) => () => {
      if (isTimestampBeforeNow(this.expiration)) this.trigger("link:old");
      else action();
    };
    // Adds a test for content inside the time check, so an outdated page is validated again before
    // an error about a missing url can appear.
    const withContent = (action: () => unknown) =>
      withLink(() => {
        if (empty(document.url)) KIV.execute("KIV:alert:danger", { msg: t("There were errors") });
        else action();
      });
    return {
      "click #dossier_document_show": withContent(() =>
        DocumentLinks.openExternalUrl(KIV, this.address({ readonly: 1 })),
      ),
      "click #dossier_document_download": withLink(() => DocumentLinks.openDownloadUrl(KIV, this.address())),
      "click #dossier_document_saveInDropbox": withContent(() =>
        saveToFileService(KIV, this.address({ mobile: 0, action_performed: "dropbox" }), document.filename),
      ),
    };
  }

  override onShow(): void {
    // `DAY` is in seconds, like the timestamp: 500,000 becomes 586,400.
    this.expiration = getTimestamp() + DAY;
    // Without "viewOptions" in the configuration the flag is undefined.
    const isWanted = !isMobileApp() && isOn(this.KIV.config.getInstanceConfig("viewOptions")?.saveOnCloud);
    loadDropboxDropins(this.KIV, isWanted).then((isThere) => {
      // Loading takes time, and the view may have been destroyed meanwhile.
      if (!isThere || this.isDestroyed) return;
      this.saveOnCloud = true;
      // Draws the page a second time, now with `saveOnCloud` true in data().
      this.render();
    });
  }
}
