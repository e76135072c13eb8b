/*
 * Builds the demo clinic's starting settings and supplies its own texts in English and Italian.
 * Nine objects, grouped by subject, are spread into one record, so the groups exist only here and
 * readers see all keys at one level. Menus and custom fields come from their own modules and are
 * placed under the keys that carry them. Some labels in the settings are also keys of the
 * translation table further down, which ties the two halves together. The text functions compare
 * the language with one exact code and otherwise fall back.
 */
import { customProfileFields, customReservationFields } from "./custom-fields.ts";
import { bottomBar, desktopMenu, mobileMenu } from "./menu.ts";

/**
 * The clinic's settings, which the start response contains as `instance.configs`. Flags are 0 or 1, as a number or a
 * text. The app accepts both.
 */
export type ClinicSettings = Record<string, unknown>;

/**
 * The phone number occurs three times: in adminPhone, in the link and in the visible text of
 * kivContactsDescription. The opening hours in that text are repeated in openingHoursHtml. Change
 * such copies together. whiteKiv is the text "0", which JavaScript treats as true in a plain
 * condition, so flags have to be converted to numbers before they are tested.
 */
const generalSettings: ClinicSettings = {
  title: "Tre Tigli Clinic",
  legacyName: "Tre Tigli",
  dateFormat: "eu",
  timeFormat: 24,
  timeZone: "Europe/Rome",
  country: "IT",
  defaultPrefix: "+39",
  currencySymbol: "€",
  defaultLanguage: "en",
  special_lang: "doctor",
  disableKivLanguageChoice: 0,
  isPortal: 0,
  portal2privacy: 0,
  whiteKiv: "0",
  kiv_buttonBckgnd: "1f6f78",
  adminPhone: "+39 045 555 0100",
  adminEmail: "welcome@tretigli.example",
  kivContactsDescription:
    '<p>Call us on <a href="tel:+390455550100">+39 045 555 0100</a>.</p><p>Our front desk answers Monday to Friday, 8:00 to 19:00, and Saturday until 13:00.</p>',
  appleAppLink: "",
  androidAppLink: "",
  enableAppRating: 0,
  enableAppDownloadBanner: 0,
  typeOfCarousel: 0,
  firstTimeUserCarouselImages: [],
  firstAccessLatestVersionCarouselImages: [],
};

/**
 * The menus are the imported objects themselves, not copies. A change made to them through the
 * settings would also reach everything else that uses the menu module.
 */
const shellSettings: ClinicSettings = {
  menuConfiguration: mobileMenu,
  desktopMenuConfiguration: desktopMenu,
  menuVisibility: { mobile: 1, desktop: 1 },
  kivPatientBottomBar: bottomBar,
  enableBetaKivPage: { search: 0, dossier: 0, patients: 0 },
  personalHealthRecord: 1,
  kivShowHaldenCertificationWidget: { desktop: { enabled: 1 }, mobile: { enabled: 0 }, app: { enabled: 0 } },
  kivBanner: "",
  kivScrollTopOffset: 72,
  letKivIframeBecomeParentOnMobile: 0,
  KivParentLocationsTrackingEnabled: 0,
  wantsRecache: 1,
  searchReservationsCache: 0,
};

/**
 * Features that are switched off keep their options, so a reader still finds values such as the
 * resend delay of 30. The staff password rules are stricter than those for patients: ten
 * characters instead of eight, plus a special character and a reuse limit. keepPrivacyUpToDate
 * inside singleSignOn is independent of the key with the same name in profileSettings, because the
 * two are at different levels.
 */
const signInSettings: ClinicSettings = {
  loginFirst: 0,
  disableLogin: 0,
  kivLoginLandingPage: "",
  allowGuestRegistration: 1,
  notify: 1,
  passwordsSent: 1,
  idnumberKivRegistration: 1,
  legacyAuthenticationFactor: { enabled: 0, placeholder: "Card number" },
  singleSignOn: {
    serviceProvider: {
      saml2: [{ enabled: 1, button: { visibility: { kiv: 1 }, color: "1f6f78", text: "Staff sign-on" } }],
      spid: { enabled: 0, spidIdpAvailable: ["demo-identity"], spidIdpLogos: {} },
    },
    privacyPolicyConfigurations: { keepPrivacyUpToDate: { enabled: 0, minDate: 0 } },
  },
  externalUserOTPValidation: { enabled: 0, options: { resendDelay: 30 } },
  externalUserForgotPasswordOTP: {
    additionalDataToRequest: 0,
    otpOptions: { resendDelayInSeconds: 30, digitsLength: 6 },
  },
  externalUserCertification: { enabled: 0, services: {} },
  validation_required: 1,
  validation_countdown: 1,
  backofficeUsersVcodeEnabled: 0,
  passwordComplexityRules: {
    patient: { min_length: 8, upper: 1, numeric: 1 },
    admin: { min_length: 10, upper: 1, numeric: 1, special: 1, reuse_limit: 3 },
  },
  trustabilityMinThreshold: 0,
  allowBooking: 1,
};

/**
 * The two field policies use the values 0, 1 and 2, so they are not flags, and a test for true or
 * false would lose the difference between 1 and 2. The form for one-time users has its own values:
 * kivEmail is 1 there and 2 in the main policy, and kivIdnumber is 0 instead of 2.
 * kivPrivacySurvey and kivPrivacyPromotion occur both inside userInfoPolicy, as 1, and at the top
 * level, as 0. These are separate settings, so changing one leaves the other as it was.
 */
const profileSettings: ClinicSettings = {
  allowFamilies: 1,
  maxRelativesNum: 5,
  userInfoPolicy: {
    kivName: 2,
    kivSocialName: 0,
    kivLastName: 2,
    kivLastName2: 0,
    kivMobile: 2,
    kivEmail: 2,
    kivLandline: 0,
    kivOtherphone: 0,
    kivSkypeid: 0,
    kivBirthday: 2,
    kivBirthplace: 1,
    kivGender: 2,
    kivSocialGender: 0,
    kivIdnumber: 2,
    kivAddress: 1,
    kivPayment_method: 0,
    kivSubscription: 0,
    kivPrivacyPromotion: 1,
    kivPrivacySurvey: 1,
    kivPrivacyCaregiver: 0,
  },
  // Fields of the form for one-time users.
  ot_userInfoPolicy: {
    kivName: 2,
    kivLastName: 2,
    kivLastName2: 0,
    kivMobile: 2,
    kivEmail: 1,
    kivLandline: 0,
    kivOtherphone: 0,
    kivSkypeid: 0,
    kivBirthday: 2,
    kivBirthplace: 0,
    kivGender: 0,
    kivIdnumber: 0,
    kivAddress: 0,
    kivSubscription: 0,
  },
  customsLoginConfigurations: customProfileFields,
  idtypes: { 1: "Italian tax code", 2: "Identity card", 3: "Passport" },
  showStreetNumberInAddress: "1",
  kivValidateZipCode: 1,
  kivRelativeFollowsParentIdnumberCompulsoriness: 0,
  showCaregiverPrivacyPolicy: 0,
  kivPrivacySurvey: 0,
  kivPrivacyPromotion: 0,
  forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: 1,
  keepPrivacyUpToDate: { enabled: 0, minDate: 0 },
  kivRegistrationAgeLimits: { min: 18, max: 110 },
  enableOblivion: 1,
  enableProfileNotificationSettings: 1,
  enablesAddressAutocomplete: 0,
  usersDynamicSearchFields: "fname,lname,birthday,phone",
  forceKivPatientSearchOnLegacy: 0,
};

/**
 * The templates, insurances and areas equal the "activity" entry of search-entries.ts, so a clinic
 * with these settings begins with that kind of search until beginSearchWith replaces them. The
 * order values 0 to 5 are distinct and give each filter its own place. dayDivision counts minutes
 * from midnight: 420 / 60 is 7:00, 780 is 13:00, 1080 is 18:00 and 1260 is 21:00. Each part ends
 * where the next one starts, so moving a boundary means changing two numbers, or a gap or an
 * overlap appears.
 */
const searchSettings: ClinicSettings = {
  kivConfigurationTemplate: "activity",
  kivSecondConfigurationTemplate: "resource",
  activities: { visibility: 1, order: 0, default: 1 },
  insurances: { visibility: 1, order: 1, default: 0 },
  areas: { visibility: 1, order: 2, default: 0 },
  resources: { visibility: 1, order: 3, default: 0 },
  dates: { visibility: 1, order: 4, default: 0 },
  times: { visibility: 1, order: 5, default: 0 },
  dayDivision: {
    morning: { start: 420, end: 780 },
    afternoon: { start: 780, end: 1080 },
    evening: { start: 1080, end: 1260 },
  },
  availabilitiesMergerType: "A",
  checkAvailabilityType: 1,
  kivAllowMultipleReservations: 0,
  activateLocalizationResearch: 0,
  activateProvincesResearch: 1,
  activateRegionsResearch: 0,
  insurancesGroupedByTags: 0,
  displayTypologyInSearchWidget: 0,
  alertNoticesDuringSearch: 1,
  portalActivityDescriptionEnabled: 1,
  preSelectLastBookedInsurance: 1,
  enableDynamicStart_date: 0,
  price: 1,
  defaultDistanceSearchingRadius: 30,
  searchAvailabilitiesFallback: { enabled: 1, behaviour: 0 },
  displayAvailabilitiesFeedbackSurvey: 0,
  displayAvailabilitiesFeedbackSurveyShowTime: 20,
  showAvailabilitiesCommunication: 0,
  showPriceTooltip: 0,
  showDoctorReviews: 1,
  showDoctorTextualReviews: 1,
  showResourceLangs: 1,
};

/**
 * The two 24-hour limits have different forms: the payment limit is the text "24 hours", while
 * resCancelMinAdvance is the bare number 24. They are independent, so changing one does not move
 * the other. The custom buttons are off and have an empty url, so switching one on takes an
 * address as well as the flag.
 */
const bookingSettings: ClinicSettings = {
  usersReserve: 1,
  reserved_enable: 1,
  apiConcurrentTroughputLimit: {
    search_availabilities: { enableRetryClient: 1, maxRetryClientAttempts: 3 },
    insert_reservation: { enableRetryClient: 1, maxRetryClientAttempts: 3 },
  },
  areasConfigurations: {},
  reservationPaymentPolicy: { patientCancellationIfNotPaidWithin: { enabled: 1, advance: "24 hours" } },
  kivAllowPatientsManagePolicySubscriptions: 0,
  kivUseNewAvailabilitiesAgendaComponent: 1,
  kivInsuranceComparisonMode: 0,
  customsReservationConfigurations: customReservationFields,
  addReservationAdditionalFields: { communicationPhone: 0, communicationEmail: 0 },
  prescriptionPolicy: { kivCode: 0, kivPriority: 0, kivDoctor: 0, kivSummary: 0 },
  kivPriorityOptions: "",
  disableReservationsNotes: 0,
  customDeferredReservationTarget: 0,
  kivAddReservationCallback: "",
  kivAddReservationCallbackTarget: 0,
  allowRescheduling: 1,
  resCancelMinAdvance: 24,
  displayReservationCancelReason: 1,
  kivHideBookAgainButton: 0,
  kivShowReservationPrintButton: 1,
  showWalletPassLink: 0,
  alwaysShowAreaDetails: 0,
  kivPrintPageHideMap: 0,
  reservationCustomButton: { enabled: 0, url: "" },
  reservationCustomButton2: { enabled: 0, url: "" },
  kez111Buttons: { print_reservation: { pay_button: 1, cancel_button: 1, reschedule_button: 1, confirm_button: 1 } },
  onlineReservationPaymentRefund: 1,
  kivShowAddressFieldsInPaymentSummary: "0",
  showCheckinCode: 1,
  checkinCodeType: 2,
  checkinMsgDesktop: "Show this number at the front desk when you arrive.",
  checkinMsgMobile: "Show this number at the front desk when you arrive.",
  doMobileCheckInByLocation: 0,
};

/**
 * The code length of 6 and the resend delay of 30 seconds match those for a forgotten password in
 * signInSettings, but they are separate keys under different names. A change to one has no effect
 * on the other.
 */
const healthRecordSettings: ClinicSettings = {
  viewOptions: { isLoginRequired: 0, shareView: 1, saveOnCloud: 0 },
  dossierOTPVerification: 1,
  otp_length: 6,
  dossierOTPResendDelayInSeconds: 30,
  enableLightDossierActivation: 0,
  parentsDossierEnabled: 1,
  enableDownloadDocumentButton: 1,
  dossierPrivacyPolicy:
    "<p>Your health record shows the reports that our doctors release to you. Only you and the people you choose can read them.</p>",
  retryDownloadPasswordCountdown: 30,
  dossierPatientShowDownloadOnReservation: 1,
  dossierPatientDownloadUploads: { enabled: 1 },
};

/**
 * Providers that are not chosen are empty strings and prescriptionSoftwares is an empty object, so
 * the keys exist even where nothing is set up.
 */
const doctorAppointmentPageSettings: ClinicSettings = {
  defaultMeetingGateway: "demo",
  enableAutoStatusChangeInVideoconsultations: 0,
  patientContactDataVisibility: 1,
  whatsappEnabled: 0,
  pushEnabled: 1,
  enableKivSummonPatientButton: 1,
  defaultPrescriptionProvider: "",
  defaultEhrProvider: "",
  prescriptionSoftwares: {},
  importPrescriptionsOnDossier: 1,
  resourceCustomButton: { enabled: 0, url: "", label: "" },
};

/**
 * Each widget has a distinct position from 1 to 4, so a new one needs a free number or the others
 * have to move. Colours are written without a leading "#". The "Reason" label and its values are
 * also keys of clinicTranslations, so rewording one here without renaming its key there loses the
 * Italian text.
 */
const homeSettings: ClinicSettings = {
  kivHomeConfigs: {
    widgets: {
      search: { position: 1, enabled: 1 },
      next_appointments: { position: 2, enabled: 1 },
      new_dossier_document_available: { position: 3, enabled: 1 },
      campaings: { position: 4, enabled: 1 },
    },
    logo_alignment: "left",
    greeting_message_color: "ffffff",
    widget_titles_color: "17323a",
    links_color: "1f6f78",
    selected_background: "solid_background",
    solid_background: "1f6f78",
  },
  addMoreInfoOnSupportRequest: {
    dropdown: [
      { enabled: 1, label: "Reason", values: ["My appointment", "A bill", "The app", "Something else"] },
      { enabled: 0, label: "Clinic", values: ["Verona", "Padova"] },
    ],
  },
  talkToDoctorResourceMaxDaysNumOfAvailability: 30,
};

/**
 * Spreading is shallow and the last group wins: if two groups had the same top-level key, the
 * later value would replace the earlier one whole, without merging nested objects. Nested objects
 * are still shared with the group constants. Code that changes settings, as beginSearchWith does,
 * therefore needs its own deep copy, or the changes would remain in these starting values.
 */
export const initialSettings: ClinicSettings = {
  ...generalSettings,
  ...shellSettings,
  ...signInSettings,
  ...profileSettings,
  ...searchSettings,
  ...bookingSettings,
  ...healthRecordSettings,
  ...doctorAppointmentPageSettings,
  ...homeSettings,
};

/**
 * getLanguages returns this very object for every default language except "pt_BR", for which it
 * builds a new one with three entries. Callers must not add to the result, or the addition would
 * appear in later calls.
 */
const languages = { en: "English", it: "Italiano" };

/** Returns the languages of the app. A clinic in Brazil also offers Portuguese, for which the app has no texts. */
export const getLanguages = (defaultLanguage: string): Record<string, string> =>
  defaultLanguage === "pt_BR" ? { ...languages, pt_BR: "Português" } : languages;

/**
 * These hours are also written out in kivContactsDescription, in English only.
 */
const openingHoursHtml = {
  en: "<p>Monday to Friday 8:00–19:00<br>Saturday 8:00–13:00</p>",
  it: "<p>Lunedì–venerdì 8:00–19:00<br>Sabato 8:00–13:00</p>",
};

/**
 * Only the exact code "it" selects Italian. Any other value, such as "pt_BR" or an empty string,
 * gets the English text instead of failing.
 */
export const getOpeningHoursHtml = (lang: string): string =>
  lang === "it" ? openingHoursHtml.it : openingHoursHtml.en;

/** Translations of the clinic's own texts, by the keys in its settings and records. */
const clinicTranslations: Record<string, { en: string; it: string }> = {
  "Italian tax code": { en: "Italian tax code", it: "Codice fiscale" },
  "Identity card": { en: "Identity card", it: "Carta d'identità" },
  Passport: { en: "Passport", it: "Passaporto" },
  min_length: { en: "at least %{0} characters", it: "almeno %{0} caratteri" },
  "Family doctor": { en: "Family doctor", it: "Medico di base" },
  "First visit": { en: "First visit", it: "Prima visita" },
  "Medicines and allergies": { en: "Medicines and allergies", it: "Farmaci e allergie" },
  Referral: { en: "Referral", it: "Impegnativa" },
  "Pain questionnaire": { en: "Pain questionnaire", it: "Questionnario sul dolore" },
  ava_feedback_question: { en: "Did you find a time that suits you?", it: "Ha trovato un orario adatto?" },
  ava_kiv_choice_1_1: { en: "Yes", it: "Sì" },
  ava_kiv_choice_1_2: { en: "Yes, but later than I hoped", it: "Sì, ma più tardi di quanto speravo" },
  ava_kiv_choice_1_3: { en: "No", it: "No" },
  ava_feedback_reason: { en: "What were you looking for?", it: "Che cosa cercava?" },
  Reason: { en: "Reason", it: "Motivo" },
  "My appointment": { en: "My appointment", it: "Il mio appuntamento" },
  "A bill": { en: "A bill", it: "Una fattura" },
  "The app": { en: "The app", it: "L'app" },
  "Something else": { en: "Something else", it: "Altro" },
  "Medical report": { en: "Medical report", it: "Referto" },
  Invoice: { en: "Invoice", it: "Fattura" },
  "Diagnostic image": { en: "Picture", it: "Immagine" },
  "Other document": { en: "Document", it: "Documento" },
  Prescription: { en: "Prescription", it: "Ricetta" },
  Appointment: { en: "Appointment", it: "Appuntamento" },
  "Test result": { en: "Test result", it: "Risultato" },
  Examination: { en: "Examination", it: "Esame" },
  "Stay at the clinic": { en: "Stay at the clinic", it: "Ricovero" },
  "Advice by email": { en: "Advice by email", it: "Consiglio per email" },
  "Video visit": { en: "Video visit", it: "Visita video" },
  "Fasting confirmed": { en: "Fasting confirmed", it: "Digiuno confermato" },
};

/**
 * Flattens the table to one text per key, in a new object for each call. Placeholders are left in
 * place: for "it", min_length gives "almeno %{0} caratteri", and the number has to be filled in
 * later. The key is not always the English wording, since "Diagnostic image" reads "Picture" in
 * English, so look texts up by key even for English. As above, languages other than "it" get
 * English.
 */
export const getClinicTranslations = (lang: string): Record<string, string> =>
  Object.fromEntries(
    Object.entries(clinicTranslations).map(([key, wording]) => [key, lang === "it" ? wording.it : wording.en]),
  );
