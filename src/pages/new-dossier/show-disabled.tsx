import { faLock } from "@fortawesome/free-solid-svg-icons";
import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { createKitView, UiNotice, useKiv } from "../../kit/index.ts";
import { EmptyStateCard, useHeaderBackButton } from "../../shell/components/index.ts";
import { t } from "../../translations/translator.ts";
import type { NewDossierApp } from "./index.ts";
import { Page } from "./page-components.tsx";
import { DossierUserSelector } from "./record/user-selector.tsx";

function DossierDisabledPage() {
  const KIV = useKiv();
  useHeaderBackButton();
  const canActivateRecord =
    KIV.getLoggedUser().isUserCertified() || KIV.config.isExternalUserAllowed(KIV, "dossier", "activation");
  return (
    <Page>
      {!canActivateRecord && <UiNotice type="warning">{t("Kiv No Certified User Dossier Page Banner")}</UiNotice>}
      <DossierUserSelector label={t("Kiv Dossier Activation Select User")} />
      {/* The advice to call the clinic is left out if the user only has to verify their identity. */}
      <EmptyStateCard
        icon={faLock}
        title={t("Dossier Disabled Title")}
        text={canActivateRecord ? t("Dossier Disabled Description") : undefined}
      />
    </Page>
  );
}

/** Shows that the clinic has disabled this record, or that the user has to verify their identity first. */
export const showDisabled = (KIV: Kiv, app: NewDossierApp, userid: Id | null | undefined): void => {
  KIV.mainRegion.show(createKitView(KIV, <DossierDisabledPage />, app.getStore(userid ?? null)), "never ages");
};
