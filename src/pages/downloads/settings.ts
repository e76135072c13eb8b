import type { Flag } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";

export interface ResultOptions {
  /** Offers the outside file service. */
  saveOnCloud?: Flag;
  /** Offers to send a result by e-mail. */
  shareView?: Flag;
}

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Seconds until a new password can be asked for. */
    retryDownloadPasswordCountdown: number | string;
    /** Address of the clinic's own page for results. */
    customDownloadsLink: string;
  }
}

export const resultOptions = (KIV: Kiv): ResultOptions => KIV.config.getInstanceConfig("viewOptions") ?? {};
