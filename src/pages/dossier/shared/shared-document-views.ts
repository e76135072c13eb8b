/*
 * Gives the recipient of a shared document a passcode form and a summary page with buttons that
 * show, download or save the file. Neither view asks the platform whether a link is valid: they
 * trigger "checkPasscode:click" and "link:old", and the code that creates them must listen and
 * react. It answers the passcode form through clearPasscode or lock. The summary's onShow sets the
 * time limit that its button handlers compare with the clock at each click.
 */
import { isTimestampBeforeNow } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { isFlagOn } from "../../../core/platform-data.ts";
import { View } from "../../../framework/index.ts";
import { PASSCODE_MIN_LENGTH } from "../../../health-record/constants.ts";
import { type DossierDocumentFields, getDocumentOpenMode } from "../../../health-record/document.ts";
import { DocumentLinks } from "../../../health-record/document-links.ts";
import { loadDropboxDropins, saveToDropbox } from "../../../health-record/dropbox.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getDocumentTexts } from "../episode/document-rows.ts";
import "./dossier-document-passcode.hbs";
import "./dossier-shared_document-summary-information.hbs";

/**
 * Tests just the length of the passcode. Whether it is the right one is decided by the listener of
 * "checkPasscode:click".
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
        // Otherwise the browser would submit the form itself and load a page.
        event.preventDefault();
        // A missing field counts as an empty passcode, and blanks around the digits do not add to
        // the length.
        const passcode = this.field?.value.trim() ?? "";
        if (passcode.length >= PASSCODE_MIN_LENGTH) {
          this.trigger("checkPasscode:click", passcode);
          return;
        }
        this.KIV.execute("KIV:alert:danger", { msg: t("Incomplete Shared Passcode") });
        this.field?.focus({ preventScroll: true });
      },
    };
  }

  override onShow(): void {
    this.field?.focus({ preventScroll: true });
  }

  clearPasscode(): void {
    if (this.field) this.field.value = "";
    this.field?.focus({ preventScroll: true });
  }

  /** Disables the form, because the link has expired. */
  lock(): void {
    for (const formElement of this.findAll<HTMLInputElement | HTMLButtonElement>("input, button"))
      formElement.disabled = true;
  }
}

/** After this time the link is checked again before the document can be downloaded. */
const LINK_CHECK_MAX_AGE_S = 86_400;

/** Shows a shared document to its recipient. Downloads the file with the token in the link's URL. */
export class SharedDocumentView extends View {
  override template = "dossier-shared_document-summary-information";
  private saveOnCloud = false;
  /**
   * Set by onShow, so the time limit starts when the page is shown and not when the view is
   * created.
   */
  private expiration = 0;

  constructor(
    private readonly KIV: Kiv,
    private readonly document: DossierDocumentFields,
  ) {
    super({ className: "qv-dossier" });
  }

  /**
   * Expiry goes first: a document that is both expired and not downloadable gets the expired text.
   * Undefined means that neither applies.
   */
  private get closedText(): string | undefined {
    if (!empty(this.document.expired)) return t("Dossier Document Expired");
    return empty(this.document.is_downloadable) ? t("Dossier Document Not Downloadable") : undefined;
  }

  override data() {
    return {
      ...getDocumentTexts(this.document),
      closedText: this.closedText,
      buttonsVisibility: getDocumentOpenMode(this.KIV, this.document.type),
      saveOnCloud: this.saveOnCloud,
    };
  }

  /**
   * The token is written after the spread, so an entry in `query` cannot replace the one from the
   * page's URL.
   */
  private address(query: Record<string, unknown> = {}): string {
    return DocumentLinks.getFileDownloadUrl(this.KIV, { ...query, token: this.KIV.querystring.token });
  }

  override events() {
    const { KIV, document } = this;
    // The limit is read at the click and not when events() runs. The action is a function, so its
    // URL is not built until the check has passed.
    const ifNotExpired = (action: () => unknown) => () => {
      if (isTimestampBeforeNow(this.expiration)) this.trigger("link:old");
      else action();
    };
    // Tests the age first, then the content: an old link triggers "link:old" even if the document
    // has no url.
    const ifContentExists = (action: () => unknown) =>
      ifNotExpired(() => {
        if (empty(document.url)) KIV.execute("KIV:alert:danger", { msg: t("There were errors") });
        else action();
      });
    return {
      "click #dossier_document_show": ifContentExists(() =>
        DocumentLinks.openExternalUrl(KIV, this.address({ readonly: 1 })),
      ),
      "click #dossier_document_download": ifNotExpired(() => DocumentLinks.openExternalUrl(KIV, this.address())),
      "click #dossier_document_saveInDropbox": ifContentExists(() =>
        saveToDropbox(KIV, this.address({ mobile: 0, action_performed: "dropbox" }), document.filename),
      ),
    };
  }

  override onShow(): void {
    // Shown at 1,000,000, the page gets the limit 1,086,400.
    this.expiration = getTimestamp() + LINK_CHECK_MAX_AGE_S;
    const isEnabled = !isMobileApp() && isFlagOn(this.KIV.config.getInstanceConfig("viewOptions")?.saveOnCloud);
    loadDropboxDropins(this.KIV, isEnabled).then((isAvailable) => {
      // The page may have been left while Dropbox was loading.
      if (!isAvailable || this.isDestroyed) return;
      // Must be set before render(), because data() reads it to decide about the Dropbox button.
      this.saveOnCloud = true;
      this.render();
    });
  }
}
