import { type ReactNode, useEffect, useState } from "react";
import { usesNewerPage } from "../../../core/config/front-ends.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { isDossierBiometricsActive, requireDossierAuth } from "../../../core/session/dossier-auth.ts";
import { getDossierOTPVerification } from "../../../health-record/settings.ts";
import { kitView, UiCheckbox, useKiv } from "../../../kit/index.ts";
import { useChanges, useOwnDetails } from "../../../kit/use-changes.ts";
import { t } from "../../../phrases/translator.ts";
import { healthRecordUser } from "../../../records/health-record-user.ts";
import { useHeaderBack, WayBack } from "../../../shell/components/index.ts";
import { rereadOwnDetails } from "../../../shell/own-details.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { FormPart } from "../form/section.tsx";
import type { Screen } from "../screen.ts";
import { ChannelSwitches } from "./channels.tsx";
import { Consents, hasChoice } from "./consents.tsx";
import { canRequest, type Removal } from "./removal.ts";
import { RemovalDialog } from "./removal-dialog.tsx";
import "../form/profile-form.css";
import "./advanced-options.css";

const Part = ({ title, about, children }: { title: string; about?: string; children: ReactNode }) => (
  <FormPart title={title}>
    <div className="qv-profile__field--wide qv-privacy-page__part">
      {about && <p>{about}</p>}
      {children}
    </div>
  </FormPart>
);

/** Only the phone app knows its owner's face or finger. */
const offersBiometrics = (KIV: Kiv) =>
  usesNewerPage(KIV, "dossier") &&
  isMobileApp(true) &&
  getDossierOTPVerification(KIV) &&
  KIV.config.isSettingOn("enableBiometricRecognition");

function Biometrics() {
  const KIV = useKiv();
  const [isActive, setActive] = useState(() => isDossierBiometricsActive(KIV));
  return (
    <Part title={t("Kiv Privacy Dossier Title")} about={t("Kiv Privacy Dossier Desc")}>
      <UiCheckbox
        ticksByText
        checked={isActive}
        onClick={() => {
          requireDossierAuth(KIV);
          setActive(isDossierBiometricsActive(KIV));
        }}
      >
        {t("Kiv Privacy Dossier Checkbox Text")}
      </UiCheckbox>
    </Part>
  );
}

function Removals() {
  const KIV = useKiv();
  const [open, setOpen] = useState<Removal>();
  const [done, setDone] = useState<Removal[]>([]);
  const user = healthRecordUser(KIV);
  const hide_history = user.get("hide_history");
  const isRecordActive = user.isDossierActive(KIV.getLoggedUserId());
  const button = (removal: Removal, label: string) => (
    <button
      type="button"
      id={`hide_history_${removal}`}
      className="qv-button qv-button--danger qv-button--quiet"
      disabled={done.includes(removal) || !canRequest(removal, hide_history, isRecordActive)}
      onClick={() => setOpen(removal)}
    >
      {label}
    </button>
  );
  return (
    <>
      {KIV.config.isSettingOn("personalHealthRecord") && (
        <Part title={t("Menu Dossier")} about={t("Kiv Privacy Dossier")}>
          {button("dossier", isRecordActive ? t("Kiv Privacy Dossier Disable") : t("Kiv Privacy Dossier Deactivated"))}
        </Part>
      )}
      <Part title={t("Kiv Privacy Remove Appointments Title")} about={t("Kiv Privacy Remove Appointments Description")}>
        {button("partial", t("Kiv Privacy Remove Appointments Button"))}
      </Part>
      <Part title={t("Kiv Privacy Remove Account Title")} about={t("Kiv Privacy Remove Account Description")}>
        {button("full", t("Kiv Privacy Remove Account Button"))}
      </Part>
      {open && (
        <RemovalDialog
          removal={open}
          onClose={() => setOpen(undefined)}
          onDone={() => setDone((before) => [...before, open])}
        />
      )}
    </>
  );
}

function AdvancedOptions() {
  const KIV = useKiv();
  const user = KIV.getLoggedUserData() ?? {};
  useOwnDetails();
  // An answer that was unknown may be known now.
  useChanges();
  // Another window may have changed them; the ways of reaching a person are saved together, so that an old one would
  // come back.
  useEffect(() => void rereadOwnDetails(KIV).catch(KIV.log), [KIV]);
  // Where the clinic hides the profile, this page stands alone.
  const hasProfile = KIV.canNavigateToPage("profile", "profile/edit");
  const goBack = () => KIV.trigger("profile:edit");
  useHeaderBack(hasProfile ? goBack : undefined);
  return (
    <div className="qv-page-stack">
      {hasProfile && <WayBack onClick={goBack}>{t("Back To Profile")}</WayBack>}
      <div className="qv-card qv-profile">
        <h1 className="qv-card__title">{t("Kiv Profile Privacy")}</h1>
        <Part
          title={t("Kiv Privacy Communication Policy Title")}
          about={hasChoice(KIV, user) ? t("Kiv Privacy Communication Policy Desc") : undefined}
        >
          <Consents user={user} />
        </Part>
        {KIV.config.isSettingOn("enableProfileNotificationSettings") && (
          <Part title={t("Kiv Notifications Settings")} about={t("Kiv Choose Media")}>
            <ChannelSwitches user={user} />
          </Part>
        )}
        {offersBiometrics(KIV) && <Biometrics />}
        {KIV.config.isSettingOn("enableOblivion") && <Removals />}
      </div>
    </div>
  );
}

/** Each answer on this page is saved as it is given. */
export const advancedOptions: Screen<void> = (KIV) => [kitView(KIV, <AdvancedOptions />), "by its parts"];
