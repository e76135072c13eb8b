import type { Flag, NumericValue } from "../../../core/platform-data.ts";

/** The clinic's own API key and secret for a prescription service. `use_sandbox` selects the service's test system. */
export interface PrescriptionCredentials {
  use_sandbox?: NumericValue;
  apikey_frontend?: string;
  apisecret_frontend?: string;
}

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Set if the clinic offers video appointments. */
    defaultMeetingGateway: unknown;
    /**
     * Set if the video service reports to the platform how an appointment ended, so that the doctor need not enter the
     * result.
     */
    enableAutoStatusChangeInVideoconsultations: Flag;
    /** Whether doctors see their patients' contact data. */
    patientContactDataVisibility: Flag;
    whatsappEnabled: Flag;
    pushEnabled: Flag;
    enableKivSummonPatientButton: Flag;
    /** A page of the clinic that doctors can open from an appointment. */
    resourceCustomButton: { enabled?: Flag; url?: string; label?: string };
    defaultPrescriptionProvider: string;
    defaultEhrProvider: string;
    prescriptionSoftwares: { osigu?: PrescriptionCredentials };
    importPrescriptionsOnDossier: Flag;
  }
}
