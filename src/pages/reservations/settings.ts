import type { Flag, NumericValue } from "../../core/platform-data.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** HTML texts that are shown above the lists. */
    myReservationsBanner: string;
    cancelReservationsBanner: string;
    waitForReservationsSyncd: Flag;
    usersReserve: Flag;
    activateProvincesResearch: Flag;
    activateRegionsResearch: Flag;

    kivPrintPageHideMap: Flag;
    /**
     * For appointments in portals, 1 hides the service's description, 0 shows `member_description`, and other values
     * show `description`. In the search, 1 shows `description`, too.
     */
    portalActivityDescriptionEnabled: NumericValue;
    /** HTML texts that are shown on an appointment's page. The second one is for one-time users. */
    printReservationAdditionalInfo: string;
    ot_printReservationAdditionalInfo: string;
    dossierPatientShowDownloadOnReservation: NumericValue;
    dossierPatientDownloadUploads: { enabled?: NumericValue };
    androidAppLink: string;
    appleAppLink: string;

    displayReservationCancelReason: Flag;
    allowRescheduling: Flag;
  }
}
