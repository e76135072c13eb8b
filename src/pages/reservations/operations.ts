import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { tellOfCancellation } from "./after-cancellation.ts";
import { cancelReservation, confirmReservation, fetchReservations, listQuery, replaceReservation } from "./requests.ts";
import {
  closeCheckedInBanner,
  type Operation,
  reservationsReceived,
  selectReservation,
  setAdditionalData,
  setCheckinConfigs,
  setFetchParams,
  setNotFetch,
  setRequesting,
} from "./store.ts";

/** Of a failure without an answer the patient has been told already. */
const refused =
  (KIV: Kiv, answer?: ResponseEnvelope): Operation<void> =>
  (dispatch) => {
    if (answer) KIV.execute("KIV:alert", { type: "danger", msg: answer.msg });
    dispatch(setRequesting(false));
  };

const withoutAnswer = () => undefined;

/** Ids are texts, as in the page's route. An appointment that is not there leads to the list. */
export const selectReservationById =
  (KIV: Kiv, resid: Id): Operation<void> =>
  (dispatch, getState) => {
    const found = getState().reservations.data.find((one) => one.resid === resid);
    if (found) dispatch(selectReservation(found));
    // Whoever has gone to another page while the list was loading stays there.
    else if (KIV.getCurrentPage() === "reservations") KIV.changePage("reservations");
  };

export const fetchReservationList =
  (KIV: Kiv, selectResid?: Id): Operation =>
  async (dispatch, getState) => {
    dispatch(setRequesting(true));
    const query = listQuery(KIV, getState().userid);
    dispatch(setFetchParams(query));
    const list = await fetchReservations(KIV, query).catch(withoutAnswer);
    // After a quick change of relative only the latest list belongs to the person who is shown.
    if (getState().reservations.fetchParams !== query) return;
    if (list?.answer.result !== "OK") {
      dispatch(refused(KIV, list?.answer));
      return;
    }
    const additional = list.answer.additional_data ?? {};
    dispatch(setAdditionalData(additional));
    dispatch(reservationsReceived(list.reservations));
    dispatch(setCheckinConfigs(additional.checkin_reservation_additional_fields_configurations_by_instance));
    // Whoever has opened another appointment while this one was being changed stays there.
    const open = getState().reservation?.resid;
    if (selectResid !== undefined) dispatch(selectReservationById(KIV, open ?? selectResid));
  };

/** Fetches the list once for each person, or again with `force`. */
export const loadReservationsIfNeeded =
  (KIV: Kiv, force = false, selectResid?: Id): Operation =>
  async (dispatch, getState) => {
    const { userid, reservations } = getState();
    const isMissing = reservations.data.length === 0 || reservations.fetchParams.userid !== (userid ?? undefined);
    if (!reservations.notFetch && (isMissing || force)) {
      await dispatch(fetchReservationList(KIV, selectResid));
      return;
    }
    if (selectResid !== undefined) dispatch(selectReservationById(KIV, selectResid));
    if (reservations.notFetch) dispatch(setNotFetch(false));
    else dispatch(reservationsReceived(reservations.data));
  };

export const clearSelectedReservation = (): Operation<void> => (dispatch) => {
  dispatch(selectReservation(null));
  dispatch(closeCheckedInBanner());
};

/** Sends a change of an appointment, tells its outcome and shows the list as it is afterwards. */
const change =
  (KIV: Kiv, resid: Id | undefined, request: () => Promise<ResponseEnvelope>, onDone?: () => void): Operation =>
  async (dispatch) => {
    dispatch(setRequesting(true));
    const answer = await request().catch(withoutAnswer);
    if (answer?.result !== "OK") {
      dispatch(refused(KIV, answer));
      return;
    }
    onDone?.();
    KIV.execute("KIV:alert", { type: "success", msg: answer.msg });
    await dispatch(fetchReservationList(KIV, resid));
  };

export const cancelAppointment =
  (KIV: Kiv, resid: Id, reason: Id, selectAfter = false): Operation =>
  async (dispatch, getState) => {
    const reservation = getState().reservations.data.find((one) => one.resid === resid) ?? { resid };
    const cancel = () => cancelReservation(KIV, reservation, reason);
    await dispatch(change(KIV, selectAfter ? resid : undefined, cancel, () => tellOfCancellation(KIV, reservation)));
  };

export const confirmAppointment = (KIV: Kiv, resid: Id): Operation =>
  change(KIV, resid, () => confirmReservation(KIV, resid));

/** Gives the earlier appointment back in whose place this one was offered. */
export const replaceAppointment =
  (KIV: Kiv, resid: Id): Operation =>
  async (dispatch, getState) => {
    const replaced = getState().reservations.data.find((one) => one.resid === resid)?.replaceable_resid;
    await dispatch(change(KIV, resid, () => replaceReservation(KIV, resid, replaced ?? "")));
  };

/** Appointments made at the clinic itself arrive a while after the patient has signed in. */
export const waitForReservationsSync =
  (KIV: Kiv): Operation =>
  async (dispatch) => {
    const user = KIV.getLoggedUser();
    if (!user || user.isReservationsSynced()) return;
    const tell = (type: "warning" | "success" | "danger", msg: string) => KIV.execute("KIV:alert", { type, msg });
    tell("warning", t("Reservations Syncing"));
    try {
      await user.notifyOnReservationsSynced();
    } catch (failure) {
      const isLate = (failure as { type?: string } | undefined)?.type === "maxExecutionTime";
      if (isLate) tell("danger", t("Reservations Sync Fail"));
      return;
    }
    tell("success", t("Reservations Sync Success"));
    await dispatch(loadReservationsIfNeeded(KIV, true));
  };
