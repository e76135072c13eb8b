/*
 * Draws the page of a document that can be opened, and runs its open, download, Dropbox and
 * sharing actions. When the page is shown, it requests the content if there is no URL yet, a
 * download token, and the list of shares, each independently of the others. The answers change a
 * few fields, and the information block is then redrawn from them. The token lives in the state of
 * the app rather than in the page, and it is checked again on every action that uses it. Answers
 * that arrive after the page is destroyed do not touch the state or the screen.
 */
import { isOn } from "../../../core/envelope.ts";
import { isTimestampBeforeNow } from "../../../core/formats/date-helpers.ts";
import { formatWrittenMoment } from "../../../core/formats/written-moment.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { closeWhenOver } from "../../../health-record/access.ts";
import { type DossierDocumentFields, getDocumentOpenMode, isShownInApp } from "../../../health-record/document.ts";
import { DocumentLinks, type DocumentToken } from "../../../health-record/document-links.ts";
import type { EpisodeFields } from "../../../health-record/episode.ts";
import { loadDropboxDropins, saveToFileService } from "../../../health-record/file-saver.ts";
import { followPayments } from "../../../health-record/late-payment.ts";
import { fetchDocumentContent, fetchShares } from "../../../health-record/requests.ts";
import { type DocumentSharing, isShareActive, sharesByEmail } from "../../../health-record/sharing.ts";
import { trackDocument } from "../../../health-record/tracking.ts";
import { loadViewerAhead } from "../../../health-record/viewer/ahead.ts";
import { templates } from "../../../screen/index.ts";
import { openFromList } from "../../../shell/list-place.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type DossierApp, goTo, routes } from "../app.ts";
import { documentTexts } from "../episode/documents.ts";
import { episodeHeader } from "../episode/episode.ts";
import { kindOf } from "../lists/kinds.ts";
import { RecordView } from "../record-view.ts";
import { offerNewToken } from "./token-dialog.ts";
import "./dossier-document-sharingItem.hbs";
import "./dossier-document-sharingList.hbs";
import "./dossier-document-summary-information.hbs";
import "./dossier-document-summary.hbs";

/**
 * A name without a registered template gives an empty string instead of an error.
 */
const draw = (template: string, data: unknown) => templates.get(template)?.(data) ?? "";

/** A document that can be had, with all that can be done with it. */
export class DocumentPage extends RecordView {
  override template = "dossier-document-summary";
  /**
   * Starts as "there" or "fetching", depending on the document's URL. Only a failed fetch leads to
   * "failed", and another try leads back to "fetching".
   */
  private content: "there" | "fetching" | "failed";
  /**
   * True until the first token request has ended. A later try from the dialog does not bring the
   * waiting state back.
   */
  private isWaitingForToken = true;
  private saveOnCloud = false;
  /**
   * Does nothing until a fetch puts its own halt function here, so that onDestroy can call it
   * without a check.
   */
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
    // Computed from the current fields at each read, so a change becomes visible by setting the
    // field first and calling redraw after it.
    const { KIV, document, content, userid } = this;
    const buttonsVisibility = getDocumentOpenMode(KIV, document.type);
    const isShared = isOn(KIV.config.getInstanceConfig("viewOptions")?.shareView);
    return {
      ...documentTexts(document),
      isFetching: content === "fetching",
      hasFailed: content === "failed",
      isWaiting: this.isWaitingForToken,
      buttonsVisibility,
      isForOtherDevice: !buttonsVisibility.open && !buttonsVisibility.download,
      saveOnCloud: this.saveOnCloud,
      shareRoute: isShared && routes.sharing(userid, document.downloadid),
    };
  }

  override data() {
    const { information } = this;
    const header = {
      ...episodeHeader(this.episode),
      isAboveDocument: !empty(information.title),
      subject: kindOf(this.episode)?.style === "email" && this.episode.description?.title,
    };
    return { header, ...information };
  }

  private redraw(): void {
    const place = this.find(".js-document-information");
    // Replaces the element itself, not just what is inside it. The template must therefore draw
    // the class js-document-information again, or the next redraw would find no place.
    if (place) place.outerHTML = draw("dossier-document-summary-information", this.information);
  }

  override events() {
    return {
      ...super.events(),
      "click #dossier_document_show": () => this.open(),
      "click #dossier_document_download": () => this.withToken(({ token }) => this.download(token)),
      "click #dossier_document_saveInDropbox": () => this.withToken(({ token }) => this.save(token)),
      "click .js-fetch-again": () => this.fetchContent(),
    };
  }

  override onShow(): void {
    super.onShow();
    if (this.content === "fetching") this.fetchContent();
    this.fetchToken();
    this.showShares();
    const { type } = this.document;
    // The viewer's code is imported dynamically and requested here, before the user asks for it,
    // so that opening the document need not begin with that load.
    if (isShownInApp(this.document)) loadViewerAhead(type, () => import("../viewer.tsx"));
    // One that opens has arrived, and only its thanks are due.
    followPayments(this.KIV, this.userid, [this.document])();
    // Saving to Dropbox needs all three: not the mobile app, not a kiosk, and the saveOnCloud
    // option switched on. The button still waits until the loader reports that the Dropbox script
    // is there.
    const isWanted =
      !isMobileApp() && !this.KIV.isKioskKiv() && isOn(this.KIV.config.getInstanceConfig("viewOptions")?.saveOnCloud);
    loadDropboxDropins(this.KIV, isWanted).then((isThere) => {
      this.saveOnCloud = isThere;
      if (isThere && !this.isDestroyed) this.redraw();
    });
  }

  override onDestroy(): void {
    super.onDestroy();
    // Ends a content request that may still be running for this page.
    this.stopFetching();
  }

  private async fetchToken(): Promise<void> {
    const { KIV, app } = this;
    // Cleared before the request, so that a token of an earlier document or attempt is not used
    // while the new one is on its way.
    app.state.token = undefined;
    try {
      const token = await DocumentLinks.getDocumentToken(KIV, this.document.downloadid, true);
      // The state outlives this page. A late answer must not overwrite the token that another
      // document's page has put there.
      if (!this.isDestroyed) app.state.token = token;
    } catch {
      if (this.isDestroyed) return;
      // The dialog says it all, and offers another try.
      KIV.execute("KIV:clearAlert");
      // The dialog's retry calls fetchToken again, so refusals can repeat until a token arrives or
      // the user cancels.
      this.askAgain(true);
    }
    this.isWaitingForToken = false;
    if (!this.isDestroyed) this.redraw();
  }

  private askAgain(isRefused = false): void {
    offerNewToken(this.KIV, () => this.fetchToken(), isRefused);
  }

  /**
   * Runs the action only while access lasts and with a token that exists, belongs to this document
   * and has not expired. Otherwise the dialog offers a new token. The action itself is not resumed
   * after that, so the user has to click again.
   */
  private withToken(action: (token: DocumentToken) => void): void {
    if (closeWhenOver(this.KIV)) return;
    const { app, document } = this;
    const { token } = app.state;
    // Both ids are compared as text, so 9 and "9" are equal. Without a token the left side is
    // "undefined", and the check for a missing token below settles that case.
    const isOfThis = String(token?.downloadid) === String(document.downloadid);
    if (!token || !isOfThis || isTimestampBeforeNow(token.expiration)) {
      this.askAgain();
      return;
    }
    // The lists need not be fetched again to know that it is no longer new.
    document.downloads = "1";
    action(token);
  }

  private open(): void {
    const { KIV, document, userid } = this;
    // Tracked before the token is checked, so a click counts here even if it ends in the dialog.
    // Download and Dropbox are tracked after the check.
    trackDocument(KIV, "Open");
    this.withToken(({ token }) => {
      // The route to the viewer carries no token. The external address does, because it is opened
      // outside the app's pages.
      if (isShownInApp(document)) openFromList(KIV, () => goTo(KIV, routes.viewer(userid, document.downloadid)));
      else DocumentLinks.openExternalUrl(KIV, DocumentLinks.getDocumentDownloadUrl(KIV, { readonly: 1, token }));
    });
  }

  private download(token: string): void {
    trackDocument(this.KIV, "Download");
    DocumentLinks.openDownloadUrl(this.KIV, DocumentLinks.getDocumentDownloadUrl(this.KIV, { token }));
  }

  private save(token: string): void {
    const { KIV } = this;
    trackDocument(KIV, "Save to Dropbox");
    const query = { token, mobile: 0, action_performed: "dropbox" };
    saveToFileService(KIV, DocumentLinks.getDocumentDownloadUrl(KIV, query), this.document.filename);
  }

  showContent(): void {
    // Called when the content has arrived but the record could not be read again. The page then
    // goes on with the document it has, whose URL was filled in by the fetch.
    this.content = "there";
    this.redraw();
  }

  /** The document appears by itself when the clinic's own system has sent it. */
  private async fetchContent(): Promise<void> {
    // Set again for a repeated try, so that the failure message gives way to the waiting state
    // before the request starts.
    this.content = "fetching";
    this.redraw();
    const { content, halt } = fetchDocumentContent(this.KIV, this.document, this.userid);
    this.stopFetching = halt;
    try {
      const { return: arrived } = await content;
      if (this.isDestroyed) return;
      // Written into the document object that the page was given, before the event is triggered,
      // because a listener may call showContent, which draws from this object.
      this.document.url = arrived?.url;
      this.trigger("document:arrived");
    } catch {
      if (this.isDestroyed) return;
      this.content = "failed";
      this.redraw();
    }
  }

  async showShares(): Promise<void> {
    const { KIV, document, userid } = this;
    const shares = sharesByEmail(await fetchShares(KIV, document.downloadid, userid));
    // Looked up after the await, since a redraw during the request may have replaced the elements
    // of the page. Without a place for the list, the answer is dropped.
    const place = this.find(".js-sharing-list");
    if (this.isDestroyed || !place) return;
    const items = shares.map((share: DocumentSharing) => ({
      ...share,
      created: formatWrittenMoment(KIV, share.created),
      isActive: isShareActive(share),
    }));
    place.innerHTML = draw("dossier-document-sharingList", { shares: items });
  }
}
