import type { Flag, NumericValue } from "../../core/platform-data.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    disableReservationsNotes: Flag;
    maxRelativesNum: NumericValue;
    kivPrefilterFavoriteLocation: Flag;
    /** A script of the clinic. The app only checks whether there is one. */
    kivAddReservationCallback: string;
    /**
     * Who is told about a booking. 0 sends a message to the parent page, any other value triggers an event of the app.
     */
    kivAddReservationCallbackTarget: NumericValue;
    kivAddReservationGoogleAnalyticsCallback: string;
    kivAnalytics: { googleAnalytics?: { id?: string } };
    cp: string;
    customerWebSite: string;
  }
}
