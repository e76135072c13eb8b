import type { Digits, Flag } from "../envelope.ts";

export interface SearchWidgetSetting {
  visibility?: Flag;
  order?: Digits;
  /** Above 0: the patient has to choose one. */
  default?: Digits;
}

type ServicePermissions = Record<string, { enabled?: Digits } | undefined>;

/**
 * What the clinic has set for its app, by the platform's names. A page adds the settings that only it reads by declaring
 * this interface again for this module.
 */
export interface InstanceSettings {
  title: string;
  dateFormat: string;
  timeFormat: Digits;
  timeZone: string;
  country: string;
  defaultPrefix: string;
  currencySymbol: string;
  price: Flag;
  defaultLanguage: string;
  special_lang: string;
  disableKivLanguageChoice: Flag;

  isPortal: Flag;
  portal2privacy: Digits;
  allowFamilies: Flag;
  menuVisibility: { mobile?: Flag; desktop?: Flag };
  enableBetaKivPage: { search?: Flag; dossier?: Flag; patients?: Flag };

  loginFirst: Digits;
  kivLoginLandingPage: string;
  validation_required: Digits;
  backofficeUsersVcodeEnabled: Digits;
  /** Patients type a code after their password; another one can be had after `resendDelay` seconds. */
  externalUserOTPValidation: { enabled?: Flag; options?: { resendDelay?: Digits } };
  externalUserCertification: { enabled?: Digits; services?: Record<string, ServicePermissions | undefined> };
  trustabilityMinThreshold: Digits;
  allowGuestRegistration: Flag;
  notify: Flag;
  passwordsSent: Digits;
  lastSyncTimestamp: Digits;
  idtypes: Record<string, string | undefined>;

  areas: SearchWidgetSetting;
  resources: SearchWidgetSetting;
  insurances: SearchWidgetSetting;
  dates: SearchWidgetSetting;
  times: SearchWidgetSetting;
  kivConfigurationTemplate: string;
  kivSecondConfigurationTemplate: string;
  availabilitiesMergerType: string;
  kivAllowMultipleReservations: Digits;
  activateLocalizationResearch: Digits;
  prescriptionPolicy: { kivCode?: Digits; kivPriority?: Digits; kivDoctor?: Digits; kivSummary?: Digits };
  kivPriorityOptions: unknown;
  reservationCustomButton: unknown;
  parentsDossierEnabled: Digits;

  wantsRecache: Flag;
  searchReservationsCache: Flag;
  usersDynamicSearchFields: string;
  kivBanner: string;
  kivCustomHeader: string;
  kivCustomBody: string;
  overridechangeSearchBannerUrl: string;
  adminPhone: string;
  adminEmail: string;
  enableAppDownloadBanner: Flag;
  enableAppRating: Flag;
  KivParentLocationsTrackingEnabled: Flag;
}
