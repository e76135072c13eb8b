import { usesNewerPage } from "../core/config/newer-pages.ts";
import type { Kiv } from "../core/kiv.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { isLatestPossibleEndPast, isPatientExpected } from "../records/reservation-status.ts";
import { empty } from "../utilities/emptiness.ts";
import { toInteger } from "../utilities/numbers.ts";

type PatientManagementPermission = "is_allowed_to_create_patient" | "is_allowed_to_update_patient";

const canManagePatients = (KIV: Kiv, permission: PatientManagementPermission): boolean =>
  !KIV.isBaseResourceLoggedIn() &&
  // If `forceKivPatientSearchOnLegacy` is on, patients are managed in the clinic's own system.
  !KIV.config.isSettingOn("forceKivPatientSearchOnLegacy") &&
  !empty(KIV.getLoggedUserDataField(permission)) &&
  !empty(KIV.getLoggedUserDataField("is_allowed_to_access_sensitive_data"));

export const shouldHideAdminElements = (KIV: Kiv): boolean => toInteger(KIV.querystring.adminHideElements) === 1;

export const canOperatorCreatePatient = (KIV: Kiv): boolean => canManagePatients(KIV, "is_allowed_to_create_patient");
export const canOperatorUpdatePatient = (KIV: Kiv): boolean =>
  !shouldHideAdminElements(KIV) && canManagePatients(KIV, "is_allowed_to_update_patient");

const canChangeAppointments = (KIV: Kiv): boolean =>
  !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_cancel_reservations")) ||
  !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_reschedule_reservations"));

/**
 * Whether this future appointment can be moved or cancelled only by colleagues, because the user has no permission.
 * `canAct`: the user can do anything at all with this appointment.
 */
export const canOnlyColleaguesChange = (KIV: Kiv, reservation: ReservationFields, canAct = true): boolean =>
  !(canAct && canChangeAppointments(KIV)) &&
  isPatientExpected(reservation) &&
  !isLatestPossibleEndPast(KIV, reservation);

/**
 * Whether the search begins with the patient. Only the newer search page can do this, and all its results depend on the
 * patient.
 */
export const isPatientChosenFirst = (KIV: Kiv): boolean =>
  usesNewerPage(KIV, "search") && KIV.config.isSettingOn("kivSelectPatientBeforeSearchCriteria");
