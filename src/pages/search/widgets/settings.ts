import type { Flag, NumericValue } from "../../../core/platform-data.ts";

/** `start` and `end` are minutes after midnight. */
interface PartOfDay {
  start: NumericValue;
  end: NumericValue;
}

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** With 0 or 2, a location or doctor can be selected without a check for free slots. */
    checkAvailabilityType: NumericValue;
    /** Shows the group of a service together with its title. */
    displayTypologyInSearchWidget: Flag;
    /** Shows the clinic's notices in a dialog when a service is selected. */
    alertNoticesDuringSearch: Flag;
    dayDivision: Partial<Record<"morning" | "afternoon" | "evening", PartOfDay>>;
    /** Starts the search on the first day with free slots. */
    enableDynamicStart_date: Flag;
  }
}
