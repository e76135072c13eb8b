/*
 * Runs the search step of the downloads page with a layout and the form placed inside it. On
 * submit, the form passes itself to the layout, which reads the fields and either raises an alert
 * or triggers "request:click" on that form with the typed values. The layout also swaps a result
 * in and out of the page and remembers whether it has blocked the page for loading.
 */
import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { Region, View } from "../../screen/index.ts";
import { empty } from "../../utilities/emptiness.ts";
import { plainCode } from "../../utilities/text.ts";
import "./downloads.css";
import "./downloads.hbs";
import "./downloads-request.hbs";

/** Holds the search form and, once results were found, what follows from it. */
export class Downloads extends View {
  override template = "downloads";
  readonly request = new Region("#request-download");
  readonly execute = new Region("#execute-download");
  /** A result that takes the page's place until it is closed. */
  private readonly shown = new Region("#shown-result");
  /**
   * Records whether this layout blocked the page. It is a flag and not a count, so one endWaiting
   * ends several startWaiting calls.
   */
  private isWaiting = false;

  constructor(private readonly KIV: Kiv) {
    super();
  }

  /**
   * With a configured link, the search form is hidden and the linked page is loaded into the main
   * region instead.
   */
  override onShow() {
    const { KIV } = this;
    const url = KIV.config.getInstanceConfig("customDownloadsLink");
    if (empty(url)) return;
    KIV.TM.hide("#request-download");
    KIV.DM.newIFrameElement({ container: "#main-region", url: String(url) });
  }

  /**
   * The regions may still be empty, hence the optional calls. The wait ends here too, or the
   * loading block would outlast the page.
   */
  override onDestroy() {
    this.request.currentView?.destroy();
    this.execute.currentView?.destroy();
    this.shown.currentView?.destroy();
    this.endWaiting();
  }

  showResult(result: View) {
    this.KIV.TM.hide(this.find(".qv-results"));
    this.shown.show(result);
  }

  closeResult() {
    this.shown.reset();
    this.KIV.TM.show(this.find(".qv-results"));
  }

  showExecuteDownload() {
    this.KIV.TM.updateVisibility({ show: ["#execute-download"], hide: ["#request-download"] });
  }

  startWaiting() {
    this.isWaiting = true;
    this.KIV.TM.blockLoading();
  }

  endWaiting() {
    if (this.isWaiting) this.KIV.TM.unblockLoading();
    this.isWaiting = false;
  }

  /** Checks what is typed in the search form, and has the given view ask for it. */
  requestDownload(asking: View) {
    const typed = (id: string) => this.find<HTMLInputElement>(id)?.value.trim() ?? "";
    const [description, user_idnumber] = [typed("#description"), typed("#user-idnumber")];
    // Takes the first message found, so with both fields empty the alert speaks of the description
    // alone.
    const missing = [
      empty(description) && t("Medica Result Incorrect"),
      empty(user_idnumber) && t("Idnumber incorrect form"),
    ].find(Boolean);
    if (missing) this.KIV.execute("KIV:alert", { type: "danger", msg: missing });
    else asking.trigger("request:click", { description, user_idnumber: plainCode(user_idnumber) });
  }
}

/** Asks for what stands on the slip of paper. */
export class RequestDownloads extends View {
  override template = "downloads-request";

  constructor(
    private readonly KIV: Kiv,
    private readonly layout: Downloads,
    private readonly known: { result_code?: string; user_idnumber?: string },
  ) {
    super();
  }

  override data() {
    return this.known;
  }

  override events() {
    return {
      submit: (event: Event) => {
        // Without this the browser would submit the form itself and load a new page.
        event.preventDefault();
        this.layout.requestDownload(this);
      },
    };
  }

  override onShow() {
    this.KIV.trigger("showBack", false);
  }
}
