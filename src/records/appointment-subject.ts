import { pendingChanges } from "../core/page/pending-changes.ts";
import type { Id } from "../core/platform-data.ts";
import type { ReservationFields } from "./reservation-fields.ts";

export const getAppointmentSubject = (resid: Id | null | undefined): string => `visit:${resid}`;

/** Whether the user has cancelled the appointment, but the result is still unknown. */
export const isCancellationUnknown = ({ resid }: ReservationFields): boolean =>
  pendingChanges.get(getAppointmentSubject(resid))?.kind === "cancellationChange";
