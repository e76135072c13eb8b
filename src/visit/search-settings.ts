import type { Digits, Flag } from "../core/envelope.ts";

export interface RetryRule {
  enableRetryClient?: Flag;
  maxRetryClientAttempts?: Digits;
}

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** What the app does when the platform has too much to do. Spelt as the platform does. */
    apiConcurrentTroughputLimit: { search_availabilities?: RetryRule; insert_reservation?: RetryRule };
    searchAvailabilitiesFallback: { enabled?: Flag; behaviour?: Digits };
    defaultDistanceSearchingRadius: Digits;
    reserved_enable: Flag;
    showDeviceConflictsCalendar: Flag;
    displayAvailabilitiesFeedbackSurvey: Flag;
    /** Seconds. */
    displayAvailabilitiesFeedbackSurveyShowTime: Digits;
  }
}
