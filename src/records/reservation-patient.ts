import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { empty } from "../utilities/emptiness.ts";
import { escapeHtml } from "../utilities/text.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { addBirthdayToNameForStaff, getSecondSurname } from "./user-fields.ts";

/** Returns the patient's id. A portal has its own patient ids. */
export const getPatientId = (KIV: Kiv, { memberid, portal_memberid }: ReservationFields) =>
  !empty(portal_memberid) && KIV.config.isPortalInstance() ? portal_memberid : memberid;

/** Returns the insurance's id. A portal has its own insurance ids. */
export const getInsuranceId = (
  KIV: Kiv,
  { insuranceid, portal_insuranceid }: { [Name in "insuranceid" | "portal_insuranceid"]?: Id | null | undefined },
) => (!empty(portal_insuranceid) && KIV.config.isPortalInstance() ? portal_insuranceid : insuranceid);

export function getPatientCompleteName(reservation: ReservationFields): string {
  const { social_name, fname, lname, lname2, lname_2 } = reservation;
  const secondLastName = getSecondSurname({ lname2: lname2 ?? "", lname_2: lname_2 ?? "" });
  return `${(empty(social_name) ? fname : social_name) ?? ""} ${lname ?? ""} ${secondLastName}`;
}

/** Returns the patient's first name, or an empty text if the appointment is for the user. */
export function getOtherPatientFirstName(KIV: Kiv, reservation: ReservationFields): string {
  const { social_name, fname } = reservation;
  const isForUser = KIV.isFromKEZ111() || String(getPatientId(KIV, reservation)) === String(KIV.getLoggedUserId());
  return (isForUser ? "" : empty(social_name) ? fname : social_name) ?? "";
}

/** Returns the patient's name. For staff, adds the birthday, because patients may have the same name. */
export const getPatientNameWithBirthdayForStaff = (KIV: Kiv, reservation: ReservationFields): string =>
  addBirthdayToNameForStaff(KIV, getPatientCompleteName(reservation).trim(), reservation.birthday);

/**
 * Returns the patient's name for users who manage appointments of several patients: staff and families. Otherwise
 * returns an empty text.
 */
export const getPatientNameForStaffAndFamilies = (KIV: Kiv, reservation: ReservationFields): string =>
  KIV.isAdminLoggedIn() || !(KIV.isFromKEZ111() || empty(KIV.getLoggedUserData()?.parents))
    ? getPatientCompleteName(reservation).trim()
    : "";

/**
 * Adds the patient's name to a message for staff, because they may open the next patient while the message is still
 * shown.
 */
export function addPatientToStaffMsg(KIV: Kiv, reservation: ReservationFields, msg = ""): string {
  const name = KIV.isAdminLoggedIn() && escapeHtml(getPatientNameWithBirthdayForStaff(KIV, reservation));
  return name && msg ? `${name}: ${msg}` : msg;
}
