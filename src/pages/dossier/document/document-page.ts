import { isTimestampBeforeNow } from "../../../core/formats/date-helpers.ts";
import { formatDateTimeFromPlatform } from "../../../core/formats/platform-date-time.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { isFlagOn } from "../../../core/platform-data.ts";
import { templates } from "../../../framework/index.ts";
import { lockExpiredRecord } from "../../../health-record/access.ts";
import {
  canShowDocumentInApp,
  type DossierDocumentFields,
  getDocumentOpenMode,
} from "../../../health-record/document.ts";
import { DocumentLinks, type DocumentToken } from "../../../health-record/document-links.ts";
import { type DocumentSharing, filterEmailShares, isShareActive } from "../../../health-record/document-shares.ts";
import { loadDropboxDropins, saveToDropbox } from "../../../health-record/dropbox.ts";
import type { EpisodeFields } from "../../../health-record/episode.ts";
import { pollDocumentPayments } from "../../../health-record/pending-document-payments.ts";
import { fetchShares, requestFileFromClinicSystem } from "../../../health-record/requests.ts";
import { trackDocumentAction } from "../../../health-record/tracking.ts";
import { preloadViewer } from "../../../health-record/viewer/preload-viewer.ts";
import { openFromList } from "../../../shell/list-position.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type DossierApp, openRoute, routeBuilders } from "../dossier-app.ts";
import { getDocumentTexts } from "../episode/document-rows.ts";
import { getEpisodeHeader } from "../episode/show-episode.ts";
import { getEpisodeKind } from "../lists/episode-kinds.ts";
import { RecordViewBase } from "../record-view.ts";
import { showTokenRetryDialog } from "./token-retry-dialog.ts";
import "./dossier-document-sharingItem.hbs";
import "./dossier-document-sharingList.hbs";
import "./dossier-document-summary-information.hbs";
import "./dossier-document-summary.hbs";

const renderTemplateToHtml = (template: string, data: unknown) => templates.get(template)?.(data) ?? "";

/** Page of a document that the patient can open, download and share. */
export class DocumentPage extends RecordViewBase {
  override template = "dossier-document-summary";
  private content: "there" | "fetching" | "failed";
  private isWaitingForToken = true;
  private saveOnCloud = false;
  private stopFetching = () => {};

  constructor(
    KIV: Kiv,
    userid: string,
    private readonly app: DossierApp,
    private readonly episode: EpisodeFields,
    private readonly document: DossierDocumentFields,
    back: string,
  ) {
    super(KIV, userid, back);
    this.content = empty(document.url) ? "fetching" : "there";
  }

  private get information() {
    const { KIV, document, content, userid } = this;
    const buttonsVisibility = getDocumentOpenMode(KIV, document.type);
    const isShared = isFlagOn(KIV.config.getInstanceConfig("viewOptions")?.shareView);
    return {
      ...getDocumentTexts(document),
      isFetching: content === "fetching",
      hasFailed: content === "failed",
      isWaiting: this.isWaitingForToken,
      buttonsVisibility,
      isForOtherDevice: !buttonsVisibility.open && !buttonsVisibility.download,
      saveOnCloud: this.saveOnCloud,
      shareRoute: isShared && routeBuilders.sharing(userid, document.downloadid),
    };
  }

  override data() {
    const { information } = this;
    const header = {
      ...getEpisodeHeader(this.episode),
      isAboveDocument: !empty(information.title),
      subject: getEpisodeKind(this.episode)?.style === "email" && this.episode.description?.title,
    };
    return { header, ...information };
  }

  private redraw(): void {
    const element = this.find(".js-document-information");
    if (element) element.outerHTML = renderTemplateToHtml("dossier-document-summary-information", this.information);
  }

  override events() {
    return {
      ...super.events(),
      "click #dossier_document_show": () => this.open(),
      "click #dossier_document_download": () => this.runWithToken(({ token }) => this.download(token)),
      "click #dossier_document_saveInDropbox": () => this.runWithToken(({ token }) => this.save(token)),
      "click .js-fetch-again": () => this.fetchContent(),
    };
  }

  override onShow(): void {
    super.onShow();
    if (this.content === "fetching") this.fetchContent();
    this.fetchToken();
    this.showShares();
    const { type } = this.document;
    if (canShowDocumentInApp(this.document)) preloadViewer(type, () => import("../show-viewer.tsx"));
    // Thanks the patient for a payment that has arrived. Stops polling at once, because the document is already
    // available.
    pollDocumentPayments(this.KIV, this.userid, [this.document])();
    const isEnabled =
      !isMobileApp() &&
      !this.KIV.isKioskKiv() &&
      isFlagOn(this.KIV.config.getInstanceConfig("viewOptions")?.saveOnCloud);
    loadDropboxDropins(this.KIV, isEnabled).then((isAvailable) => {
      this.saveOnCloud = isAvailable;
      if (isAvailable && !this.isDestroyed) this.redraw();
    });
  }

  override onDestroy(): void {
    super.onDestroy();
    this.stopFetching();
  }

  private async fetchToken(): Promise<void> {
    const { KIV, app } = this;
    app.state.token = undefined;
    this.isWaitingForToken = true;
    this.redraw();
    try {
      const token = await DocumentLinks.getDocumentToken(KIV, this.document.downloadid, true);
      if (!this.isDestroyed) app.state.token = token;
    } catch {
      if (this.isDestroyed) return;
      // Removes the error message, because the dialog repeats it with a retry button.
      KIV.execute("KIV:clearAlert");
      this.offerNewToken(true);
    }
    this.isWaitingForToken = false;
    if (!this.isDestroyed) this.redraw();
  }

  private offerNewToken(isRefused = false): void {
    showTokenRetryDialog(this.KIV, () => this.fetchToken(), isRefused);
  }

  private runWithToken(action: (token: DocumentToken) => void): void {
    if (lockExpiredRecord(this.KIV)) return;
    const { app, document } = this;
    const { token } = app.state;
    const isForThisDocument = String(token?.downloadid) === String(document.downloadid);
    if (!token || !isForThisDocument || isTimestampBeforeNow(token.expiration)) {
      this.offerNewToken(!isForThisDocument);
      return;
    }
    // Marks the document as opened in the cached list, so that it is no longer shown as new.
    document.downloads = "1";
    action(token);
  }

  private open(): void {
    const { KIV, document, userid } = this;
    trackDocumentAction(KIV, "Open");
    this.runWithToken(({ token }) => {
      if (canShowDocumentInApp(document))
        openFromList(KIV, () => openRoute(KIV, routeBuilders.viewer(userid, document.downloadid)));
      else DocumentLinks.openExternalUrl(KIV, DocumentLinks.getDocumentDownloadUrl(KIV, { readonly: 1, token }));
    });
  }

  private download(token: string): void {
    trackDocumentAction(this.KIV, "Download");
    DocumentLinks.openDownloadUrl(this.KIV, DocumentLinks.getDocumentDownloadUrl(this.KIV, { token }));
  }

  private save(token: string): void {
    const { KIV } = this;
    trackDocumentAction(KIV, "Save to Dropbox");
    const query = { token, mobile: 0, action_performed: "dropbox" };
    saveToDropbox(KIV, DocumentLinks.getDocumentDownloadUrl(KIV, query), this.document.filename);
  }

  showContent(): void {
    this.content = "there";
    this.redraw();
  }

  /**
   * Waits until the clinic's own system has sent the document's file, then triggers `document:arrived`. After an error
   * or a timeout, the page offers a retry.
   */
  private async fetchContent(): Promise<void> {
    this.content = "fetching";
    this.redraw();
    const { content, stopFetching } = requestFileFromClinicSystem(this.KIV, this.document, this.userid);
    this.stopFetching = stopFetching;
    try {
      const { return: fetchedDocument } = await content;
      if (this.isDestroyed) return;
      this.document.url = fetchedDocument?.url;
      this.trigger("document:arrived");
    } catch {
      if (this.isDestroyed) return;
      this.content = "failed";
      this.redraw();
    }
  }

  async showShares(): Promise<void> {
    const { KIV, document, userid } = this;
    const shares = filterEmailShares(await fetchShares(KIV, document.downloadid, userid));
    const listElement = this.find(".js-sharing-list");
    if (this.isDestroyed || !listElement) return;
    const items = shares.map((share: DocumentSharing) => ({
      ...share,
      created: formatDateTimeFromPlatform(KIV, share.created),
      isActive: isShareActive(share),
    }));
    listElement.innerHTML = renderTemplateToHtml("dossier-document-sharingList", { shares: items });
  }
}
