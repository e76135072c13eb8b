import { AnalyticsSender, analyticsEvents } from "../../../core/device/analytics.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { changeVisit } from "../../../visit/visit.ts";
import { keepOpenRequest, keepRequest } from "./opening.ts";
import { type DeferredAction, forgetSurveys, setSelectedUser } from "./store.ts";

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
    dispatch(forgetSurveys());
    const search = searchPart(KIV);
    const route = `availabilities/deferred/user/${pathSegment(id)}${search && `/${search}`}`;
    KIV.navigate(route, { trigger: false, replace: true }, true);
  };

/** The profile leads back here and names the new relative in the route. */
export const addRelative =
  (KIV: Kiv): DeferredAction =>
  (_, getState) => {
    keepRequest(KIV, getState(), KIV.getLoggedUserId());
    const route = withoutPerson(KIV.getCurrentRoute());
    KIV.changePage("profile", "profile/family/new", { anchor: { page: "availabilities", route } });
  };
