/*
 * Asks the user to confirm a removal, sends the request and shows its result. The dialog moves
 * from "question" to "sending" and then to "done" or "refused", and each step has its own content
 * and buttons. The change tracker drives the last move: it calls back with the outcome and the
 * alert to show. Acceptance is reported to the parent separately through onDone, so the parent can
 * disable its button while the message is still being read. The parent also owns the removal type
 * and unmounts the dialog in onClose.
 */
import { useEffect, useRef, useState } from "react";
import { submitChange } from "../../../core/page/change-tracker.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { UiButton, UiCheckbox, UiDialog, UiNotice, UiSpinner, useKiv } from "../../../kit/index.ts";
import { sanitizeHtml } from "../../../kit/sanitize-html.ts";
import { t } from "../../../translations/translator.ts";
import { type RemovalType, removalRequestChange } from "./removal-request.ts";

/**
 * The labels are functions so that t runs when a label is needed, not when the module is loaded.
 * The same label serves as dialog title, confirm button and subject name of the change.
 */
const CONFIRM_LABELS: Record<RemovalType, () => string> = {
  dossier: () => t("Kiv Privacy Dossier Disable"),
  partial: () => t("Kiv Privacy Remove Appointments Button"),
  full: () => t("Kiv Privacy Remove Account Button"),
};

/**
 * The last line handles "dossier", the only removal whose question text depends on family members.
 * For "partial", the family is covered by a checkbox instead.
 */
function getQuestionText(removal: RemovalType, hasFamilyMembers: boolean): string {
  if (removal === "full") return t("Kiv Privacy Remove Account Alert");
  if (removal === "partial") return t("Kiv Privacy Remove Appointments Alert");
  return hasFamilyMembers ? t("Kiv Privacy Dossier Disable Alert Family") : t("Kiv Privacy Dossier Disable Alert");
}

/**
 * Ties the alert to the two final steps, so the type checker allows step.alert only after the step
 * name has been checked.
 */
type DialogStep = { name: "question" | "sending" } | { name: "done" | "refused"; alert: AlertOptions };

interface RemovalDialogProps {
  removal: RemovalType;
  onClose(): void;
  /** Called when the platform has accepted the request. */
  onDone(): void;
}

export function RemovalDialog({ removal, onClose, onDone }: RemovalDialogProps) {
  const KIV = useKiv();
  const [step, setStep] = useState<DialogStep>({ name: "question" });
  const [includesFamily, setIncludesFamily] = useState(false);
  // Without user data or parents this is an empty list, which hides the family checkbox and
  // selects the question text without family.
  const familyNames = Object.values(KIV.getLoggedUserData()?.parents ?? {});

  // Whether the dialog is still open. Otherwise the result is shown as an alert on the page.
  const isOpen = useRef(false);
  useEffect(() => {
    // Set in the effect rather than as the initial value, so the flag becomes true again if React
    // runs the cleanup and then the effect once more, as Strict Mode does in development.
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);

  const confirmRemoval = async () => {
    // Comes before the request so that the confirm button disappears and a second click cannot
    // send it again.
    setStep({ name: "sending" });
    // For "full" this is false, and spreading false adds no field. A "partial" removal with the
    // box ticked sends hide_relatives_history 1. A "dossier" removal sends 0, because its question
    // has no checkbox and includesFamily keeps its initial false.
    const familyOption = removal !== "full" && { hide_relatives_history: includesFamily ? (1 as const) : (0 as const) };
    const { msg } = await submitChange(KIV, removalRequestChange, {
      subject: `removal:${removal}`,
      subjectName: CONFIRM_LABELS[removal](),
      data: { removal },
      // Reads the ref when it is called, so it reflects a dialog closed after the request was
      // started.
      isShown: () => isOpen.current,
      send: (requestContext) =>
        KIV.getLoggedUser().hideHistory({ hide_history: removal, ...familyOption }, requestContext),
      // Only "made" counts as accepted. After another outcome the parent is not told, so its
      // button is not disabled on that account.
      onOutcomeKnown: ({ state }) => void (state === "made" && onDone()),
      show: ({ state }, alert) => setStep({ name: state === "made" ? "done" : "refused", alert }),
    });
    // Closes the dialog if there is no message, because another alert, the offline dialog or the sign-in page is shown
    // already.
    if (!msg) onClose();
  };

  const isSending = step.name === "sending";
  const isConfirming = step.name === "question";
  // While the request is being sent there is no close handler and no footer button, so the user
  // waits for the outcome. In the other steps closing goes straight to the parent.
  const handleClose = isSending ? undefined : onClose;
  return (
    <UiDialog open label={CONFIRM_LABELS[removal]()} closeButton={false} outClick={false} onClose={handleClose}>
      {isConfirming && (
        <>
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized */}
          <div dangerouslySetInnerHTML={sanitizeHtml(getQuestionText(removal, familyNames.length > 0))} />
          {removal === "partial" && familyNames.length > 0 && (
            <UiCheckbox isTextClickable checked={includesFamily} onClick={() => setIncludesFamily(!includesFamily)}>
              {t("Kiv Privacy Reset Relative Records Checkbox")} ({familyNames.join(", ")})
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
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized */}
            <span dangerouslySetInnerHTML={sanitizeHtml(step.alert.msg ?? "")} />
          </UiNotice>
        </div>
      )}
      <UiDialog.Footer>
        {isConfirming && (
          <>
            <UiButton type="light" onClick={onClose}>
              {t("Cancel")}
            </UiButton>
            <UiButton danger onClick={() => void confirmRemoval()}>
              {CONFIRM_LABELS[removal]()}
            </UiButton>
          </>
        )}
        {(step.name === "done" || step.name === "refused") && <UiButton onClick={onClose}>{t("Ok")}</UiButton>}
      </UiDialog.Footer>
    </UiDialog>
  );
}
