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
import { deleteDraftsOfPatient } from "../../staff/new-patient-drafts.ts";
import { collapseReadMessages } from "../../staff/read-messages.ts";
import { cancelForPatient } from "../../staff/staff-cancellation.ts";
import { t } from "../../translations/translator.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { splitPatientAppointments } from "./appointment-item.ts";
import { pastRes, saveListOptions } from "./list-options.ts";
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

/** Shows appointments that are already loaded. Leaves out cancelled ones, unless the user has chosen to see them. */
export const showAppointments =
  (KIV: Kiv, rawData: ReservationFields[]): ConsoleThunk<void> =>
  (dispatch, getState) => {
    const visibleReservations = getState().global.optCancelledRes ? rawData : rawData.filter(isReservationActive);
    dispatch(reservationsReceived({ rawData, data: splitPatientAppointments(KIV, visibleReservations) }));
  };

/**
 * Fetches and shows the appointments. If several requests are running, only the latest one counts, from either console.
 */
export const loadAppointments =
  (KIV: Kiv, app: PatientsApp, query: ReservationQuery): ConsoleThunk =>
  async (dispatch, getState) => {
    const requestId = Symbol("appointments");
    Object.assign(app, { latestListRequest: requestId, listQuery: query });
    // Empties the list first. Otherwise the previous patient's appointments would count as the new patient's, because
    // the filter has changed already.
    app.reservations.reset();
    dispatch(reservationsRequested());
    const result = await fetchAppointments(KIV, app, query).catch(() => undefined);
    if (app.latestListRequest !== requestId) return;
    if (result?.response.result !== "OK") {
      const hasNoResponse = result?.response.exception === NO_RESPONSE_EXCEPTION;
      const reason = hasNoResponse ? t("Page Failed Text") : result?.response.msg;
      dispatch(reservationsFailed(reason));
      // If no list is shown, the page shows the error itself. Otherwise the old list stays, and the error needs an
      // alert.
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

/** Fetches the current list again, with some query parameters changed. */
export const reloadAppointments =
  (KIV: Kiv, app: PatientsApp, changes: ReservationQuery = {}): ConsoleThunk =>
  async (dispatch) => {
    if (app.listQuery) await dispatch(loadAppointments(KIV, app, { ...app.listQuery, ...changes }));
  };

/**
 * Auto-refresh: fetches the patient's data and appointments in the background, because somebody else may have changed
 * them. If this fails, the old data stay on the screen. Returns false if a request has failed.
 */
export async function refreshPatient(KIV: Kiv, app: PatientsApp, isLatest: () => boolean): Promise<boolean> {
  const results = await Promise.all([refreshPatientCard(KIV, app), refreshAppointments(KIV, app, isLatest)]);
  return !results.includes(false);
}

async function refreshPatientCard(KIV: Kiv, { store }: PatientsApp): Promise<boolean> {
  const getShownCard = () => store?.getState().user.data;
  const previousCard = getShownCard();
  if (!store || !previousCard?.memberid || !KIV.isLoggedIn()) return true;
  const user = await fetchUserInBackground(KIV, previousCard.memberid);
  const nextCard = user && buildPatientCard(KIV, user);
  if (nextCard && getShownCard() === previousCard && JSON.stringify(nextCard) !== JSON.stringify(previousCard))
    store.dispatch(showCard(nextCard));
  return nextCard !== undefined;
}

async function refreshAppointments(KIV: Kiv, app: PatientsApp, isLatest: () => boolean): Promise<boolean> {
  const { listQuery, latestListRequest, store } = app;
  // No appointments are shown yet, so there is nothing to refresh.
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
    deleteDraftsOfPatient(KIV, record);
    dispatch(showCard(buildPatientCard(KIV, record)));
  };

/** Switches the console to another patient, and loads that patient's appointments. */
export const switchPatient =
  (KIV: Kiv, app: PatientsApp, userid: Id): ConsoleThunk =>
  async (dispatch, getState) => {
    const { userid: previousUserid, ...options } = getState().global;
    // Counts as leaving the page: results of changes for the previous patient then appear as collected messages and do
    // not move the new patient's list.
    if (String(previousUserid) !== String(userid)) {
      markPageAsLeft();
      collapseReadMessages(KIV);
    }
    dispatch(setUserid(userid));
    KIV.navigate(`patients/user/${encodePathSegment(userid)}`, { replace: String(previousUserid) === String(userid) });
    await dispatch(loadAppointments(KIV, app, { userid: String(userid), pastRes: pastRes(options) }));
  };

export const changeFutureOnlyOption =
  (KIV: Kiv, app: PatientsApp, optFutureRes: boolean): ConsoleThunk =>
  async (dispatch) => {
    dispatch(setOptFutureRes(optFutureRes));
    saveListOptions(KIV, { optFutureRes });
    await dispatch(reloadAppointments(KIV, app, { pastRes: pastRes({ optFutureRes }) }));
  };

export const changeShowCancelledOption =
  (KIV: Kiv, optCancelledRes: boolean): ConsoleThunk<void> =>
  (dispatch, getState) => {
    dispatch(setOptCancelledRes(optCancelledRes));
    saveListOptions(KIV, { optCancelledRes });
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
  cancelForPatient(KIV, reservation, reason, (updatedFields) => {
    const { resid } = reservation;
    app.reservations.find((item) => item.get("resid") === resid)?.set(updatedFields);
    const listedReservations = app.store?.getState().reservations.rawData ?? [];
    // The console may show the next patient by now. That list stays as it is.
    if (!listedReservations.some((item) => item.resid === resid)) return;
    const updatedReservations = listedReservations.map((item) =>
      item.resid === resid ? { ...item, ...updatedFields } : item,
    );
    app.store?.dispatch(showAppointments(KIV, updatedReservations));
  });
