import type { Kiv } from "../../core/kiv.ts";
import { Region, View } from "../../framework/index.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { normalizeCode } from "../../utilities/text.ts";
import "./downloads.css";
import "./downloads.hbs";
import "./downloads-request.hbs";

/** Layout of the page: the search form, and after a search the view with password form and results. */
export class Downloads extends View {
  override template = "downloads";
  readonly request = new Region("#request-download");
  readonly execute = new Region("#execute-download");
  /**
   * Region for an opened result, which is shown instead of the search and the list of results until the user closes it.
   */
  private readonly openedResult = new Region("#shown-result");
  private isWaiting = false;

  constructor(private readonly KIV: Kiv) {
    super();
  }

  override onShow() {
    const { KIV } = this;
    const url = KIV.config.getInstanceConfig("customDownloadsLink");
    if (empty(url)) return;
    KIV.TM.hide("#request-download");
    KIV.DM.newIFrameElement({ container: "#main-region", url: String(url) });
  }

  override onDestroy() {
    this.request.currentView?.destroy();
    this.execute.currentView?.destroy();
    this.openedResult.currentView?.destroy();
    this.hideLoadingMask();
  }

  showResult(result: View) {
    this.KIV.TM.hide(this.find(".qv-results"));
    this.openedResult.show(result);
  }

  closeResult() {
    this.openedResult.reset();
    this.KIV.TM.show(this.find(".qv-results"));
  }

  showExecuteDownload() {
    this.KIV.TM.updateVisibility({ show: ["#execute-download"], hide: ["#request-download"] });
  }

  showLoadingMask() {
    this.isWaiting = true;
    this.KIV.TM.blockLoading();
  }

  hideLoadingMask() {
    if (this.isWaiting) this.KIV.TM.unblockLoading();
    this.isWaiting = false;
  }

  /**
   * Validates the search form. If both codes are filled in, triggers `request:click` with the codes on
   * `requestingView`.
   */
  requestDownload(requestingView: View) {
    const getFieldValue = (id: string) => this.find<HTMLInputElement>(id)?.value.trim() ?? "";
    const [description, user_idnumber] = [getFieldValue("#description"), getFieldValue("#user-idnumber")];
    const errorText = [
      empty(description) && t("Medica Result Incorrect"),
      empty(user_idnumber) && t("Idnumber incorrect form"),
    ].find(Boolean);
    if (errorText) this.KIV.execute("KIV:alert", { type: "danger", msg: errorText });
    else requestingView.trigger("request:click", { description, user_idnumber: normalizeCode(user_idnumber) });
  }
}

/** Search form for the two codes on the patient's result slip. */
export class RequestDownloads extends View {
  override template = "downloads-request";

  constructor(
    private readonly KIV: Kiv,
    private readonly layout: Downloads,
    private readonly initialCodes: { result_code?: string; user_idnumber?: string },
  ) {
    super();
  }

  override data() {
    return this.initialCodes;
  }

  override events() {
    return {
      submit: (event: Event) => {
        event.preventDefault();
        this.layout.requestDownload(this);
      },
    };
  }

  override onShow() {
    this.KIV.trigger("showBack", false);
  }
}
