import { ANALYTICS_EVENTS, AnalyticsSender } from "../../../core/device/analytics.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { replaceDocuments } from "../../../kit/clinic/documents-slice.ts";
import { type PatientSearchRow, setSelectedUser as setFoundPatient } from "../../../kit/clinic/patient-search.ts";
import { addBirthdayToName } from "../../../records/user-fields.ts";
import { updateBookingDraft, updateBookingDraftCriteria } from "../../../scheduling/booking-draft.ts";
import { findDeferredRequestDraft } from "../../../scheduling/deferred/request-draft.ts";
import { deleteUnsentForm } from "../../../scheduling/unsent-forms.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { getRouteWithPatient } from "../../../utilities/query.ts";
import { omitKeys } from "../../../utilities/record-keys.ts";
import { loadRequestForm, saveRequestForm, saveRequestFormUnlessSending } from "./request-form.ts";
import {
  type DeferredThunk,
  hasRequestFormValues,
  setRequestAndSummary,
  setSelectedUser,
  switchSurveys,
} from "./store.ts";

const SEARCHED_PRESCRIPTION_FIELDS = ["prescription_code", "prescription_priority", "user_idnumber"] as const;

/** The route may contain a patient before or after the search. */
const removePatientFromRoute = (route = "") => route.replace(/\/user\/[^/]*/, "");

/** Returns the part of the route with the user's search, or "" if there was none. */
const getSearchPartOfRoute = (KIV: Kiv) =>
  removePatientFromRoute(KIV.getCurrentRoute()).replace(/^availabilities\/deferred\/?/, "");

/** Closes the request, but saves its values in case the user requests the same service again. */
const cancelRequestAndSaveForm =
  (KIV: Kiv): DeferredThunk =>
  (dispatch) => {
    dispatch(saveRequestFormUnlessSending(KIV));
    updateBookingDraft(KIV, { request: undefined });
  };

export const leaveDeferredToSearch =
  (KIV: Kiv): DeferredThunk =>
  (dispatch) => {
    AnalyticsSender.send(ANALYTICS_EVENTS.DEFERRED_REQUEST_LEFT);
    dispatch(cancelRequestAndSaveForm(KIV));
    KIV.changePage("search", getSearchPartOfRoute(KIV) || null);
  };

/** Returns from a request for another insurance to the slots of the original search. */
export const returnToOriginalSearch =
  (KIV: Kiv): DeferredThunk =>
  (dispatch) => {
    dispatch(cancelRequestAndSaveForm(KIV));
    KIV.changePage("availabilities", getSearchPartOfRoute(KIV) || null);
  };

export const selectBookableUser =
  (KIV: Kiv, id: string): DeferredThunk =>
  (dispatch, getState) => {
    const { usersList, selectedUser } = getState().userSelect;
    const bookableUser = usersList.find((bookableUser) => String(bookableUser.id) === id);
    if (!bookableUser || bookableUser === selectedUser) return;
    dispatch(setSelectedUser(bookableUser));
    dispatch(
      switchSurveys({
        previousUserid: selectedUser?.id,
        nextUserid: bookableUser.id,
        hadValues: hasRequestFormValues(getState()),
      }),
    );
    const searchPath = getSearchPartOfRoute(KIV);
    const route = `availabilities/deferred/user/${encodePathSegment(id)}${searchPath && `/${searchPath}`}`;
    KIV.navigate(route, { trigger: false, replace: true }, true);
  };

/** Changes or clears the patient in the staff's booking draft and in the route. */
export function setPatientInDraftAndRoute(KIV: Kiv, userid: Id | null): void {
  updateBookingDraftCriteria(KIV, { type: "choose", group: "patient", fields: { userid } });
  const route = getRouteWithPatient(removePatientFromRoute(KIV.getCurrentRoute()), userid);
  KIV.navigate(route, { trigger: false, replace: true }, true);
}

export const selectRequestPatientAsStaff =
  (KIV: Kiv, { memberid, firstRow, raw }: PatientSearchRow): DeferredThunk =>
  (dispatch, getState) => {
    // Closes the alert that asks staff to choose a patient.
    KIV.execute("KIV:clearAlert");
    dispatch(setSelectedUser({ id: memberid, name: addBirthdayToName(firstRow, raw.birthday) }));
    // Clears the result of the patient search. Otherwise `DeferredStaffPatientChoice` would select that patient again
    // when it is next shown, for example after a failed request.
    dispatch(setFoundPatient(null));
    setPatientInDraftAndRoute(KIV, memberid);
    // Restores the values that were saved for this patient, unless the form has new ones.
    const savedValues = findDeferredRequestDraft(KIV, getState().global.deferredObject);
    if (savedValues && !hasRequestFormValues(getState())) void dispatch(loadRequestForm(KIV));
  };

/**
 * Saves the form for the current patient. Then clears the patient together with all notes and files, so that they do
 * not reach the next patient.
 */
export const clearRequestPatientAsStaff =
  (KIV: Kiv): DeferredThunk =>
  (dispatch, getState) => {
    dispatch(saveRequestFormUnlessSending(KIV));
    const { deferredObject, summaryInfo } = getState().global;
    dispatch(
      setRequestAndSummary({ deferredObject: omitKeys(deferredObject, SEARCHED_PRESCRIPTION_FIELDS), summaryInfo }),
    );
    dispatch(setSelectedUser(null));
    dispatch(replaceDocuments([]));
    setPatientInDraftAndRoute(KIV, null);
    deleteUnsentForm(KIV, "request");
    void dispatch(loadRequestForm(KIV));
  };

/** Opens the page that adds a patient. It leads back here with the new patient in the route. */
export const openNewPatientPage =
  (KIV: Kiv, page: "profile/family/new" | "admin/profile/new"): DeferredThunk =>
  (_, getState) => {
    saveRequestForm(KIV, getState(), KIV.getLoggedUserId());
    const route = removePatientFromRoute(KIV.getCurrentRoute());
    KIV.changePage("profile", page, { anchor: { page: "availabilities", route } });
  };
