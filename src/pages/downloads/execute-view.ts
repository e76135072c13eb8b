import { faDropbox } from "@fortawesome/free-brands-svg-icons";
import { faDownload, faEnvelope } from "@fortawesome/free-solid-svg-icons";
import { isOn } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { loadViewerAhead } from "../../health-record/viewer/ahead.ts";
import { loadPagePhrases, t } from "../../phrases/translator.ts";
import type { Download, Downloads as Results } from "../../records/downloads.ts";
import { View } from "../../screen/index.ts";
import { getDownloadDocumentUrlWithToken } from "../../services/downloads.ts";
import { share } from "../../services/sharing.ts";
import { registerIcons } from "../../shell/icons.ts";
import { clockText, countDown } from "../../shell/timeouts/clock.ts";
import { empty } from "../../utilities/emptiness.ts";
import { wholeOrZero } from "../../utilities/numbers.ts";
import type { Downloads } from "./request-view.ts";
import type { SharedResult, Tokens } from "./requests.ts";
import type { ResultOptions } from "./settings.ts";
import { type MailDraft, ShareDialog } from "./share-dialog.ts";
import "../../shell/common/way-back.hbs";
import "./downloads-execute.hbs";
import resultBlocks from "./downloads-share-downloads.hbs";

registerIcons({ download: faDownload, dropbox: faDropbox, envelope: faEnvelope });

const loadShownResult = () => Promise.all([import("./shown-result.tsx"), loadPagePhrases("health-record")]);

/** Asks for the password that the platform has sent, then offers the results. */
export class ExecuteDownloads extends View {
  override template = "downloads-execute";
  private tokens: Tokens = {};
  private timer_finished = false;
  /** An e-mail that could not be sent is still there for another try. */
  private unsent: Partial<Record<string, MailDraft>> = {};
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

  override events() {
    return {
      "keydown #downloads-password": (event: Event) =>
        (event as KeyboardEvent).key === "Enter" && event.preventDefault(),
      "click #execute-download-link": () => this.unlock(),
      "click #downloads-new-password": () => this.askAgain(),
      "click #back-to-download-search": () => this.back(),
      "click .download-download-file": (_: Event, { dataset }: HTMLElement) => {
        const id = dataset.downloadId ?? "";
        // A window of its own would stay open for the next person.
        if (this.KIV.isKioskKiv()) return this.showHere(id);
        share.downloadFile(this.KIV, this.addressOf(id));
        this.KIV.TM.show(this.findAll(".downloads_tutorial"));
      },
      "click .email-download-file": (_: Event, { dataset }: HTMLElement) => {
        const result = this.resultOf(dataset.downloadId);
        if (result) this.showShareDialog(result, this.addressOf(dataset.downloadId ?? ""));
      },
      "click .dropbox-saver": (_: Event, { dataset }: HTMLElement) => {
        const id = dataset.downloadId ?? "";
        const filename = this.resultOf(id)?.get("filename") ?? "";
        share.buildDropBoxSaveFunction(this.KIV, [
          { url: this.addressOf(id, { action_performed: "dropbox" }), filename },
        ]);
      },
    };
  }

  private offerBack() {
    this.KIV.trigger("showBack", true, () => this.back());
  }

  override onShow() {
    this.offerBack();
    const timer = this.find("#timer-container");
    const seconds = wholeOrZero(this.KIV.config.getInstanceConfig("retryDownloadPasswordCountdown"));
    this.stopCountdown = countDown(Date.now() + seconds * 1000, (left) => {
      if (this.timer_finished) return;
      if (timer) timer.textContent = t("Kiv View Password Resend Time", [clockText(left)], true);
      if (left > 0) return;
      this.timer_finished = true;
      this.KIV.TM.hide(timer);
    });
  }

  override onDestroy() {
    this.stopCountdown();
  }

  private back() {
    this.KIV.trigger("showBack", false);
    this.KIV.navigateBack();
  }

  private askAgain() {
    if (this.timer_finished) this.layout.requestDownload(this);
    else this.KIV.TM.show(this.find("#timer-container"));
  }

  private unlock() {
    const password = this.find<HTMLInputElement>("#downloads-password")?.value ?? "";
    if (empty(password)) {
      this.KIV.execute("KIV:alert", { type: "danger", msg: t("Password is required") });
      return;
    }
    this.KIV.execute("KIV:clearAlert");
    this.drawResults();
    this.trigger("execute:click", { password });
  }

  private drawResults() {
    const place = this.find("#share-downloads");
    if (place) place.innerHTML = resultBlocks({ downloads: this.results.toJSON() });
    this.KIV.TM.show(this.findAll(".qv-js-download-result-box--second-banner"));
    // Each result now stands under its own name.
    this.KIV.TM.hide(this.findAll(".download_name"));
  }

  private resultOf(id?: string): Download | undefined {
    return this.results.find((one) => String(one.get("downloadid")) === id);
  }

  private addressOf(id: string, more: object = {}): string {
    return getDownloadDocumentUrlWithToken(this.KIV, { token: this.tokens[id], ...more });
  }

  private async showHere(id: string): Promise<void> {
    const { KIV, layout } = this;
    KIV.execute("KIV:clearAlert");
    layout.startWaiting();
    const loaded = await KIV.retryLoad(loadShownResult).catch(() => undefined);
    if (this.isDestroyed) return;
    layout.endWaiting();
    if (!loaded) {
      KIV.execute("KIV:alert", { type: "danger", msg: t("Something Went Wrong") });
      return;
    }
    const close = () => {
      layout.closeResult();
      this.offerBack();
    };
    const [{ shownResult }] = loaded;
    layout.showResult(
      shownResult(KIV, this.addressOf(id, { readonly: 1 }), this.resultOf(id)?.attributes ?? {}, close),
    );
  }

  showDownloadButtons({ viewOptions, tokens }: { viewOptions: ResultOptions; tokens: Tokens }) {
    this.tokens = tokens;
    // Elsewhere a result opens in a window of its own.
    if (this.KIV.isKioskKiv()) loadViewerAhead("pdf", loadShownResult);
    const parts = [
      isOn(viewOptions.saveOnCloud) && share.canSaveToDropBox() && ".share-download-dropbox",
      isOn(viewOptions.shareView) && ".share-download-email",
      ".download_img",
      ".share-download-actions",
    ].filter((part) => part !== false);
    for (const box of this.findAll(".qv-js-download-result-box--second-banner")) {
      box.classList.add("qv-container");
      // Without its token a result cannot be opened.
      if (empty(tokens[box.dataset.downloadId ?? ""])) continue;
      this.KIV.TM.show(box.querySelectorAll(parts.join()));
    }
    this.KIV.TM.hide(this.find("#require-download-actions"));
  }

  showShareDialog(result: Download, downloadFileUrl: string) {
    const send = (shared: SharedResult, draft: MailDraft) => {
      this.unsent[String(result.get("downloadid"))] = draft;
      this.trigger("share:click", shared);
    };
    const draft = this.unsent[String(result.get("downloadid"))];
    this.KIV.execute("KIV:dialog:show", new ShareDialog(this.KIV, { result, downloadFileUrl, draft, send }));
  }

  forgetMails() {
    this.unsent = {};
  }
}
