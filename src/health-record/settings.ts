import type { Flag } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/emptiness.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** The record opens on the list of tags. */
    groupEpisodesByTag: Flag;
    /** Markup of the terms. */
    dossierPrivacyPolicy: string;
    dossierParentsPrivacyPolicy: string;
    showDossierParentsPrivacyPolicy: Flag;
    enableBiometricRecognition: Flag;
    /** Pictures and videos can be saved as well as opened. */
    enableDownloadDocumentButton: Flag;
  }
}

/** A code that is good for one opening protects the record. */
export const getDossierOTPVerification = (KIV: Kiv): boolean => KIV.config.isSettingOn("dossierOTPVerification");
export const getGroupEpisodesByTag = (KIV: Kiv): boolean => KIV.config.isSettingOn("groupEpisodesByTag");
export const getDossierPrivacyPolicy = (KIV: Kiv) => KIV.config.getInstanceConfig("dossierPrivacyPolicy");
export const getDossierParentsPrivacyPolicy = (KIV: Kiv) => KIV.config.getInstanceConfig("dossierParentsPrivacyPolicy");
export const isDossierParentsPrivacyPolicyShown = (KIV: Kiv) =>
  KIV.config.isSettingOn("showDossierParentsPrivacyPolicy");
export const getParentsDossierMode = (KIV: Kiv) => KIV.config.getInstanceConfig("parentsDossierEnabled");
export const isParentsDossierEnabled = (KIV: Kiv): boolean => !empty(getParentsDossierMode(KIV));
/** The relatives' records are brought up to date by hand, with the id of a new result. */
export const isParentsDossierManualUpdate = (KIV: Kiv): boolean => Number(getParentsDossierMode(KIV)) === 2;
export const isBiometricRecognitionEnabled = (KIV: Kiv): boolean =>
  KIV.config.isSettingOn("enableBiometricRecognition");
