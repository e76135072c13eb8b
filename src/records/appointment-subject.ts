import { pendingChanges } from "../core/page/pending-changes.ts";
import type { Id } from "../core/platform-data.ts";
import type { ReservationFields } from "./reservation-fields.ts";

export const getAppointmentSubjectKey = (resid: Id | null | undefined): string => `visit:${resid}`;

/**
 * Whether the user has sent a cancellation of this appointment, but the app does not know yet whether the platform has
 * made it.
 */
export const isCancellationResultUnknown = ({ resid }: ReservationFields): boolean =>
  pendingChanges.get(getAppointmentSubjectKey(resid))?.kind === "cancellationChange";
