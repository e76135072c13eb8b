import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";

export const patientName = ({ fname, social_name, lname }: ReservationFields): string =>
  `${fname ?? ""}${empty(social_name) ? "" : `/${social_name}`} ${lname ?? ""}`.trim();

/** A portal knows its patients by ids of its own. */
export const patientId = (KIV: Kiv, { portal_memberid, memberid }: ReservationFields): Id | null =>
  (KIV.config.isPortalInstance() && !empty(portal_memberid) ? portal_memberid : memberid) ?? null;
