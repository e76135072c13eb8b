import { useState } from "react";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import { announceChange, awaitOutcome } from "../../../core/page/outcome.ts";
import { isSessionLost } from "../../../core/requests/answer-check.ts";
import { UiButton, UiCheckbox, UiDialog, UiNotice, UiSpinner, useKiv } from "../../../kit/index.ts";
import { safeMarkup } from "../../../kit/markup.ts";
import { t } from "../../../phrases/translator.ts";
import { tellRefusal } from "../../../shell/refusals.ts";
import { leaveRemovedAccount, type Removal, requestRemoval } from "./removal.ts";

const confirmLabel: Record<Removal, () => string> = {
  dossier: () => t("Kiv Privacy Dossier Disable"),
  partial: () => t("Kiv Privacy Remove Appointments Button"),
  full: () => t("Kiv Privacy Remove Account Button"),
};

function question(removal: Removal, hasRelatives: boolean): string {
  if (removal === "full") return t("Kiv Privacy Remove Account Alert");
  if (removal === "partial") return t("Kiv Privacy Remove Appointments Alert");
  return hasRelatives ? t("Kiv Privacy Dossier Disable Alert Family") : t("Kiv Privacy Dossier Disable Alert");
}

const successText = (removal: Removal) =>
  removal === "dossier" ? t("Dossier Deactivation Success") : t("Kiv Privacy Remove Appointments Success");

type Step = { name: "question" } | { name: "sending" } | { name: "done" } | { name: "refused"; msg: string };

interface RemovalDialogProps {
  removal: Removal;
  onClose(): void;
  /** The platform has taken the request. */
  onDone(): void;
}

export function RemovalDialog({ removal, onClose, onDone }: RemovalDialogProps) {
  const KIV = useKiv();
  const [step, setStep] = useState<Step>({ name: "question" });
  const [withRelatives, setWithRelatives] = useState(false);
  const relatives = Object.values(KIV.getLoggedUserData()?.parents ?? {});

  const confirm = async () => {
    setStep({ name: "sending" });
    const outcome = awaitOutcome(KIV, { about: confirmLabel[removal]() });
    try {
      await requestRemoval(KIV, removal, withRelatives, outcome);
    } catch (refusal) {
      const answer = (refusal ?? {}) as ResponseEnvelope;
      if (isSessionLost(answer)) {
        onClose();
        tellRefusal(KIV, answer, "danger", outcome);
      } else if (!outcome.isHere()) {
        // The dialog has gone with its page.
        outcome.tell({ type: "danger", msg: answer.msg || t("Something Went Wrong") });
      } else {
        setStep({ name: "refused", msg: answer.msg || t("Something Went Wrong") });
      }
      return;
    }
    announceChange(KIV, "appointments");
    if (removal === "full") {
      onClose();
      await leaveRemovedAccount(KIV);
      return;
    }
    if (!outcome.isHere()) return outcome.tell({ type: "success", msg: successText(removal) });
    setStep({ name: "done" });
    onDone();
  };

  const isSending = step.name === "sending";
  const isAsking = step.name === "question";
  const close = isSending ? undefined : onClose;
  return (
    <UiDialog open label={confirmLabel[removal]()} closeButton={false} outClick={false} onClose={close}>
      {isAsking && (
        <>
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned markup */}
          <div dangerouslySetInnerHTML={safeMarkup(question(removal, relatives.length > 0))} />
          {removal === "partial" && relatives.length > 0 && (
            <UiCheckbox checked={withRelatives} onClick={() => setWithRelatives(!withRelatives)}>
              {t("Kiv Privacy Reset Relative Records Checkbox")} ({relatives.join(", ")})
            </UiCheckbox>
          )}
        </>
      )}
      {isSending && (
        <div role="status" className="qv-privacy-page__sending">
          <UiSpinner />
          {t("Kiv Operation In Progress")}
        </div>
      )}
      {step.name === "done" && (
        <div role="status">
          <UiNotice type="success">{successText(removal)}</UiNotice>
        </div>
      )}
      {step.name === "refused" && (
        <div role="alert">
          <UiNotice type="danger">
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned markup */}
            <span dangerouslySetInnerHTML={safeMarkup(step.msg)} />
          </UiNotice>
        </div>
      )}
      <UiDialog.Footer>
        {isAsking && (
          <>
            <UiButton type="light" onClick={onClose}>
              {t("Cancel")}
            </UiButton>
            <UiButton danger onClick={() => void confirm()}>
              {confirmLabel[removal]()}
            </UiButton>
          </>
        )}
        {(step.name === "done" || step.name === "refused") && <UiButton onClick={onClose}>{t("Ok")}</UiButton>}
      </UiDialog.Footer>
    </UiDialog>
  );
}
