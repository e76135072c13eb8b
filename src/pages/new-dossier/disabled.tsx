/*
 * Shows the page of a closed dossier, with a selector for switching to another user and a card
 * with a lock. `showDisabled` puts it into the main region together with the store of the given
 * user.
 */
import { faLock } from "@fortawesome/free-solid-svg-icons";
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { kitView, UiNotice, useKiv } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { StateCard, useHeaderBack } from "../../shell/components/index.ts";
import { Page } from "./frame.tsx";
import type { NewDossierApp } from "./index.ts";
import { DossierUserSelector } from "./record/user-selector.tsx";

function DossierDisabledPage() {
  const KIV = useKiv();
  useHeaderBack();
  // Either being certified or the external-user setting is enough. If both fail, the warning
  // appears and the card loses its description.
  const isAllowed =
    KIV.getLoggedUser().isUserCertified() || KIV.config.isExternalUserAllowed(KIV, "dossier", "activation");
  return (
    <Page>
      {!isAllowed && <UiNotice type="warning">{t("Kiv No Certified User Dossier Page Banner")}</UiNotice>}
      <DossierUserSelector label={t("Kiv Dossier Activation Select User")} />
      {/* Who still has to prove their identity needs no call. */}
      <StateCard
        icon={faLock}
        title={t("Dossier Disabled Title")}
        text={isAllowed ? t("Dossier Disabled Description") : undefined}
      />
    </Page>
  );
}

/** The clinic keeps this record closed. */
export const showDisabled = (KIV: Kiv, app: NewDossierApp, userid: Id | null | undefined): void => {
  // An undefined id becomes null, so `storeOf` gets one form for "no user".
  KIV.mainRegion.show(kitView(KIV, <DossierDisabledPage />, app.storeOf(userid ?? null)), "never ages");
};
