import type { Digits, Flag } from "../../core/envelope.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    disableReservationsNotes: Flag;
    maxRelativesNum: Digits;
    kivPrefilterFavoriteLocation: Flag;
    /** Text of the clinic's hook; only whether there is one counts. */
    kivAddReservationCallback: string;
    /** 0: the embedding page hears of a booking; otherwise the app itself. */
    kivAddReservationCallbackTarget: Digits;
    kivAddReservationGoogleAnalyticsCallback: string;
    kivAnalytics: { googleAnalytics?: { id?: string } };
    cp: string;
    customerWebSite: string;
  }
}
