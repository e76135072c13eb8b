/*
 * Takes the password for the results that were found and then offers them for download, email or
 * Dropbox. A submitted password first draws the result boxes and then goes out as an execute:click
 * event; the listener answers by calling showDownloadButtons with a token for each unlocked
 * result. Those tokens are the shared state from which the download addresses are built. A
 * countdown started in onShow decides when a new password can be requested.
 */
import { faDropbox } from "@fortawesome/free-brands-svg-icons";
import { faDownload, faEnvelope } from "@fortawesome/free-solid-svg-icons";
import type { Kiv } from "../../core/kiv.ts";
import { isFlagOn } from "../../core/platform-data.ts";
import { View } from "../../framework/index.ts";
import { preloadViewer } from "../../health-record/viewer/preload-viewer.ts";
import type { Download, Downloads as Results } from "../../records/downloads.ts";
import { getDownloadDocumentUrlWithToken } from "../../services/download-urls.ts";
import { share } from "../../services/sharing.ts";
import { registerIcons } from "../../shell/icon-classes.ts";
import { formatMinutesAndSeconds, startCountdown } from "../../shell/timeouts/timers.ts";
import { loadPageTranslations, t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { toIntegerOrZero } from "../../utilities/numbers.ts";
import type { Downloads } from "./downloads-view.ts";
import type { DownloadTokens, ResultMail } from "./requests.ts";
import type { ResultOptions } from "./settings.ts";
import { type MailDraft, ShareDialog } from "./share-dialog.ts";
import "../../shell/common/back-button.hbs";
import "./downloads-execute.hbs";
import resultBlocksTemplate from "./downloads-share-downloads.hbs";

registerIcons({ download: faDownload, dropbox: faDropbox, envelope: faEnvelope });

/**
 * Preloading and opening share this function, so both load the same things. The viewer module
 * comes first in the returned array, and showResultInPage relies on that position.
 */
const loadResultViewer = () => Promise.all([import("./result-viewer.tsx"), loadPageTranslations("health-record")]);

/** Asks for the password that the platform has sent to the patient, and then shows the results. */
export class ExecuteDownloads extends View {
  override template = "downloads-execute";
  /**
   * Tokens by result id, empty until showDownloadButtons fills them in.
   */
  private tokens: DownloadTokens = {};
  /**
   * Set once when the countdown ends; from then on a new password can be requested.
   */
  private timer_finished = false;
  /** Drafts of emails by result, so that a failed email can be sent again without typing. */
  private readonly mailDrafts: Partial<Record<string, MailDraft>> = {};
  /**
   * Does nothing until onShow replaces it, so that onDestroy can call it even if the view was not
   * shown.
   */
  private stopCountdown = () => {};

  constructor(
    private readonly KIV: Kiv,
    private readonly layout: Downloads,
    private readonly results: Results,
    private readonly message?: string,
  ) {
    super();
  }

  override data() {
    return { message: this.message, downloads: this.results.toJSON() };
  }

  /**
   * Enter in the password field is suppressed, so the password goes out only by a click on the
   * link. The handlers for a result take its id from the data attribute of the clicked element.
   */
  override events() {
    return {
      "keydown #downloads-password": (event: Event) =>
        (event as KeyboardEvent).key === "Enter" && event.preventDefault(),
      "click #execute-download-link": () => this.submitPassword(),
      "click #downloads-new-password": () => this.requestNewPassword(),
      "click #back-to-download-search": () => this.goBack(),
      "click .download-download-file": (_: Event, { dataset }: HTMLElement) => {
        const id = dataset.downloadId ?? "";
        // At a kiosk, results open inside the page. A new window would stay open for the next person.
        if (this.KIV.isKioskKiv()) return this.showResultInPage(id);
        share.downloadFile(this.KIV, this.getDownloadUrl(id));
        this.KIV.TM.show(this.findAll(".downloads_tutorial"));
      },
      "click .email-download-file": (_: Event, { dataset }: HTMLElement) => {
        const result = this.findResult(dataset.downloadId);
        if (result) this.showShareDialog(result, this.getDownloadUrl(dataset.downloadId ?? ""));
      },
      "click .dropbox-saver": (_: Event, { dataset }: HTMLElement) => {
        const id = dataset.downloadId ?? "";
        const filename = this.findResult(id)?.get("filename") ?? "";
        share.buildDropBoxSaveFunction(this.KIV, [
          { url: this.getDownloadUrl(id, { action_performed: "dropbox" }), filename },
        ]);
      },
    };
  }

  private showHeaderBackButton() {
    this.KIV.trigger("showBack", true, () => this.goBack());
  }

  override onShow() {
    this.showHeaderBackButton();
    const timerElement = this.find("#timer-container");
    const seconds = toIntegerOrZero(this.KIV.config.getInstanceConfig("retryDownloadPasswordCountdown"));
    // The countdown gets a point in time, not a duration: a setting of 120 ends 120 * 1000 =
    // 120000 milliseconds from now.
    this.stopCountdown = startCountdown(Date.now() + seconds * 1000, (remainingSeconds) => {
      if (this.timer_finished) return;
      if (timerElement)
        timerElement.textContent = t(
          "Kiv View Password Resend Time",
          [formatMinutesAndSeconds(remainingSeconds)],
          true,
        );
      if (remainingSeconds > 0) return;
      this.timer_finished = true;
      this.KIV.TM.hide(timerElement);
    });
  }

  override onDestroy() {
    this.stopCountdown();
  }

  /**
   * The header button is switched off before leaving, because its handler belongs to this view.
   */
  private goBack() {
    this.KIV.trigger("showBack", false);
    this.KIV.navigateBack();
  }

  /**
   * Before the countdown ends, a click only reveals the remaining time. Afterwards the layout
   * reads the codes again from the search form, which is hidden but still in the page, and
   * triggers request:click on this view.
   */
  private requestNewPassword() {
    if (this.timer_finished) this.layout.requestDownload(this);
    else this.KIV.TM.show(this.find("#timer-container"));
  }

  private submitPassword() {
    const password = this.find<HTMLInputElement>("#downloads-password")?.value ?? "";
    if (empty(password)) {
      this.KIV.execute("KIV:alert", { type: "danger", msg: t("Password is required") });
      return;
    }
    this.KIV.execute("KIV:clearAlert");
    // The boxes must exist before the event goes out, because showDownloadButtons only reveals
    // buttons inside them. A second attempt replaces the boxes instead of adding more.
    this.renderResults();
    this.trigger("execute:click", { password });
  }

  private renderResults() {
    const container = this.find("#share-downloads");
    if (container) container.innerHTML = resultBlocksTemplate({ downloads: this.results.toJSON() });
    this.KIV.TM.show(this.findAll(".qv-js-download-result-box--second-banner"));
    // Hides the names that were shown with the password form, because each result now shows its own name.
    this.KIV.TM.hide(this.findAll(".download_name"));
  }

  private findResult(id?: string): Download | undefined {
    // Ids from data attributes are strings, while a record may hold a number, so 7 is compared as
    // "7". A missing id matches no result.
    return this.results.find((result) => String(result.get("downloadid")) === id);
  }

  private getDownloadUrl(id: string, parameters: object = {}): string {
    return getDownloadDocumentUrlWithToken(this.KIV, { token: this.tokens[id], ...parameters });
  }

  private async showResultInPage(id: string): Promise<void> {
    const { KIV, layout } = this;
    KIV.execute("KIV:clearAlert");
    layout.showLoadingMask();
    // A failed load becomes undefined, so that the mask is still removed and the alert below is
    // shown.
    const modules = await KIV.retryLoad(loadResultViewer).catch(() => undefined);
    // The view may have been closed during loading; a result must not open on top of what came
    // after it.
    if (this.isDestroyed) return;
    layout.hideLoadingMask();
    if (!modules) {
      KIV.execute("KIV:alert", { type: "danger", msg: t("Something Went Wrong") });
      return;
    }
    const close = () => {
      layout.closeResult();
      this.showHeaderBackButton();
    };
    const [{ createResultViewer }] = modules;
    layout.showResult(
      createResultViewer(KIV, this.getDownloadUrl(id, { readonly: 1 }), this.findResult(id)?.attributes ?? {}, close),
    );
  }

  showDownloadButtons({ viewOptions, tokens }: { viewOptions: ResultOptions; tokens: DownloadTokens }) {
    // The tokens are stored before any button appears, because a click builds its address from
    // them.
    this.tokens = tokens;
    // Loads the viewer in advance. Only kiosks need it, because other devices open results in a new window or another
    // app.
    if (this.KIV.isKioskKiv()) preloadViewer("pdf", loadResultViewer);
    // Options that are off leave false in the list, which is filtered out before joining. With
    // only shareView on, the selector is
    // ".share-download-email,.download_img,.share-download-actions".
    const selectors = [
      isFlagOn(viewOptions.saveOnCloud) && share.canSaveToDropBox() && ".share-download-dropbox",
      isFlagOn(viewOptions.shareView) && ".share-download-email",
      ".download_img",
      ".share-download-actions",
    ].filter((selector) => selector !== false);
    for (const box of this.findAll(".qv-js-download-result-box--second-banner")) {
      box.classList.add("qv-container");
      // Shows no buttons for a result without a token, because it cannot be opened.
      if (empty(tokens[box.dataset.downloadId ?? ""])) continue;
      this.KIV.TM.show(box.querySelectorAll(selectors.join()));
    }
    // The password controls disappear only here, so they stay available for another attempt after
    // a rejected password.
    this.KIV.TM.hide(this.find("#require-download-actions"));
  }

  showShareDialog(result: Download, downloadFileUrl: string) {
    const resultId = String(result.get("downloadid"));
    const send = (mail: ResultMail, draft: MailDraft) => {
      // The draft is stored before the event, so a listener that deletes it after a successful
      // sending removes the latest one.
      this.mailDrafts[resultId] = draft;
      this.trigger("share:click", mail, resultId);
    };
    const draft = this.mailDrafts[resultId];
    this.KIV.execute("KIV:dialog:show", new ShareDialog(this.KIV, { result, downloadFileUrl, draft, send }));
  }

  deleteMailDraft(resultId: string) {
    delete this.mailDrafts[resultId];
  }
}
