import type { Digits, Flag } from "../../core/envelope.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Notices above the lists; markup. */
    myReservationsBanner: string;
    cancelReservationsBanner: string;
    waitForReservationsSyncd: Flag;
    usersReserve: Flag;
    activateProvincesResearch: Flag;
    activateRegionsResearch: Flag;

    kivPrintPageHideMap: Flag;
    /** On a portal: 1 shows no description of the service, 0 the one of the clinic that gives it. */
    portalActivityDescriptionEnabled: Digits;
    /** Notices on an appointment, the second for one-time users; markup. */
    printReservationAdditionalInfo: string;
    ot_printReservationAdditionalInfo: string;
    dossierPatientShowDownloadOnReservation: Digits;
    dossierPatientDownloadUploads: { enabled?: Digits };
    androidAppLink: string;
    appleAppLink: string;

    displayReservationCancelReason: Flag;
    allowRescheduling: Flag;
  }
}
