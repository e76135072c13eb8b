import type { Flag } from "../../../core/envelope.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** New patients look their data over before they are sent. */
    patientCheckDataDuringRegistration: Flag;
    registrationBeforeLogin: Flag;
  }
}

/** Registrations that a telephone voice system has begun. */
export const FROM_VOICE_SYSTEM = 3;
