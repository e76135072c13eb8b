import type { Flag, NumericValue } from "../core/platform-data.ts";

export interface RetryRule {
  enableRetryClient?: Flag;
  maxRetryClientAttempts?: NumericValue;
}

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /**
     * Whether and how often the app retries when the platform is overloaded. The platform expects this misspelled name.
     */
    apiConcurrentTroughputLimit: { search_availabilities?: RetryRule; insert_reservation?: RetryRule };
    searchAvailabilitiesFallback: { enabled?: Flag; behaviour?: NumericValue };
    defaultDistanceSearchingRadius: NumericValue;
    reserved_enable: Flag;
    showDeviceConflictsCalendar: Flag;
    displayAvailabilitiesFeedbackSurvey: Flag;
    /** In seconds. */
    displayAvailabilitiesFeedbackSurveyShowTime: NumericValue;
  }
}
