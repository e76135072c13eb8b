import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { openChanges } from "../core/page/open-changes.ts";
import { aboutVisit } from "./about-visit.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { identifiedPatient } from "./reservation-patient.ts";

export const visitMatter = (resid: Id | null | undefined): string => `visit:${resid}`;

/** How the ledger of changes names an appointment. */
export const visitInLedger = (KIV: Kiv, reservation: ReservationFields) => ({
  matter: visitMatter(reservation.resid),
  about: aboutVisit(KIV, reservation),
  whom: KIV.isAdminLoggedIn() ? identifiedPatient(KIV, reservation) : undefined,
});

/** Whether somebody has given the appointment up, and nobody knows yet whether it is cancelled. */
export const isCancellationOpen = ({ resid }: ReservationFields): boolean =>
  openChanges.get(visitMatter(resid))?.kind === "cancel";
