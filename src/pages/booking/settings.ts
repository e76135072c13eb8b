import type { Flag, NumericValue } from "../../core/platform-data.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    disableReservationsNotes: Flag;
    maxRelativesNum: NumericValue;
    kivPrefilterFavoriteLocation: Flag;
    /** A script of the clinic. The app only checks whether there is one. */
    kivAddReservationCallback: string;
    /** 0: the parent page is told about a booking. Otherwise the app triggers an event. */
    kivAddReservationCallbackTarget: NumericValue;
    kivAddReservationGoogleAnalyticsCallback: string;
    kivAnalytics: { googleAnalytics?: { id?: string } };
    cp: string;
    customerWebSite: string;
  }
}
