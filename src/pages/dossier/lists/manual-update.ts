import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { awaitAccess, missingDatumText, tellDone } from "../../../health-record/outcomes.ts";
import { t } from "../../../phrases/translator.ts";
import { healthRecordUser } from "../../../records/health-record-user.ts";
import { View } from "../../../screen/index.ts";
import { followAppWideRefusal } from "../../../shell/refusals.ts";
import { stayingHere } from "../app.ts";

class UpdateDialog extends View {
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
        if (this.button) this.button.disabled = !this.input?.value.trim();
      },
      "click #yes_click_modal": () => {
        for (const part of this.findAll(".js-dialog-input-container, .js-buttons-container")) {
          part.classList.add("qv-hide");
        }
        this.find("#loader_container")?.classList.remove("qv-hide");
        this.check(this.input?.value ?? "");
      },
    };
  }
}

/** Looks for new documents of a relative by the id of a result; `onNew` fetches them. */
export function askForUpdate(KIV: Kiv, userid: string, onNew: () => void): void {
  const isHere = stayingHere(KIV);
  const check = async (episode_legacyid: string) => {
    KIV.execute("KIV:clearAlert");
    const outcome = awaitAccess(KIV, userid);
    try {
      await healthRecordUser(KIV).confirmDossierTwoFactor({ episode_legacyid }, userid, false);
      if (!outcome.isHere()) {
        tellDone(KIV, outcome);
        return;
      }
      KIV.execute("KIV:dialog:destroy");
      KIV.TM.blockLoading();
      // The clinic's own system needs a moment until its answer is the same everywhere.
      setTimeout(() => {
        KIV.TM.unblockLoading();
        if (isHere()) onNew();
      }, KIV.constants.CLUSTER_MAX_DELAY);
    } catch (refusal) {
      if (outcome.isHere()) KIV.execute("KIV:dialog:destroy");
      const answer = (refusal ?? {}) as Partial<ResponseEnvelope>;
      if (followAppWideRefusal(KIV, answer)) return;
      const msg = missingDatumText(KIV, userid, refusal) ?? t(answer.msg || "Something Went Wrong");
      outcome.tell({ type: "danger", msg });
    }
  };
  KIV.execute("KIV:dialog:show", new UpdateDialog(check));
}
