import { GOOGLE_API_KEYS } from "./start/build-settings.ts";

/** The code of the national identity document, such as the Italian tax code. */
export const NATIONAL_DOCUMENT_CODE = 1;

/**
 * Codes and limits, mostly of the platform. Templates and the views of single clinics read them from `KIV.constants`.
 */
export const constants = {
  WIDGET_TYPOLOGY_ACTIVITY: "TypologyActivity",
  WIDGET_AREA: "Area",
  WIDGET_AREA_LOCALIZATION: "AreaLocalization",
  WIDGET_DATE: "Date",
  WIDGET_STATUS_INIT: "INIT",
  WIDGET_STATUS_FILL: "FILL",
  WIDGET_STATUS_EMPTY: "EMPTY",

  // How the search groups free slots (`availabilitiesMergerType`)
  MERGER_TYPE_DEFAULT: "A",
  MERGER_TYPE_RESOURCES: "B",
  MERGER_TYPE_RESOURCES_AREAS: "BD",
  MERGER_TYPE_AREAS: "D",
  MERGER_TYPE_INSURANCES: "C",

  FIELD_INVISIBLE: 0,
  FIELD_VISIBLE: 1,
  FIELD_COMPULSORY: 2,

  AVAILABILITIES_WEEK_NUM_DAYS_TO_SHOW: 7,

  // Values of the clinic's setting `kivConfigurationTemplate`, which selects the search page
  KIV_ACTIVITIES_PROVINCES: "province",
  KIV_RESOURCES_CONFIGURATION: "resource",
  KIV_RESOURCES_LOCALIZATIONSEARCH: "resource_1",
  KIV_RESOURCES_BEFORE_INSURANCES: "resource_2",
  KIV_AREAS_CONFIGURATION: "area",
  KIV_AREAS_LOCALIZATIONSEARCH: "area_1",
  KIV_AREAS_REGIONS: "area_2",
  KIV_AREAS_REGIONS_PROVINCES: "area_2_1",
  KIV_PRESCRIPTION_CONFIGURATION: "prescription",

  // Values of the request parameter `client`
  CLIENT_BROWSER_DESKTOP: "desktop",
  CLIENT_BROWSER_MOBILE: "mobile",
  CLIENT_APP_MOBILE: "app",

  // Reservation states (`is_pending`)
  RES_APPROVED: 0,
  RES_TO_APPROVE: 1,
  RES_USER_CONFIRMED: 2,
  RES_USER_CANCELLED: 3,
  RES_ADMIN_CANCELLED: 4,
  RES_COMPLETED: 5,
  RES_NO_SHOW: 6,

  // Payment states (`payment_status`)
  RES_PENDING_PAYMENT: 0,
  RES_SUBMITTED_PAYMENT: 1,
  RES_VERIFIED_PAYMENT: 2,
  RES_REFUNDED_PAYMENT: 3,
  RES_SUBMITTED_REFUND: 4,
  RES_AUTHORIZED: 5,

  // Where an appointment was booked
  FROM_BACKOFFICE: 2,
  FROM_KIV: 3,
  FROM_APP: 12,

  PAYMENT_MAX_MINUTES_TIMEOUT: 20,

  PAYMENT_METHOD_PAYPAL: "paypal",
  PAYMENT_METHOD_CARTASI: "cartasi",
  PAYMENT_METHOD_TRANSBANK: "transbank",
  PAYMENT_METHOD_REDSYS: "redsys",
  PAYMENT_METHOD_PAYMILL: "paymill",
  PAYMENT_METHOD_BRAINTREE: "braintree",
  PAYMENT_METHOD_BRAINTREE_3D: "braintree-3d",
  PAYMENT_METHOD_INGENICO: "ingenico",
  PAYMENT_METHOD_CONEKTA: "conekta",
  PAYMENT_METHOD_CONEKTA_HOSTED: "conektaHosted",
  PAYMENT_METHOD_CONEKTA_EMBEDDED: "conektaEmbedded",
  PAYMENT_METHOD_ADYEN: "adyen",
  PAYMENT_METHOD_GETNET: "getnet",
  PAYMENT_METHOD_PPPLUS: "ppplus",

  // Payment: reservation or document, whether a payment is required, and offline payment methods
  PAYMENT_RESERVATION: "reservation",
  PAYMENT_DOCUMENT: "document",
  PAYMENT_COMPULSORY: 2,
  PAYMENT_OFF: 0,
  KIV_PAYMENT_MODE_OFFLINE_CREDIT_CARD: 2,
  KIV_PAYMENT_MODE_OFFLINE_WIRE_TRANSFER: 3,
  KIV_PAYMENT_MODE_OFFLINE_CHECK: 4,
  KIV_PAYMENT_MODE_OFFLINE_CASH: 5,
  KIV_PAYMENT_MODE_OFFLINE_OTHER: 6,

  // How well a new patient matches an existing record
  STRONG_MATCHING: "s",
  CONTACT_MATCHING: "c",
  WEAK_MATCHING: "w",
  UNIQUE_MATCHING: "q",

  // User profiles (`is_admin`); a reseller has the same number as `ADMIN`
  EXTERNAL_USER: 0,
  ADMIN: 1,
  SUPER_ADMIN: 2,
  VIEWER: 3,
  OPERATOR: 4,

  LOCAL_STORAGE: "localStorage",
  SESSION_STORAGE: "sessionStorage",

  SECURE_PROTOCOL: "https",
  UNSECURE_PROTOCOL: "http",

  MAX_MULTIPLE_RESERVATIONS: 5,
  MULTIPLE_RESERVATIONS_TARGET_FILTERS: [
    "activityid",
    "activityTitle",
    "activity_legacyid",
    "typologyTitle",
    "typologyid",
    "resourceName",
    "resourceid",
  ],

  // Maximum lengths of address fields
  LIMIT_CP: 10,
  LIMIT_ADDRESS: 255,
  LIMIT_CITY: 40,
  LIMIT_PROVINCE: 255,
  LIMIT_COUNTRY: 20,

  // States of a patient's request to remove data
  HIDE_HISTORY_PARTIAL_REQUESTED: 1,
  HIDE_HISTORY_FULL_REQUESTED: 3,
  HIDE_HISTORY_DOSSIER_REQUESTED: 5,

  APP_STORE_URL: "itms-apps://itunes.apple.com/apps/",
  GOOGLE_PLAY_STORE_URL: "https://play.google.com/store/apps/",

  // Separator between the parts of a description, and the seconds within which the merger of two accounts can be undone
  DESCRIPTION_SEPARATOR: "#####",
  REVERT_HOT_FUSION_USER_CREATION_INTERVAL: 86400,

  NO_CAROUSEL: 0,
  IMAGES_AND_BUTTONS_CAROUSEL: 2,

  SENTRY_INFO_GOOGLEMAP: "KIV_INFO_GOOGLEMAP",
  SENTRY_INFO_TYPOLOGY_ACTIVITY_FILTER: "KIV_INFO_TYPOLOGY_ACTIVITY_FILTER",

  APP_EVENT_ACCESS: 0,
  APP_EVENT_SHOW_RATING: 1,
  APP_EVENT_SHOW_PROFILE: 2,
  APP_EVENT_SHOW_RATING_VOTE: 3,
  APP_EVENT_SHOW_RATING_LATER: 4,
  APP_EVENT_SHOW_RATING_CANCEL: 5,
  APP_EVENT_RESUME_APP: 6,
  APP_EVENT_CLOSE_APP: 7,
  APP_EVENT_HOMEPAGE_CAMPAIGN_SEEN: 8,
  APP_EVENT_HOMEPAGE_CAMPAIGN_CLICKED: 9,
  APP_EVENT_GOOGLE_ANALYTICS_EVENT_SENDING: 10,
  APP_EVENT_GOOGLE_ANALYTICS_EVENT_SENT: 11,

  // Health record: seconds for which a document counts as new, and document types
  NEW_DOCUMENT_DOSSIER_THRESHOLD: 604800,
  DOCUMENT_GENERIC: 3,

  TALK_DOCTOR_STATUS_MESSAGE_OK: 0,
  TALK_DOCTOR_STATUS_MESSAGE_LOADING: 1,
  TALK_DOCTOR_STATUS_MESSAGE_ERROR: 2,

  // Milliseconds until a change has reached all servers of the clinic's own system
  CLUSTER_MAX_DELAY: 2000,

  // Reasons and entities for which `TokenService` requests an access token
  GET_TOKEN_RESERVATIONS_ICS: 3,
  GET_TOKEN_RESERVATIONS_ICS_RESOURCES: 8,
  GET_TOKEN_RESERVATIONS_ICS_RESOURCES_PATH: "Resource",
  GET_TOKEN_DOWNLOAD_YOUR_DOCUMENT: 11,
  GET_TOKEN_ENTITY_DOWNLOAD: "Download",
  GET_TOKEN_GET_INVOICE: 12,
  GET_TOKEN_ENTITY_RESERVATION: "Reservation",
  TOKEN_REASON_PAYMENT_RESERVATION: 21,
  TOKEN_REASON_PAYMENT_DOWNLOAD: 22,
  GET_RESERVATION_CUSTOM_DOCUMENT: 24,

  MEETING_STATUS_STARTED: 1,
  MEETING_STATUS_ENDED: 2,
  MEETING_STATUS_WAITING_FOR_RESOURCE: 3,
  ACTIVITY_NOT_REMOTE: 0,
  ACTIVITY_REMOTE_BASE: 1,
  ACTIVITY_REMOTE_MEETING: 2,

  RESET_PASSWORD_FROM_BACKOFFICE: 1,

  CHECKIN_QR: 0,
  CHECKIN_BARCODE: 1,
  CHECKIN_NUMERIC: 2,

  ENABLED_CANCEL: 0,
  DISABLED_CANCEL: 1,
  DEFERRED_CANCEL: 2,
  RESERVATION_NOT_DEFERRED: 0,

  // Values of `auth_mode`: how a link has signed the user in
  AUTH_MODE_KEZ111: "from_kez111",
  AUTH_MODE_FROM_PAYMENT: "from_payment",

  // Who has written a note about an appointment
  NOTE_OWNER_RESOURCE: 0,
  NOTE_OWNER_OPERATOR: 1,
  NOTE_OWNER_PATIENT: 2,

  // Rejection of requests that the phone app did not send because it is offline
  AJAX_OFFLINE_REJECT: "AJAX_OFFLINE_REJECT",

  // Seconds that a one-time user's session lasts, and seconds before another verification code can be sent
  OTU_SESSION_DURATION: 1200,
  VCODE_MIN_WAITING_TIME_TO_RESEND_VCODE: 20,

  // How the app is included in a site
  KIV_LOCATION_EMBEDDED: "embedded",
  KIV_LOCATION_LAUNCHER: "launcher",
  KIV_LOCATION_STANDALONE: "standalone",

  ...GOOGLE_API_KEYS,

  KIV_UPLOAD_DOCUMENT_ONLINE_MODE: "online",
  KIV_UPLOAD_DOCUMENT_OFFLINE_MODE: "offline",
  KIV_PRIVACY_TYPE_EXTERNAL: 2,

  // The window width in pixels from which the desktop layout is used
  WEB_MEDIA_MIN_WIDTH: 699,
} as const;

export type Constants = typeof constants;
