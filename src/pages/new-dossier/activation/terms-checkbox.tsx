/*
 * Shows the checkbox for the dossier terms. A click on it or on its link does not change the tick
 * but opens a dialog with the terms. The button in that dialog calls `onAccept`, whose result
 * decides whether the tick stays.
 */
import { useState } from "react";
import {
  getDossierParentsPrivacyPolicy,
  getDossierPrivacyPolicy,
  isDossierParentsPrivacyPolicyShown,
  isParentsDossierEnabled,
} from "../../../health-record/settings.ts";
import { UiButton, UiCheckbox, UiDialog, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { SafeMarkup } from "../page-components.tsx";
import { useDossier } from "../store.ts";

interface TermsCheckboxProps {
  isAccepted: boolean;
  /** Resolves with true if the platform has saved the acceptance. */
  onAccept(): Promise<boolean>;
}

/** Opens the terms in a dialog, because patients must see the terms before accepting them. */
export function TermsCheckbox({ isAccepted, onAccept }: TermsCheckboxProps) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  const [isOpen, setIsOpen] = useState(false);
  // `isAccepted` only sets the starting value. A later change of the prop disables the checkbox
  // but does not move the tick.
  const [isChecked, setIsChecked] = useState(isAccepted);

  const isFamilyMember = String(userid) !== String(KIV.getLoggedUserId());
  const hasFamilyTerms =
    isParentsDossierEnabled(KIV) && !empty(isDossierParentsPrivacyPolicyShown(KIV)) && isFamilyMember;
  // The family terms need all three conditions, so a patient who views their own dossier gets the
  // general terms.
  const terms = hasFamilyTerms ? getDossierParentsPrivacyPolicy(KIV) : getDossierPrivacyPolicy(KIV);

  const accept = async () => {
    setIsOpen(false);
    setIsChecked(true);
    // The tick is shown at once and then replaced by the saved result. False removes it and brings
    // the accept button back, so `onAccept` should resolve with false on failure rather than
    // reject.
    setIsChecked(await onAccept());
  };
  const open = () => setIsOpen(true);
  return (
    <div>
      <UiCheckbox checked={isChecked} disabled={isAccepted} onClick={open}>
        {t("Dossier Accept")}{" "}
        <button type="button" className="ui-inline-link" onClick={open}>
          {t("Dossier Accept Link")}
        </button>
      </UiCheckbox>
      <UiDialog
        open={isOpen}
        title={t("Dossier Terms Title")}
        fullScreen={KIV.config.isMobile()}
        outClick={false}
        onClose={() => setIsOpen(false)}
      >
        <div className="qv-health__form">
          <SafeMarkup text={terms ?? ""} />
          {!isChecked && <UiButton onClick={accept}>{t("Dossier Accept Privacy Policy")}</UiButton>}
        </div>
      </UiDialog>
    </div>
  );
}
