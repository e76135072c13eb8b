import { usesNewerPage } from "../core/config/front-ends.ts";
import type { Kiv } from "../core/kiv.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { isPatientExpected, isReservationOver } from "../records/reservation-status.ts";
import { empty } from "../utilities/emptiness.ts";
import { wholeNumber } from "../utilities/numbers.ts";

type Right = "is_allowed_to_create_patient" | "is_allowed_to_update_patient";

const mayHandlePatients = (KIV: Kiv, right: Right): boolean =>
  !KIV.isBaseResourceLoggedIn() &&
  // Those patients are kept in the clinic's own system.
  !KIV.config.isSettingOn("forceKivPatientSearchOnLegacy") &&
  !empty(KIV.getLoggedUserDataField(right)) &&
  !empty(KIV.getLoggedUserDataField("is_allowed_to_access_sensitive_data"));

export const hidesAdminElements = (KIV: Kiv): boolean => wholeNumber(KIV.querystring.adminHideElements) === 1;

export const canOperatorCreatePatient = (KIV: Kiv): boolean => mayHandlePatients(KIV, "is_allowed_to_create_patient");
export const canOperatorUpdatePatient = (KIV: Kiv): boolean =>
  !hidesAdminElements(KIV) && mayHandlePatients(KIV, "is_allowed_to_update_patient");

const mayChangeVisits = (KIV: Kiv): boolean =>
  !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_cancel_reservations")) ||
  !empty(KIV.getLoggedUserDataField("is_operator_allowed_to_reschedule_reservations"));

/** Whether only others can move or cancel an appointment to come. `mayAct`: this person may do anything with it. */
export const isForOthersToChange = (KIV: Kiv, reservation: ReservationFields, mayAct = true): boolean =>
  !(mayAct && mayChangeVisits(KIV)) && isPatientExpected(reservation) && !isReservationOver(KIV, reservation);

/** Only the newer search can ask for the patient first. All that it finds then depends on that patient. */
export const asksPatientFirst = (KIV: Kiv): boolean =>
  usesNewerPage(KIV, "search") && KIV.config.isSettingOn("kivSelectPatientBeforeSearchCriteria");
