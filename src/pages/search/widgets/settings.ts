import type { Digits, Flag } from "../../../core/envelope.ts";

/** Minutes after midnight. */
interface PartOfDay {
  start: Digits;
  end: Digits;
}

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** 0 and 2: whoever the patient chooses is taken without looking for free times first. */
    checkAvailabilityType: Digits;
    /** Names the group of a service wherever the service is offered. */
    displayTypologyInSearchWidget: Flag;
    /** Whole numbers: the clinic's notices open in a dialog when a service is chosen. */
    alertNoticesDuringSearch: Flag;
    dayDivision: Partial<Record<"morning" | "afternoon" | "evening", PartOfDay>>;
    /** The search begins with the first day that has free times. */
    enableDynamicStart_date: Flag;
  }
}
