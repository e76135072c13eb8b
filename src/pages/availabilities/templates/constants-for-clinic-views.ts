/** Constants that the app itself does not use. The views of single clinics read them from `KIV.constants`. */
export const constantsForClinicViews = {
  WIDGET_INSURANCE: "Insurance",
  WIDGET_RESOURCE: "Resource",
  WIDGET_TIME: "Time",
  WIDGET_PROVINCE: "Province",

  SECONDS_IN_A_DAY: 86400,

  AVAILABILITIES_WEEK_MAX_RESULTS_PER_DAY: 7,
  AVAILABILITIES_WEEK_MAX_RESULTS_PER_DAY_MOBILE: 3,
  AVAILABILITIES_WEEK_MAX_RESULTS_TO_SHOW: 3,

  // Values of the setting `kivConfigurationTemplate`, which selects the clinic's search page
  KIV_ACTIVITIES_CONFIGURATION: "activity",
  KIV_ACTIVITIES_REGIONS: "activity_2",
  KIV_ACTIVITIES_REGIONS_PROVINCES: "activity_2_1",

  CLIENT_BROWSER_TABLET: "tablet",
  CLIENT_APP_TABLET: "app_tablet",

  PASSWORD_SEND_TOLERANCE: 100,
  MESSAGES_ENABLED: 1,
  PASSWORD_SINCRO_OFF_SEND_TOLERANCE: 4147200,

  PAYPAL_STANDARD: "standard",
  PAYPAL_PRO: "pro",

  PAYMENT_ITEM_RESERVATION: "reservation",
  PAYMENT_ITEM_CREDITS: "credits",
  PAYMENT_ITEM_DOWNLOAD: "download",
  PAYMENT_ITEM_REQUEST: "request",
  PAYMENT_LINK: "payment_link",
  PAYMENT_REQUEST: "request",
  PAYMENT_OPTIONAL: 1,
  DOCUMENT_VERIFIED_PAYMENT: 2,

  ORDER_WAY_ASC: "ASC",
  ORDER_WAY_DESC: "DESC",

  // Match codes of the check for duplicate patients
  STRONG_PARENT_MATCHING: "sp",
  CONTACT_COMPULSORY_MATCHING: "cc",
  LOGIN_MATCHING: "l",

  // Values of `is_admin`. A reseller has an administrator's rights.
  HIDDEN_USER: 5,
  CAMPAIGN_USER: 6,
  RESELLER: 1,

  COOKIE_STORAGE: "cookie",

  ELECTRONIC_PRESCRIPTION: 0,
  CLASSIC_PRESCRIPTION: 1,

  // Values of the setting `special_lang`. These types of clinics have their own translation files.
  DOCTOR_SPECIAL_LANG: "doctor",
  BEAUTY_SPECIAL_LANG: "beauty",
  COMPANY_SPECIAL_LANG: "company",

  // Processed requests to remove past appointments, the account or the health record
  HIDE_HISTORY_PARTIAL_PROCESSED: 2,
  HIDE_HISTORY_FULL_PROCESSED: 4,
  HIDE_HISTORY_DOSSIER_PROCESSED: 6,

  INPUT_FIELD_DATE_DDMMYYYY: 0,
  INPUT_FIELD_DATE_MMYYYY: 1,
  INPUT_FIELD_DATE_YYYY: 2,

  MIN_PASSWORD_LENGTH: 8,

  IMAGES_CAROUSEL: 1,

  // Categories of breadcrumbs in crash reports
  SENTRY_INFO_VIEW_SUMMARY: "KIV_VIEW_SUMMARY",
  SENTRY_INFO_CLICK_BOOK_FROM_SUMMARY: "KIV_CLICK_BOOK_FROM_SUMMARY",
  SENTRY_INFO_CLICK_PAY_FROM_SUMMARY: "KIV_CLICK_PAY_FROM_SUMMARY",
  SENTRY_INFO_BACK_FROM_SUMMARY: "KIV_BACK_FROM_SUMMARY",
  SENTRY_INFO_ADD_PARENT_FROM_SUMMARY: "KIV_ADD_PARENT_FROM_SUMMARY",
  SENTRY_INFO_ADD_PAYMENT_FROM_SUMMARY: "KIV_ADD_PAYMENT_FROM_SUMMARY",
  SENTRY_INFO_DO_LOGIN: "KIV_DO_LOGIN",
  SENTRY_INFO_CHANGED_KEYS: "CHANGED_KEYS",

  // Document types in the health record
  DOCUMENT_MEDICAL_REPORT: 0,
  DOCUMENT_INVOICE: 1,
  DOCUMENT_DIAGNOSTIC_IMAGE: 2,
  DOCUMENT_PRESCRIPTION: 4,

  // `SURVEY_SHOW_TIME` is in milliseconds.
  SURVEY_TYPE_TEXT_BOX: 2,
  SURVEY_TYPE_RADIO: 4,
  SURVEY_AVAILABILITIES_KIV_NAME: "ava_kiv_satisfaction",
  SURVEY_AVAILABILITIES_QUESTION_CHOICE_1: "ava_kiv_choice_1",
  SURVEY_AVAILABILITIES_QUESTION_TEXT_1: "ava_kiv_text_1",
  SURVEY_SHOW_TIME: 60000,

  MEETING_STATUS_NOT_STARTED: 0,

  REGISTRATION_FROM_IVR: 3,

  CONTENT_TYPE_BINARY: "application/octet-stream",
  CONTENT_TYPE_APPLICATION_PDF: "application/pdf",
  CONTENT_TYPE_APPLICATION_PS: "application/postscript",
  CONTENT_TYPE_APPLICATION_P7M: "application/pkcs7-mime",
  CONTENT_TYPE_APPLICATION_X_P7M: "application/x-pkcs7-mime",
  CONTENT_TYPE_APPLICATION_WORD: "application/msword",
  CONTENT_TYPE_APPLICATION_ZIP: "application/zip",
  CONTENT_TYPE_IMAGE_JPG: "image/jpeg",
  CONTENT_TYPE_IMAGE_PNG: "image/png",
  CONTENT_TYPE_IMAGE_TIFF: "image/tiff",
  CONTENT_TYPE_IMAGE_BMP: "image/bmp",
  CONTENT_TYPE_MP4: "video/mp4",
};
