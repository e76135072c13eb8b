import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { noteLeftPage } from "../../core/page/left-page.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import type { ReservationQuery } from "../../records/reservation-filter.ts";
import { isReservationActive } from "../../records/reservation-status.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { lookUpUser } from "../../records/user-requests.ts";
import { cancelForPatient } from "../../staff/cancellation.ts";
import { gatherMessages } from "../../staff/earlier-messages.ts";
import { forgetFoundPatient } from "../../staff/new-patient.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { splitPatientAppointments } from "./appointments.ts";
import { buildPatientCard } from "./card.ts";
import type { PatientsApp } from "./module.ts";
import { pastRes, storeListOptions } from "./options.ts";
import { fetchAppointments } from "./requests.ts";
import {
  type Operation,
  reservationsFailed,
  reservationsReceived,
  reservationsRequested,
  setOptCancelledRes,
  setOptFutureRes,
  setUserid,
  showCard,
} from "./store.ts";

/** Shows the appointments that are on the device; whether cancelled ones are among them is the page's own choice. */
export const showAppointments =
  (KIV: Kiv, rawData: ReservationFields[]): Operation<void> =>
  (dispatch, getState) => {
    const shown = getState().global.optCancelledRes ? rawData : rawData.filter(isReservationActive);
    dispatch(reservationsReceived({ rawData, data: splitPatientAppointments(KIV, shown) }));
  };

/** Fetches the appointments. Of several requests only the latest one counts, whichever console has sent it. */
export const loadAppointments =
  (KIV: Kiv, app: PatientsApp, query: ReservationQuery): Operation =>
  async (dispatch, getState) => {
    const request = Symbol("appointments");
    Object.assign(app, { listRequest: request, listQuery: query });
    // The filter names the new patient already, and the list of the one before would count as theirs.
    app.reservations.reset();
    dispatch(reservationsRequested());
    const found = await fetchAppointments(KIV, app, query).catch(() => undefined);
    if (app.listRequest !== request) return;
    if (found?.answer.result !== "OK") {
      const isLost = found?.answer.exception === NO_ANSWER;
      const reason = isLost ? t("Page Failed Text") : found?.answer.msg;
      dispatch(reservationsFailed(reason));
      // Where no list stands, the page itself says what is the matter.
      if (found && getState().reservations.data.future) {
        KIV.execute("KIV:alert", { type: "danger", msg: isLost ? t("Kiv Console List Failed") : found.answer.msg });
      }
      return;
    }
    app.reservations = found.list;
    dispatch(showAppointments(KIV, found.reservations));
  };

/** Asks once more for what the list shows. */
export const reloadAppointments =
  (KIV: Kiv, app: PatientsApp, changes: ReservationQuery = {}): Operation =>
  async (dispatch) => {
    if (app.listQuery) await dispatch(loadAppointments(KIV, app, { ...app.listQuery, ...changes }));
  };

/** The patient may have changed a number, or somebody else an appointment. A failure leaves what stands there. */
export async function rereadPatient(KIV: Kiv, app: PatientsApp, isLatest: () => boolean): Promise<boolean> {
  const answers = await Promise.all([rereadCard(KIV, app), rereadAppointments(KIV, app, isLatest)]);
  return !answers.includes(false);
}

async function rereadCard(KIV: Kiv, { store }: PatientsApp): Promise<boolean> {
  const shown = () => store?.getState().user.data;
  const before = shown();
  if (!store || !before?.memberid || !KIV.isLoggedIn()) return true;
  const found = await lookUpUser(KIV, before.memberid);
  const card = found && buildPatientCard(KIV, found);
  if (card && shown() === before && JSON.stringify(card) !== JSON.stringify(before)) store.dispatch(showCard(card));
  return card !== undefined;
}

async function rereadAppointments(KIV: Kiv, app: PatientsApp, isLatest: () => boolean): Promise<boolean> {
  const { listQuery, listRequest, store } = app;
  // Nobody's are shown yet.
  if (!store || !listQuery || !KIV.isLoggedIn()) return true;
  if (store.getState().reservations.status === ApiStatus.pending) return false;
  const found = await fetchAppointments(KIV, app, listQuery, { background: true }).catch(() => undefined);
  if (app.listRequest !== listRequest || app.store !== store || !isLatest()) return true;
  if (found?.answer.result !== "OK") return false;
  app.reservations = found.list;
  store.dispatch(showAppointments(KIV, found.reservations));
  return true;
}

export const fetchPatientCard =
  (KIV: Kiv, record: UserFields): Operation<void> =>
  (dispatch) => {
    forgetFoundPatient(KIV, record);
    dispatch(showCard(buildPatientCard(KIV, record)));
  };

/** The page's patient is another one from now on. */
export const changePatient =
  (KIV: Kiv, app: PatientsApp, userid: Id): Operation =>
  async (dispatch, getState) => {
    const { userid: before, ...options } = getState().global;
    // What has become of something for the patient before must not move this one's list under the hand.
    if (String(before) !== String(userid)) {
      noteLeftPage();
      gatherMessages(KIV);
    }
    dispatch(setUserid(userid));
    KIV.navigate(`patients/user/${pathSegment(userid)}`, { replace: String(before) === String(userid) });
    await dispatch(loadAppointments(KIV, app, { userid: String(userid), pastRes: pastRes(options) }));
  };

export const changeOnlyFuture =
  (KIV: Kiv, app: PatientsApp, optFutureRes: boolean): Operation =>
  async (dispatch) => {
    dispatch(setOptFutureRes(optFutureRes));
    storeListOptions(KIV, { optFutureRes });
    await dispatch(reloadAppointments(KIV, app, { pastRes: pastRes({ optFutureRes }) }));
  };

export const changeCancelledToo =
  (KIV: Kiv, optCancelledRes: boolean): Operation<void> =>
  (dispatch, getState) => {
    dispatch(setOptCancelledRes(optCancelledRes));
    storeListOptions(KIV, { optCancelledRes });
    const { rawData, data } = getState().reservations;
    if (data.future) dispatch(showAppointments(KIV, rawData));
  };

/** Cancels on the patient's behalf. Where the list stands, it shows what has become of it before it is read anew. */
export const cancelPatientAppointment = (
  KIV: Kiv,
  app: PatientsApp,
  reservation: ReservationFields,
  reason: Id,
): Promise<void> =>
  cancelForPatient(KIV, reservation, reason, (now) => {
    const { resid } = reservation;
    app.reservations.find((one) => one.get("resid") === resid)?.set(now);
    const listed = app.store?.getState().reservations.rawData ?? [];
    // Whoever has gone on to the next patient keeps that list.
    if (!listed.some((one) => one.resid === resid)) return;
    const known = listed.map((one) => (one.resid === resid ? { ...one, ...now } : one));
    app.store?.dispatch(showAppointments(KIV, known));
  });
