import type { Flag } from "../../../core/platform-data.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Whether new patients must check their data before sending them. */
    patientCheckDataDuringRegistration: Flag;
    registrationBeforeLogin: Flag;
  }
}

/** `registration_src` of registrations that started with a call to the clinic's voice system. */
export const REGISTRATION_SOURCE_VOICE_SYSTEM = 3;
