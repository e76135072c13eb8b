import { useState } from "react";
import {
  getDossierParentsPrivacyPolicy,
  getDossierPrivacyPolicy,
  isDossierParentsPrivacyPolicyShown,
  isParentsDossierEnabled,
} from "../../../health-record/settings.ts";
import { UiButton, UiCheckbox, UiDialog, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { Markup } from "../frame.tsx";
import { useDossier } from "../store.ts";

interface TermsCheckboxProps {
  isAccepted: boolean;
  /** Resolves with whether the platform has taken note. */
  onAccept(): Promise<boolean>;
}

/** Nobody accepts the terms without having had them before their eyes. */
export function TermsCheckbox({ isAccepted, onAccept }: TermsCheckboxProps) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  const [isOpen, setIsOpen] = useState(false);
  const [isTicked, setIsTicked] = useState(isAccepted);

  const isRelative = String(userid) !== String(KIV.getLoggedUserId());
  const hasOwnTerms = isParentsDossierEnabled(KIV) && !empty(isDossierParentsPrivacyPolicyShown(KIV)) && isRelative;
  const terms = hasOwnTerms ? getDossierParentsPrivacyPolicy(KIV) : getDossierPrivacyPolicy(KIV);

  const accept = async () => {
    setIsOpen(false);
    setIsTicked(true);
    setIsTicked(await onAccept());
  };
  const open = () => setIsOpen(true);
  return (
    <div>
      <UiCheckbox checked={isTicked} disabled={isAccepted} onClick={open}>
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
          <Markup text={terms ?? ""} />
          {!isTicked && <UiButton onClick={accept}>{t("Dossier Accept Privacy Policy")}</UiButton>}
        </div>
      </UiDialog>
    </div>
  );
}
