import type { Kiv } from "../core/kiv.ts";
import type { Flag } from "../core/platform-data.ts";
import { empty } from "../utilities/emptiness.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** The health record opens with the list of tags. */
    groupEpisodesByTag: Flag;
    /** HTML of the terms. */
    dossierPrivacyPolicy: string;
    dossierParentsPrivacyPolicy: string;
    showDossierParentsPrivacyPolicy: Flag;
    enableBiometricRecognition: Flag;
    /** Documents such as images and videos can be downloaded as well as opened. */
    enableDownloadDocumentButton: Flag;
  }
}

/** Whether a one-time code protects the health record. */
export const getDossierOTPVerification = (KIV: Kiv): boolean => KIV.config.isSettingOn("dossierOTPVerification");
export const getGroupEpisodesByTag = (KIV: Kiv): boolean => KIV.config.isSettingOn("groupEpisodesByTag");
export const getDossierPrivacyPolicy = (KIV: Kiv) => KIV.config.getInstanceConfig("dossierPrivacyPolicy");
export const getDossierParentsPrivacyPolicy = (KIV: Kiv) => KIV.config.getInstanceConfig("dossierParentsPrivacyPolicy");
export const isDossierParentsPrivacyPolicyShown = (KIV: Kiv) =>
  KIV.config.isSettingOn("showDossierParentsPrivacyPolicy");
export const getParentsDossierMode = (KIV: Kiv) => KIV.config.getInstanceConfig("parentsDossierEnabled");
export const isParentsDossierEnabled = (KIV: Kiv): boolean => !empty(getParentsDossierMode(KIV));
/** Whether users update the records of family members themselves, by entering the id of a new result. */
export const isParentsDossierManualUpdate = (KIV: Kiv): boolean => Number(getParentsDossierMode(KIV)) === 2;
export const isBiometricRecognitionEnabled = (KIV: Kiv): boolean =>
  KIV.config.isSettingOn("enableBiometricRecognition");
