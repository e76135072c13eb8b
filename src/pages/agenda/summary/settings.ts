import type { Digits, Flag } from "../../../core/envelope.ts";
import type { ProviderScript } from "../../../services/provider-script.ts";

/** Access that a prescription service has given to the clinic. */
export interface PrescriptionAccess {
  use_sandbox?: Digits;
  apikey_frontend?: string;
  apisecret_frontend?: string;
}

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Set where the clinic holds video visits. */
    defaultMeetingGateway: unknown;
    /** The meeting itself tells how a video visit ended. */
    enableAutoStatusChangeInVideoconsultations: Flag;
    /** Whether doctors see how to reach their patients. */
    patientContactDataVisibility: Flag;
    whatsappEnabled: Flag;
    pushEnabled: Flag;
    enableKivSummonPatientButton: Flag;
    /** A page of the clinic's own about the appointment. */
    resourceCustomButton: { enabled?: Flag; url?: string; label?: string };
    defaultPrescriptionProvider: string;
    defaultEhrProvider: string;
    prescriptionSoftwares: { osigu?: PrescriptionAccess };
    importPrescriptionsOnDossier: Flag;
    /** Where the prescription services' scripts are, and the access to use where the clinic has none of its own. */
    prescriptionScripts: Record<string, (ProviderScript & { clientId?: string; clientSecret?: string }) | undefined>;
  }
}
