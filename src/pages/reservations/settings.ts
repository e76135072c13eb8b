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
    /** For portals: 1 shows no service description, 0 shows the description of the clinic that offers the service. */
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
