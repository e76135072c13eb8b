import type { Flag, NumericValue } from "../platform-data.ts";

export interface SearchWidgetSetting {
  visibility?: Flag;
  order?: NumericValue;
  /** A number above 0 makes the criterion required. */
  default?: NumericValue;
}

type PermissionsByAction = Record<string, { enabled?: Flag } | undefined>;

/**
 * The clinic's settings, with the platform's names. Other files add the settings that only they read by declaring this
 * interface again.
 */
export interface InstanceSettings {
  title: string;
  dateFormat: string;
  timeFormat: NumericValue;
  timeZone: string;
  country: string;
  defaultPrefix: string;
  currencySymbol: string;
  price: Flag;
  defaultLanguage: string;
  special_lang: string;
  disableKivLanguageChoice: Flag;

  isPortal: Flag;
  portal2privacy: Flag;
  allowFamilies: Flag;
  menuVisibility: { mobile?: Flag; desktop?: Flag };
  enableBetaKivPage: { search?: Flag; dossier?: Flag; patients?: Flag };

  loginFirst: Flag;
  kivLoginLandingPage: string;
  validation_required: NumericValue;
  backofficeUsersVcodeEnabled: NumericValue;
  /** Patients enter a one-time code after their password. They can request another one after `resendDelay` seconds. */
  externalUserOTPValidation: { enabled?: Flag; options?: { resendDelay?: NumericValue } };
  externalUserCertification: { enabled?: Flag; services?: Record<string, PermissionsByAction | undefined> };
  trustabilityMinThreshold: NumericValue;
  allowGuestRegistration: Flag;
  notify: Flag;
  idtypes: Record<string, string | undefined>;

  areas: SearchWidgetSetting;
  resources: SearchWidgetSetting;
  insurances: SearchWidgetSetting;
  dates: SearchWidgetSetting;
  times: SearchWidgetSetting;
  kivConfigurationTemplate: string;
  kivSecondConfigurationTemplate: string;
  availabilitiesMergerType: string;
  kivAllowMultipleReservations: Flag;
  activateLocalizationResearch: Flag;
  prescriptionPolicy: {
    kivCode?: NumericValue;
    kivPriority?: NumericValue;
    kivDoctor?: NumericValue;
    kivSummary?: NumericValue;
  };
  kivPriorityOptions: unknown;
  reservationCustomButton: unknown;
  parentsDossierEnabled: NumericValue;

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
  /** Offers the check-in to patients who are near the clinic. */
  doMobileCheckInByLocation: Flag;

  showStreetNumberInAddress: Flag;
  enablesAddressAutocomplete: Flag;
  kivAllowPatientsManagePolicySubscriptions: Flag;
  showResourceLangs: Flag;
  showDoctorReviews: Flag;
  showDoctorTextualReviews: Flag;
  kivShowResourceEmail: Flag;
  /** If this is on, untrusted patients can only send a request to the clinic, unless they can pay online. */
  allowBooking: Flag;
  /** The platform's name for this setting is misspelt. */
  hideAvailabilitesPrice: Flag;
  kivUseNewAvailabilitiesAgendaComponent: Flag;
  showAvailabilitiesCommunication: Flag;
  showPriceTooltip: Flag;
  defaultShowOnlyFutureAppointments: Flag;
  /** Opens the clinic's own form for a request in the app's window instead of a new one. */
  customDeferredReservationTarget: Flag;
}

/** The names of all settings that are either on or off. */
export type BooleanSettingName = {
  [Name in keyof InstanceSettings]: InstanceSettings[Name] extends Flag ? Name : never;
}[keyof InstanceSettings];
