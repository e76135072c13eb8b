import type { Id } from "../core/envelope.ts";
import { openChanges } from "../core/page/open-changes.ts";
import type { ReservationFields } from "./reservation-fields.ts";

export const visitMatter = (resid: Id | null | undefined): string => `visit:${resid}`;

/** Whether somebody has given the appointment up, and nobody knows yet whether it is cancelled. */
export const isCancellationUnknown = ({ resid }: ReservationFields): boolean =>
  openChanges.get(visitMatter(resid))?.kind === "cancellation";
