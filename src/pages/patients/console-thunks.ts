import type { Kiv } from "../../core/kiv.ts";
import { markPageAsLeft } from "../../core/page/page-left-check.ts";
import type { Id } from "../../core/platform-data.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import type { ReservationQuery } from "../../records/reservation-filter.ts";
import { isReservationActive } from "../../records/reservation-status.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { fetchUserInBackground } from "../../records/user-requests.ts";
import { collapseReadAlerts } from "../../staff/collapse-read-alerts.ts";
import { deleteDraftsOfRegisteredPatient } from "../../staff/new-patient-drafts.ts";
import { cancelAppointmentForPatient } from "../../staff/staff-cancellation.ts";
import { t } from "../../translations/translator.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { splitPatientAppointments } from "./appointment-item.ts";
import { pastRes, saveAppointmentListOptions } from "./appointment-list-options.ts";
import { buildPatientCard } from "./patient-card.ts";
import type { PatientsApp } from "./patients-app.ts";
import { fetchAppointments } from "./requests.ts";
import {
  type ConsoleThunk,
  reservationsFailed,
  reservationsReceived,
  reservationsRequested,
  setOptCancelledRes,
  setOptFutureRes,
  setUserid,
  showCard,
} from "./store.ts";

/** Shows appointments that were already fetched. Leaves out cancelled ones, unless the user has chosen to see them. */
export const showAppointments =
  (KIV: Kiv, rawData: ReservationFields[]): ConsoleThunk<void> =>
  (dispatch, getState) => {
    const visibleReservations = getState().global.optCancelledRes ? rawData : rawData.filter(isReservationActive);
    dispatch(reservationsReceived({ rawData, data: splitPatientAppointments(KIV, visibleReservations) }));
  };

/**
 * Fetches and shows the appointments. Ignores the response if a newer request was sent meanwhile, even by the other
 * console.
 */
export const fetchAndShowAppointments =
  (KIV: Kiv, app: PatientsApp, query: ReservationQuery): ConsoleThunk =>
  async (dispatch, getState) => {
    const requestId = Symbol("appointments");
    Object.assign(app, { latestListRequest: requestId, listQuery: query });
    // Empties the list before the request. `fetchAppointments` saves the new patient's filter at once, so
    // `hasListForCurrentFilter` would otherwise take the previous patient's appointments for the new patient's.
    app.reservations.reset();
    dispatch(reservationsRequested());
    const result = await fetchAppointments(KIV, app, query).catch(() => undefined);
    if (app.latestListRequest !== requestId) return;
    if (result?.response.result !== "OK") {
      const hasNoResponse = result?.response.exception === NO_RESPONSE_EXCEPTION;
      const reason = hasNoResponse ? t("Page Failed Text") : result?.response.msg;
      dispatch(reservationsFailed(reason));
      // The page shows the error itself if it has no list. Otherwise the old list stays, and an alert shows the error.
      if (result && getState().reservations.data.future) {
        KIV.execute("KIV:alert", {
          type: "danger",
          msg: hasNoResponse ? t("Kiv Console List Failed") : result.response.msg,
        });
      }
      return;
    }
    app.reservations = result.list;
    dispatch(showAppointments(KIV, result.reservations));
  };

/** Fetches the current list again. `changes` replaces some of the query parameters. */
export const reloadAppointments =
  (KIV: Kiv, app: PatientsApp, changes: ReservationQuery = {}): ConsoleThunk =>
  async (dispatch) => {
    if (app.listQuery) await dispatch(fetchAndShowAppointments(KIV, app, { ...app.listQuery, ...changes }));
  };

/**
 * Auto-refresh: fetches the patient's data and appointments in the background, because somebody else may have changed
 * them. If this fails, the old data stay on the screen. Returns false if a request has failed.
 */
export async function refreshPatientAndAppointments(
  KIV: Kiv,
  app: PatientsApp,
  isLatest: () => boolean,
): Promise<boolean> {
  const results = await Promise.all([
    refreshPatientCardInBackground(KIV, app),
    refreshAppointmentsInBackground(KIV, app, isLatest),
  ]);
  return !results.includes(false);
}

async function refreshPatientCardInBackground(KIV: Kiv, { store }: PatientsApp): Promise<boolean> {
  const getShownCard = () => store?.getState().user.data;
  const previousCard = getShownCard();
  if (!store || !previousCard?.memberid || !KIV.isLoggedIn()) return true;
  const user = await fetchUserInBackground(KIV, previousCard.memberid);
  const nextCard = user && buildPatientCard(KIV, user);
  if (nextCard && getShownCard() === previousCard && JSON.stringify(nextCard) !== JSON.stringify(previousCard))
    store.dispatch(showCard(nextCard));
  return nextCard !== undefined;
}

async function refreshAppointmentsInBackground(KIV: Kiv, app: PatientsApp, isLatest: () => boolean): Promise<boolean> {
  const { listQuery, latestListRequest, store } = app;
  // Does nothing if no appointments are shown yet.
  if (!store || !listQuery || !KIV.isLoggedIn()) return true;
  if (store.getState().reservations.status === ApiStatus.pending) return false;
  const result = await fetchAppointments(KIV, app, listQuery, { background: true }).catch(() => undefined);
  if (app.latestListRequest !== latestListRequest || app.store !== store || !isLatest()) return true;
  if (result?.response.result !== "OK") return false;
  app.reservations = result.list;
  store.dispatch(showAppointments(KIV, result.reservations));
  return true;
}

export const fetchPatientCard =
  (KIV: Kiv, record: UserFields): ConsoleThunk<void> =>
  (dispatch) => {
    deleteDraftsOfRegisteredPatient(KIV, record);
    dispatch(showCard(buildPatientCard(KIV, record)));
  };

/** Switches the console to another patient, and loads that patient's appointments. */
export const switchPatient =
  (KIV: Kiv, app: PatientsApp, userid: Id): ConsoleThunk =>
  async (dispatch, getState) => {
    const { userid: previousUserid, ...options } = getState().global;
    // Marks the page as left when staff open another patient. Otherwise results of changes for the previous patient
    // would appear as if they belonged to the new one, and would move the new patient's list.
    if (String(previousUserid) !== String(userid)) {
      markPageAsLeft();
      collapseReadAlerts(KIV);
    }
    dispatch(setUserid(userid));
    KIV.navigate(`patients/user/${encodePathSegment(userid)}`, { replace: String(previousUserid) === String(userid) });
    await dispatch(fetchAndShowAppointments(KIV, app, { userid: String(userid), pastRes: pastRes(options) }));
  };

export const changeFutureOnlyOption =
  (KIV: Kiv, app: PatientsApp, optFutureRes: boolean): ConsoleThunk =>
  async (dispatch) => {
    dispatch(setOptFutureRes(optFutureRes));
    saveAppointmentListOptions(KIV, { optFutureRes });
    await dispatch(reloadAppointments(KIV, app, { pastRes: pastRes({ optFutureRes }) }));
  };

export const changeShowCancelledOption =
  (KIV: Kiv, optCancelledRes: boolean): ConsoleThunk<void> =>
  (dispatch, getState) => {
    dispatch(setOptCancelledRes(optCancelledRes));
    saveAppointmentListOptions(KIV, { optCancelledRes });
    const { rawData, data } = getState().reservations;
    if (data.future) dispatch(showAppointments(KIV, rawData));
  };

/**
 * Cancels an appointment for the patient. If the appointment is still listed, its new state is shown before the list is
 * fetched again.
 */
export const cancelPatientAppointment = (
  KIV: Kiv,
  app: PatientsApp,
  reservation: ReservationFields,
  reason: Id,
): Promise<void> =>
  cancelAppointmentForPatient(KIV, reservation, reason, (updatedFields) => {
    const { resid } = reservation;
    app.reservations.find((item) => item.get("resid") === resid)?.set(updatedFields);
    const listedReservations = app.store?.getState().reservations.rawData ?? [];
    // Does nothing if the console shows another patient by now.
    if (!listedReservations.some((item) => item.resid === resid)) return;
    const updatedReservations = listedReservations.map((item) =>
      item.resid === resid ? { ...item, ...updatedFields } : item,
    );
    app.store?.dispatch(showAppointments(KIV, updatedReservations));
  });
