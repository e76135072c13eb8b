import type { Kiv } from "../../core/kiv.ts";
import type { Flag } from "../../core/platform-data.ts";

export interface ResultOptions {
  /** Shows the button that saves a result to a cloud service. */
  saveOnCloud?: Flag;
  /** Shows the button that sends a result by email. */
  shareView?: Flag;
}

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Seconds until the user can request a new password. */
    retryDownloadPasswordCountdown: number | string;
    /** URL of the clinic's own results page, which replaces this one. */
    customDownloadsLink: string;
  }
}

export const getResultOptions = (KIV: Kiv): ResultOptions => KIV.config.getInstanceConfig("viewOptions") ?? {};
