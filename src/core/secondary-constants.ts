/** Names that several pages must spell alike, besides the codes of the platform. */
export const secondaryConstants = {
  // Values of the page query's `kivLauncher`: who opened the app inside its own page
  LAUNCHER_WORKING_LIST: "working_list",
  LAUNCHER_VIDEO_CONSULTATION: "video_consultation",
  LAUNCHER_PATIENT_AREA: "patient_area",
  LAUNCHER_CLINIC_APP: "clinic_app",

  AUTH_MODE_SPID: "from_spid",

  /** `kivBookability` of a service that is asked for on the clinic's own form. */
  BOOKABILITY_FORM_REDIRECT: 3,

  // Kinds of the questions that a clinic adds to a booking
  CUSTOM_FIELD_INPUT: 0,
  CUSTOM_FIELD_TEXTAREA: 1,
  CUSTOM_FIELD_SELECT: 2,
  CUSTOM_FIELD_DATE: 3,
  CUSTOM_FIELD_UPLOAD: 4,
  CUSTOM_FIELD_SURVEY: 5,
  CUSTOM_FIELD_CONSENT: 6,

  /** Tells the survey page that it is shown inside the app. */
  SURVEY_EMBEDDED: "kiv",
  /** Pixels, with letters of the usual size. */
  DIALOG_MAX_HEIGHT: 600,
} as const;

/** Launchers whose page has a close control of its own, so that the app adds none. */
export const launchersWithOwnClose: readonly string[] = [
  secondaryConstants.LAUNCHER_PATIENT_AREA,
  secondaryConstants.LAUNCHER_CLINIC_APP,
];
