import { constants } from "../../core/constants.ts";
import { isOffline } from "../../core/device/offline-dialog.ts";
import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { showFailedPage } from "../../core/navigation/page-problem.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { tellOfCancellation } from "../../records/after-cancellation.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { cancelReservation, fetchReservations } from "../../records/reservation-requests.ts";
import { isReservationCancelled, isReservationUserConfirmed } from "../../records/reservation-status.ts";
import { empty } from "../../utilities/emptiness.ts";
import { lateRequestsArrive, untilAnswered } from "../../utilities/pending.ts";
import { type AdditionalData, confirmReservation, listQuery, replaceReservation } from "./requests.ts";
import {
  amendReservation,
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
    else if (KIV.getCurrentPage() === "reservations") KIV.changePage("reservations", null, { replace: true });
  };

/** Answers whether the list has arrived. */
export const fetchReservationList =
  (KIV: Kiv, selectResid?: Id): Operation<Promise<boolean>> =>
  async (dispatch, getState) => {
    dispatch(setRequesting(true));
    const query = listQuery(KIV, getState().userid);
    dispatch(setFetchParams(query));
    const list = await fetchReservations(KIV, query).catch(withoutAnswer);
    // After a quick change of relative only the latest list belongs to the person who is shown.
    if (getState().reservations.fetchParams !== query) return false;
    if (list?.answer.result !== "OK") {
      // An empty list would say that there are no appointments, and an appointment's page nothing at all.
      const hasNothing = getState().reservations.data.length === 0;
      const isPageMissing = hasNothing && KIV.isLoggedIn() && KIV.getCurrentPage() === "reservations";
      if (isPageMissing) showFailedPage(KIV, "reservations", KIV.getCurrentRoute() ?? "reservations");
      // Such a page speaks of the connection itself, and leaves what stands above it, such as the thanks for a payment.
      const isExplained = isPageMissing && list?.answer.exception === NO_ANSWER;
      dispatch(refused(KIV, isExplained ? undefined : list?.answer));
      return false;
    }
    const additional: AdditionalData = list.answer.additional_data ?? {};
    dispatch(setAdditionalData(additional));
    dispatch(reservationsReceived(list.reservations));
    dispatch(setCheckinConfigs(additional.checkin_reservation_additional_fields_configurations_by_instance));
    // Whoever has opened another appointment while this one was being changed stays there.
    const open = getState().reservation?.resid;
    if (selectResid !== undefined) dispatch(selectReservationById(KIV, open ?? selectResid));
    return true;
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

interface Change {
  resid: Id;
  request(): Promise<ResponseEnvelope>;
  /** Whether the appointment, as the platform has it now, carries the change. */
  isMade(reservation: ReservationFields): boolean;
  /** What it makes of the appointment, for as long as the platform cannot be asked. */
  made: ReservationFields;
  /** Whether the appointment's page stays open. */
  staysOpen?: boolean;
  onDone?(): void;
}

/** Looks at the appointment itself: true or false for what has become of a change, nothing when nobody can tell. */
const lookUp =
  (KIV: Kiv, wanted: Change, isUnderWay: boolean): Operation<Promise<boolean | undefined>> =>
  async (dispatch, getState) => {
    const { resid, isMade, staysOpen } = wanted;
    KIV.clearResponseCacheItemsByJsonFn("reservations");
    if (!(await dispatch(fetchReservationList(KIV, staysOpen ? resid : undefined)))) return undefined;
    const found = getState().reservations.data.find((one) => one.resid === resid);
    if (found && isMade(found)) return true;
    if (!isUnderWay) return false;
    dispatch(setRequesting(true));
    await lateRequestsArrive();
    return dispatch(lookUp(KIV, wanted, false));
  };

/** Sends a change of an appointment, tells what has become of it and shows the list as it is afterwards. */
const change =
  (KIV: Kiv, wanted: Change): Operation =>
  async (dispatch) => {
    const { resid, request, made, staysOpen, onDone } = wanted;
    const tell = (type: "success" | "warning" | "danger", msg?: string) => KIV.execute("KIV:alert", { type, msg });
    const tellOutcome = (isMade: boolean) => {
      if (isMade) onDone?.();
      tell(isMade ? "success" : "warning", t(isMade ? "Kiv Change Arrived" : "Kiv Change Not Made"));
    };
    if (isOffline(KIV)) return;
    const sender = KIV.getLoggedUserId();
    dispatch(setRequesting(true));
    const answer = await request().catch(withoutAnswer);
    if (answer?.result === "OK") {
      onDone?.();
      tell("success", answer.msg);
      const isListed = await dispatch(fetchReservationList(KIV, staysOpen ? resid : undefined));
      if (isListed || !KIV.isLoggedIn()) return;
      // The failure of the list has covered the good news, and the page still shows the appointment as it was.
      dispatch(amendReservation({ resid, fields: made }));
      tell("success", answer.msg);
      return;
    }
    if (!KIV.isLoggedIn()) {
      dispatch(setRequesting(false));
      return;
    }
    // A refusal may mean that an earlier try, whose answer was lost, has arrived.
    const isUnanswered = answer?.exception === NO_ANSWER;
    const isMade = await dispatch(lookUp(KIV, wanted, isUnanswered));
    if (isMade || (isUnanswered && isMade === false)) {
      tellOutcome(isMade);
    } else if (answer && !isUnanswered) {
      tell("danger", answer.msg);
    } else if (isUnanswered) {
      tell("warning", t("Kiv Change Unknown"));
      const lookAgain = async () => {
        if (KIV.getLoggedUserId() !== sender) return;
        const found = await untilAnswered(() => dispatch(lookUp(KIV, wanted, false)));
        if (found !== undefined && KIV.getLoggedUserId() === sender) tellOutcome(found);
      };
      window.addEventListener("online", lookAgain, { once: true });
    }
  };

export const cancelAppointment =
  (KIV: Kiv, resid: Id, reason: Id, selectAfter = false): Operation =>
  async (dispatch, getState) => {
    const reservation = getState().reservations.data.find((one) => one.resid === resid) ?? { resid };
    const cancellation: Change = {
      resid,
      request: () => cancelReservation(KIV, reservation, reason),
      isMade: isReservationCancelled,
      made: { is_pending: constants.RES_USER_CANCELLED },
      staysOpen: selectAfter,
      onDone: () => tellOfCancellation(KIV, reservation),
    };
    await dispatch(change(KIV, cancellation));
  };

export const confirmAppointment = (KIV: Kiv, reservation: ReservationFields): Operation =>
  change(KIV, {
    resid: reservation.resid ?? "",
    request: () => confirmReservation(KIV, reservation),
    isMade: isReservationUserConfirmed,
    made: { is_pending: constants.RES_USER_CONFIRMED, is_confirmable: 0 },
    staysOpen: true,
  });

/** Gives the earlier appointment back in whose place this one was offered. */
export const replaceAppointment =
  (KIV: Kiv, resid: Id): Operation =>
  async (dispatch, getState) => {
    const replaced = getState().reservations.data.find((one) => one.resid === resid)?.replaceable_resid;
    const replacement: Change = {
      resid,
      request: () => replaceReservation(KIV, resid, replaced ?? ""),
      isMade: ({ replaceable_resid }) => empty(replaceable_resid),
      made: { replaceable_resid: "", replace_reservation_text: "" },
      staysOpen: true,
    };
    await dispatch(change(KIV, replacement));
  };

/** Appointments made at the clinic itself arrive a while after the patient has signed in. */
export const waitForReservationsSync =
  (KIV: Kiv): Operation =>
  async (dispatch) => {
    const user = KIV.getLoggedUser();
    if (!user || user.isReservationsSynced()) return;
    const tell = (type: "warning" | "success" | "danger", msg: string) => KIV.execute("KIV:alert", { type, msg });
    tell("warning", t("Reservations Syncing"));
    // The checks end with the page, so that their time is up without a word of the platform.
    let hasLeft = false;
    const leave = () => {
      hasLeft = true;
    };
    window.addEventListener("hashchange", leave, { once: true });
    try {
      await user.notifyOnReservationsSynced();
    } catch (failure) {
      const isLate = (failure as { type?: string } | undefined)?.type === "maxExecutionTime";
      if (isLate && !hasLeft) tell("danger", t("Reservations Sync Fail"));
      return;
    }
    tell("success", t("Reservations Sync Success"));
    await dispatch(loadReservationsIfNeeded(KIV, true));
  };
