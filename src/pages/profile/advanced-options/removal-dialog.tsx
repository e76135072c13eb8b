import { useEffect, useRef, useState } from "react";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { UiButton, UiCheckbox, UiDialog, UiNotice, UiSpinner, useKiv } from "../../../kit/index.ts";
import { safeMarkup } from "../../../kit/markup.ts";
import { t } from "../../../phrases/translator.ts";
import { type Removal, removalRequest } from "./removal.ts";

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

type Step = { name: "question" | "sending" } | { name: "done" | "refused"; alert: AlertOptions };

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

  // Whoever has closed the dialog hears of it on the page.
  const isOpen = useRef(false);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  const confirm = async () => {
    setStep({ name: "sending" });
    const isForAll = removal !== "full" && { hide_relatives_history: withRelatives ? (1 as const) : (0 as const) };
    const { msg } = await makeChange(KIV, removalRequest, {
      matter: `removal:${removal}`,
      about: confirmLabel[removal](),
      data: { removal },
      isShown: () => isOpen.current,
      send: (outcome) => KIV.getLoggedUser().hideHistory({ hide_history: removal, ...isForAll }, outcome),
      onKnown: ({ state }) => void (state === "made" && onDone()),
      show: ({ state }, alert) => setStep({ name: state === "made" ? "done" : "refused", alert }),
    });
    // The request layer has said why not, or led to the sign-in.
    if (!msg) onClose();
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
            <UiCheckbox ticksByText checked={withRelatives} onClick={() => setWithRelatives(!withRelatives)}>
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
          <UiNotice type="success">{step.alert.msg}</UiNotice>
        </div>
      )}
      {step.name === "refused" && (
        <div role="alert">
          <UiNotice type={step.alert.type === "warning" ? "warning" : "danger"}>
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned markup */}
            <span dangerouslySetInnerHTML={safeMarkup(step.alert.msg ?? "")} />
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
