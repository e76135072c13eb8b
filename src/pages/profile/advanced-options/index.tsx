/*
 * Builds the page where signed-in users manage consents, contact channels, biometric protection of
 * the health record and removal requests. Settings decide which sections appear; the consents are
 * always there. The page reads the user data on each render and passes them down to the consent
 * and channel parts, which save on their own. Removal works differently: a button only opens a
 * dialog, and the request is sent after confirmation there. The accepted removals are kept in the
 * section's state so that their buttons stay disabled.
 */
import { type ReactNode, useEffect, useState } from "react";
import { usesNewerPage } from "../../../core/config/newer-pages.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { isDossierBiometricsActive, requireDossierAuth } from "../../../core/session/dossier-auth.ts";
import { getDossierOTPVerification } from "../../../health-record/settings.ts";
import { createKitView, UiCheckbox, useKiv } from "../../../kit/index.ts";
import { useRerenderOnFamilyChange, useRerenderOnPendingChange } from "../../../kit/use-rerender.ts";
import { getLoggedHealthRecordUser } from "../../../records/health-record-user.ts";
import { PageBackButton, useHeaderBackButton } from "../../../shell/components/index.ts";
import { refreshUserDetails } from "../../../shell/refresh-user-details.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { FieldGroup } from "../form/field-group.tsx";
import type { CreateScreen } from "../open-screen.ts";
import { ChannelSwitches } from "./channel-switches.tsx";
import { Consents, hasRevocableConsent } from "./consents.tsx";
import { RemovalDialog } from "./removal-dialog.tsx";
import { canRequestRemoval, type RemovalType } from "./removal-request.ts";
import "../form/profile-form.css";
import "./advanced-options.css";

const OptionsSection = ({
  title,
  description,
  children,
}: {
  title: string;
  description?: string;
  children: ReactNode;
}) => (
  <FieldGroup title={title}>
    <div className="qv-profile__field--wide qv-privacy-page__part">
      {description && <p>{description}</p>}
      {children}
    </div>
  </FieldGroup>
);

/**
 * Whether the user can protect the health record by face or fingerprint recognition, which only the phone app offers.
 */
const canUseDossierBiometrics = (KIV: Kiv) =>
  usesNewerPage(KIV, "dossier") &&
  isMobileApp(true) &&
  getDossierOTPVerification(KIV) &&
  KIV.config.isSettingOn("enableBiometricRecognition");

function DossierBiometricsSection() {
  const KIV = useKiv();
  // The function form reads the setting once, when the section is mounted. Later renders use the
  // state, which only the click handler below updates.
  const [isActive, setIsActive] = useState(() => isDossierBiometricsActive(KIV));
  return (
    <OptionsSection title={t("Kiv Privacy Dossier Title")} description={t("Kiv Privacy Dossier Desc")}>
      <UiCheckbox
        isTextClickable
        checked={isActive}
        onClick={() => {
          requireDossierAuth(KIV);
          // Reads the setting back instead of inverting isActive, so the tick shows what
          // isDossierBiometricsActive reports after the call.
          setIsActive(isDossierBiometricsActive(KIV));
        }}
      >
        {t("Kiv Privacy Dossier Checkbox Text")}
      </UiCheckbox>
    </OptionsSection>
  );
}

/**
 * Offers up to three removals that share one dialog. At most one removal is open at a time, and
 * openRemoval tells the dialog which one.
 */
function RemovalSections() {
  const KIV = useKiv();
  const [openRemoval, setOpenRemoval] = useState<RemovalType>();
  // Holds the removals accepted since this section was mounted. They disable their buttons even if
  // hide_history still has its earlier value at the next render.
  const [requestedRemovals, setRequestedRemovals] = useState<RemovalType[]>([]);
  const user = getLoggedHealthRecordUser(KIV);
  const hide_history = user.get("hide_history");
  const isRecordActive = user.isDossierActive(KIV.getLoggedUserId());
  // A button is disabled by an acceptance in this section or by the earlier request in
  // hide_history. For example, if hide_history holds the partial request code, the "dossier" and
  // "partial" buttons are disabled while "full" stays available. With the full request code, all
  // three are disabled.
  const renderButton = (removal: RemovalType, label: string) => (
    <button
      type="button"
      id={`hide_history_${removal}`}
      className="qv-button qv-button--danger qv-button--quiet"
      disabled={requestedRemovals.includes(removal) || !canRequestRemoval(removal, hide_history, isRecordActive)}
      onClick={() => setOpenRemoval(removal)}
    >
      {label}
    </button>
  );
  // The dialog is mounted only while openRemoval is set, so each opening starts again at the
  // question with the family box unticked. onDone does not close it: the success message stays
  // until the user confirms it.
  return (
    <>
      {KIV.config.isSettingOn("personalHealthRecord") && (
        <OptionsSection title={t("Menu Dossier")} description={t("Kiv Privacy Dossier")}>
          {renderButton(
            "dossier",
            isRecordActive ? t("Kiv Privacy Dossier Disable") : t("Kiv Privacy Dossier Deactivated"),
          )}
        </OptionsSection>
      )}
      <OptionsSection
        title={t("Kiv Privacy Remove Appointments Title")}
        description={t("Kiv Privacy Remove Appointments Description")}
      >
        {renderButton("partial", t("Kiv Privacy Remove Appointments Button"))}
      </OptionsSection>
      <OptionsSection
        title={t("Kiv Privacy Remove Account Title")}
        description={t("Kiv Privacy Remove Account Description")}
      >
        {renderButton("full", t("Kiv Privacy Remove Account Button"))}
      </OptionsSection>
      {openRemoval && (
        <RemovalDialog
          removal={openRemoval}
          onClose={() => setOpenRemoval(undefined)}
          onDone={() => setRequestedRemovals((previousRemovals) => [...previousRemovals, openRemoval])}
        />
      )}
    </>
  );
}

function AdvancedOptions() {
  const KIV = useKiv();
  // Falls back to an empty object if there are no user data. The page then still renders, with the
  // consents shown as not given.
  const user = KIV.getLoggedUserData() ?? {};
  useRerenderOnFamilyChange();
  useRerenderOnPendingChange();
  // Fetches the user's data again, because another window may have changed them. All channels are saved together, so an
  // outdated one would overwrite the new value.
  useEffect(() => void refreshUserDetails(KIV).catch(KIV.log), [KIV]);
  // Shows no back button if the user cannot open the profile page.
  const hasProfile = KIV.canNavigateToPage("profile", "profile/edit");
  // The header button and the button on the page share this handler, so both lead to the same
  // place.
  const goBack = () => KIV.trigger("profile:edit");
  useHeaderBackButton(hasProfile ? goBack : undefined);
  return (
    <div className="qv-page-stack">
      {hasProfile && <PageBackButton onClick={goBack}>{t("Back To Profile")}</PageBackButton>}
      <div className="qv-card qv-profile">
        <h1 className="qv-card__title">{t("Kiv Profile Privacy")}</h1>
        <OptionsSection
          title={t("Kiv Privacy Communication Policy Title")}
          description={hasRevocableConsent(KIV, user) ? t("Kiv Privacy Communication Policy Desc") : undefined}
        >
          <Consents user={user} />
        </OptionsSection>
        {KIV.config.isSettingOn("enableProfileNotificationSettings") && (
          <OptionsSection title={t("Kiv Notifications Settings")} description={t("Kiv Choose Media")}>
            <ChannelSwitches user={user} />
          </OptionsSection>
        )}
        {canUseDossierBiometrics(KIV) && <DossierBiometricsSection />}
        {KIV.config.isSettingOn("enableOblivion") && <RemovalSections />}
      </div>
    </div>
  );
}

/** The page for consents, channels and data removal. Each change is saved at once. */
export const advancedOptions: CreateScreen<void> = (KIV) => [createKitView(KIV, <AdvancedOptions />), "by its parts"];
