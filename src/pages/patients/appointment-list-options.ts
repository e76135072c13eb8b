import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";

const FUTURE_ONLY_STORAGE_KEY = "kiv-admin-show-only-future-toggle";
const SHOW_CANCELLED_STORAGE_KEY = "kiv-admin-show-cancel-reservation-toggle";

/** Which appointments the lists show. Saved for the session, and shared by both consoles and the patient search. */
export interface AppointmentListOptions {
  optFutureRes: boolean;
  optCancelledRes: boolean;
}

export function loadAppointmentListOptions(KIV: Kiv): AppointmentListOptions {
  const savedValue = KIV.localStorage.get(FUTURE_ONLY_STORAGE_KEY) as boolean | null | undefined;
  const defaultValue = KIV.config.isSettingOn("defaultShowOnlyFutureAppointments");
  return {
    optFutureRes: savedValue ?? defaultValue,
    optCancelledRes: !empty(KIV.localStorage.get(SHOW_CANCELLED_STORAGE_KEY)),
  };
}

export function saveAppointmentListOptions(
  KIV: Kiv,
  { optFutureRes, optCancelledRes }: Partial<AppointmentListOptions>,
): void {
  if (optFutureRes !== undefined) KIV.localStorage.set(FUTURE_ONLY_STORAGE_KEY, optFutureRes);
  if (optCancelledRes !== undefined) KIV.localStorage.set(SHOW_CANCELLED_STORAGE_KEY, optCancelledRes);
}

/** Returns the platform's `pastRes` parameter: 1 includes past appointments. */
export const pastRes = ({ optFutureRes }: Pick<AppointmentListOptions, "optFutureRes">): 0 | 1 =>
  optFutureRes ? 0 : 1;
