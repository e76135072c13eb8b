/*
 * Asks for a code in a dialog, sends it to the platform and reports how that went. The dialog only
 * handles the input and then hands the code to `check`, which makes the request, closes the dialog
 * and shows messages. After a success, `onUpdated` runs with a delay, and only if the user is
 * still on the same page.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { View } from "../../../framework/index.ts";
import {
  createHealthRecordRequestContext,
  getMissingIdentityDataText,
  notifyDocumentSuccess,
} from "../../../health-record/alerts.ts";
import { getLoggedHealthRecordUser } from "../../../records/health-record-user.ts";
import { handleAppWideError } from "../../../shell/response-errors.ts";
import { t } from "../../../translations/translator.ts";
import { createSamePageCheck } from "../dossier-app.ts";

class ManualUpdateDialog extends View {
  override template = "dialog_with_input_loader";

  constructor(private readonly check: (code: string) => Promise<void>) {
    super();
  }

  override data() {
    return { title: t("Dossier Check Updates Title"), msg: t("Dossier Check Updates Desc") };
  }

  private get input() {
    return this.find<HTMLInputElement>(".js-input-dossier-manual-update");
  }
  private get button() {
    return this.find<HTMLButtonElement>("#yes_click_modal");
  }

  override events() {
    return {
      "input .js-input-dossier-manual-update": () => {
        // Input of spaces alone keeps the button disabled, but the click handler passes the text
        // on untrimmed.
        if (this.button) this.button.disabled = !this.input?.value.trim();
      },
      "click #yes_click_modal": () => {
        // Nothing here shows the input again: while the page stands, `check` destroys the dialog
        // after success and failure alike, so another try needs a new dialog.
        for (const part of this.findAll(".js-dialog-input-container, .js-buttons-container")) {
          part.classList.add("qv-hide");
        }
        this.find("#loader_container")?.classList.remove("qv-hide");
        this.check(this.input?.value ?? "");
      },
    };
  }
}

/**
 * Asks for the id of a result, with which the platform updates the family member's record. Then calls `onUpdated`,
 * which fetches the new documents.
 */
export function showManualUpdateDialog(KIV: Kiv, userid: string, onUpdated: () => void): void {
  // Taken once when the dialog opens and asked after the delay, whereas `requestContext` is made
  // anew for each request.
  const isStillOnPage = createSamePageCheck(KIV);
  const check = async (episode_legacyid: string) => {
    KIV.execute("KIV:clearAlert");
    const requestContext = createHealthRecordRequestContext(KIV, userid);
    try {
      await getLoggedHealthRecordUser(KIV).confirmDossierTwoFactor({ episode_legacyid }, userid, false);
      // If the page was left during the request, the user only gets a message: there is no list to
      // refresh.
      if (!requestContext.isStillOnPage()) {
        notifyDocumentSuccess(KIV, requestContext);
        return;
      }
      KIV.execute("KIV:dialog:destroy");
      KIV.TM.blockLoading();
      // Waits until all servers of the platform return the new documents.
      setTimeout(() => {
        // Comes before the page check, because the blocking must end even if the user has left in
        // the meantime.
        KIV.TM.unblockLoading();
        if (isStillOnPage()) onUpdated();
      }, KIV.constants.CLUSTER_MAX_DELAY);
    } catch (error) {
      if (requestContext.isStillOnPage()) KIV.execute("KIV:dialog:destroy");
      const response = (error ?? {}) as Partial<ResponseEnvelope>;
      if (handleAppWideError(KIV, response)) return;
      // The text about missing identity data has priority, then the platform's own message. With
      // `||` an empty `msg` also falls back to the general phrase.
      const msg = getMissingIdentityDataText(KIV, userid, error) ?? t(response.msg || "Something Went Wrong");
      requestContext.notify({ type: "danger", msg });
    }
  };
  KIV.execute("KIV:dialog:show", new ManualUpdateDialog(check));
}
