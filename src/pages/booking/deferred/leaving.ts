import { AnalyticsSender, analyticsEvents } from "../../../core/device/analytics.ts";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type PatientSearchRow, setSelectedUser as setFoundPatient } from "../../../kit/clinic/patient-search.ts";
import { restoreDocuments } from "../../../kit/clinic/upload-document.ts";
import { withBirthday } from "../../../records/user-fields.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { routeForUser } from "../../../utilities/query.ts";
import { omitKeys } from "../../../utilities/record-keys.ts";
import { findAnswers, forgetAnswers } from "../../../visit/deferred/kept-answers.ts";
import { changeVisit, noteAnswer } from "../../../visit/visit.ts";
import { getRequestFields, keepOpenRequest, keepRequest } from "./opening.ts";
import { type DeferredAction, hasAnswers, passAnswersOn, setDeferredObject, setSelectedUser } from "./store.ts";

const prescribed = ["prescription_code", "prescription_priority", "user_idnumber"] as const;

/** The page's route names a person before or after the search, or nobody. */
const withoutPerson = (route = "") => route.replace(/\/user\/[^/]*/, "");

/** The search that the patient comes from; nothing when the page was opened without one. */
const searchPart = (KIV: Kiv) => withoutPerson(KIV.getCurrentRoute()).replace(/^availabilities\/deferred\/?/, "");

/** What was typed stays for whoever asks for the same service after all. */
const giveUp =
  (KIV: Kiv): DeferredAction =>
  (dispatch) => {
    dispatch(keepOpenRequest(KIV));
    changeVisit(KIV, { request: undefined });
  };

export const leaveDeferredToSearch =
  (KIV: Kiv): DeferredAction =>
  (dispatch) => {
    AnalyticsSender.send(analyticsEvents.REQUEST_LEFT);
    dispatch(giveUp(KIV));
    KIV.changePage("search", searchPart(KIV) || null);
  };

/** From another insurance back to the free times of the searched one. */
export const returnToOriginalSearch =
  (KIV: Kiv): DeferredAction =>
  (dispatch) => {
    dispatch(giveUp(KIV));
    KIV.changePage("availabilities", searchPart(KIV) || null);
  };

export const choosePerson =
  (KIV: Kiv, id: string): DeferredAction =>
  (dispatch, getState) => {
    const { usersList, selectedUser } = getState().userSelect;
    const person = usersList.find((one) => String(one.id) === id);
    if (!person || person === selectedUser) return;
    dispatch(setSelectedUser(person));
    dispatch(passAnswersOn({ before: selectedUser?.id, next: person.id, isAnswered: hasAnswers(getState()) }));
    const search = searchPart(KIV);
    const route = `availabilities/deferred/user/${pathSegment(id)}${search && `/${search}`}`;
    KIV.navigate(route, { trigger: false, replace: true }, true);
  };

/** Staff's visit is for this patient from now on, or for nobody yet. */
export function notePatient(KIV: Kiv, userid: Id | null): void {
  noteAnswer(KIV, { type: "give", question: "patient", fields: { userid } });
  const route = routeForUser(withoutPerson(KIV.getCurrentRoute()), userid);
  KIV.navigate(route, { trigger: false, replace: true }, true);
}

export const choosePatient =
  (KIV: Kiv, { memberid, firstRow, raw }: PatientSearchRow): DeferredAction =>
  (dispatch, getState) => {
    // That somebody has to be chosen.
    KIV.execute("KIV:clearAlert");
    dispatch(setSelectedUser({ id: memberid, name: withBirthday(firstRow, raw.birthday) }));
    // The form comes back after a request that failed, and must not choose once more.
    dispatch(setFoundPatient(null));
    notePatient(KIV, memberid);
    // What was written about this patient before, unless something else stands there by now.
    const isKnown = findAnswers(KIV, getState().global.deferredObject);
    if (isKnown && !hasAnswers(getState())) void dispatch(getRequestFields(KIV));
  };

/** What staff have noted down about one patient must not reach the next one. */
export const changePatient =
  (KIV: Kiv): DeferredAction =>
  (dispatch, getState) => {
    dispatch(keepOpenRequest(KIV));
    const { deferredObject, summaryInfo } = getState().global;
    dispatch(setDeferredObject({ deferredObject: omitKeys(deferredObject, prescribed), summaryInfo }));
    dispatch(setSelectedUser(null));
    dispatch(restoreDocuments([]));
    notePatient(KIV, null);
    forgetAnswers(KIV);
    void dispatch(getRequestFields(KIV));
  };

/** Opens the page on which somebody is added, which leads back here and names that person in the route. */
export const addPerson =
  (KIV: Kiv, page: "profile/family/new" | "admin/profile/new"): DeferredAction =>
  (_, getState) => {
    keepRequest(KIV, getState(), KIV.getLoggedUserId());
    const route = withoutPerson(KIV.getCurrentRoute());
    KIV.changePage("profile", page, { anchor: { page: "availabilities", route } });
  };
