import type { Digits, Flag } from "../envelope.ts";

export interface SearchWidgetSetting {
  visibility?: Flag;
  order?: Digits;
  /** Above 0: the patient has to choose one. */
  default?: Digits;
}

type ServicePermissions = Record<string, { enabled?: Flag } | undefined>;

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
  portal2privacy: Flag;
  allowFamilies: Flag;
  menuVisibility: { mobile?: Flag; desktop?: Flag };
  enableBetaKivPage: { search?: Flag; dossier?: Flag; patients?: Flag };

  loginFirst: Flag;
  kivLoginLandingPage: string;
  validation_required: Digits;
  backofficeUsersVcodeEnabled: Digits;
  /** Patients type a code after their password; another one can be had after `resendDelay` seconds. */
  externalUserOTPValidation: { enabled?: Flag; options?: { resendDelay?: Digits } };
  externalUserCertification: { enabled?: Flag; services?: Record<string, ServicePermissions | undefined> };
  trustabilityMinThreshold: Digits;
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
  /** Patients are offered to check in when they come near the clinic. */
  doMobileCheckInByLocation: Flag;

  showStreetNumberInAddress: Flag;
  enablesAddressAutocomplete: Flag;
  kivAllowPatientsManagePolicySubscriptions: Flag;
  showResourceLangs: Flag;
  showDoctorReviews: Flag;
  showDoctorTextualReviews: Flag;
  kivShowResourceEmail: Flag;
  /** Patients whom the clinic does not trust to book send it a request. */
  allowBooking: Flag;
  /** Spelt as the platform does. */
  hideAvailabilitesPrice: Flag;
  kivUseNewAvailabilitiesAgendaComponent: Flag;
  showAvailabilitiesCommunication: Flag;
  showPriceTooltip: Flag;
  defaultShowOnlyFutureAppointments: Flag;
  /** The clinic's own page for requests takes the place of the app. */
  customDeferredReservationTarget: Flag;
}

/** The settings that are on or off and nothing else. */
export type SwitchName = {
  [Name in keyof InstanceSettings]: InstanceSettings[Name] extends Flag ? Name : never;
}[keyof InstanceSettings];
