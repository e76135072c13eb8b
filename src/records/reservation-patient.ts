import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/emptiness.ts";
import { escapeMarkup } from "../utilities/text.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { secondSurname, toldApart } from "./user-fields.ts";

/** A portal knows its patients by ids of its own. */
export const patientOf = (KIV: Kiv, { memberid, portal_memberid }: ReservationFields) =>
  !empty(portal_memberid) && KIV.config.isPortalInstance() ? portal_memberid : memberid;

/** Nor does it number insurances as its clinics do, each in its own way. */
export const insuranceOf = (
  KIV: Kiv,
  { insuranceid, portal_insuranceid }: { [Name in "insuranceid" | "portal_insuranceid"]?: Id | null | undefined },
) => (!empty(portal_insuranceid) && KIV.config.isPortalInstance() ? portal_insuranceid : insuranceid);

export function getPatientCompleteName(reservation: ReservationFields): string {
  const { social_name, fname, lname, lname2, lname_2 } = reservation;
  const second = secondSurname({ lname2: lname2 ?? "", lname_2: lname_2 ?? "" });
  return `${(empty(social_name) ? fname : social_name) ?? ""} ${lname ?? ""} ${second}`;
}

/** First name of a relative or somebody else whose appointment it is; empty where it is the reader's own. */
export function othersName(KIV: Kiv, reservation: ReservationFields): string {
  const { social_name, fname } = reservation;
  const isOwn = KIV.isFromKEZ111() || String(patientOf(KIV, reservation)) === String(KIV.getLoggedUserId());
  return (isOwn ? "" : empty(social_name) ? fname : social_name) ?? "";
}

/** The patient as the person who reads it knows them. */
export const identifiedPatient = (KIV: Kiv, reservation: ReservationFields): string =>
  toldApart(KIV, getPatientCompleteName(reservation).trim(), reservation.birthday);

/** The patient's name for whoever looks after more than one person: staff, and a family. */
export const patientInQuestion = (KIV: Kiv, reservation: ReservationFields): string =>
  KIV.isAdminLoggedIn() || !(KIV.isFromKEZ111() || empty(KIV.getLoggedUserData()?.parents))
    ? getPatientCompleteName(reservation).trim()
    : "";

/** Staff go on to another patient while the message still stands there, so that theirs says whose appointment it was. */
export function namingPatient(KIV: Kiv, reservation: ReservationFields, msg = ""): string {
  const name = KIV.isAdminLoggedIn() && escapeMarkup(identifiedPatient(KIV, reservation));
  return name && msg ? `${name}: ${msg}` : msg;
}
