/** Constants that several parts of the app import, besides those in `constants.ts`. */
export const appConstants = {
  // Values of the URL parameter `kivLauncher`: the launcher that has opened the app
  LAUNCHER_WORKING_LIST: "working_list",
  LAUNCHER_VIDEO_CONSULTATION: "video_consultation",
  LAUNCHER_PATIENT_AREA: "patient_area",
  LAUNCHER_CLINIC_APP: "clinic_app",

  AUTH_MODE_SPID: "from_spid",

  /** The value of a service's `kivBookability` if it is requested on the clinic's own form. */
  BOOKABILITY_FORM_REDIRECT: 3,

  // Types of the fields that a clinic adds to a booking
  CUSTOM_FIELD_INPUT: 0,
  CUSTOM_FIELD_TEXTAREA: 1,
  CUSTOM_FIELD_SELECT: 2,
  CUSTOM_FIELD_DATE: 3,
  CUSTOM_FIELD_UPLOAD: 4,
  CUSTOM_FIELD_SURVEY: 5,
  CUSTOM_FIELD_CONSENT: 6,

  /** Tells the survey page that it is inside the app. */
  SURVEY_EMBEDDED: "kiv",
  /** Pixels, for the default text size. */
  DIALOG_MAX_HEIGHT: 600,
} as const;

/** Launchers that have their own close button, so the app shows none. */
export const LAUNCHERS_WITH_OWN_CLOSE_BUTTON: readonly string[] = [
  appConstants.LAUNCHER_PATIENT_AREA,
  appConstants.LAUNCHER_CLINIC_APP,
];
