import { constants } from "../../core/constants.ts";
import { isOffline } from "../../core/device/offline-dialog.ts";
import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { showFailedPage } from "../../core/navigation/page-problem.ts";
import { announceChange, awaitOutcome, type Outcome } from "../../core/page/outcome.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { aboutVisit } from "../../records/about-visit.ts";
import { tellOfCancellation } from "../../records/after-cancellation.ts";
import { beginAttempt } from "../../records/latest-attempt.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { patientOf } from "../../records/reservation-patient.ts";
import { cancelReservation, fetchReservations, readReservation } from "../../records/reservation-requests.ts";
import { isReservationCancelled, isReservationUserConfirmed } from "../../records/reservation-status.ts";
import { whileSent } from "../../records/while-sent.ts";
import { empty } from "../../utilities/emptiness.ts";
import { lateRequestsArrive, untilAnswered } from "../../utilities/pending.ts";
import type { ReservationsApp } from "./index.ts";
import { isPortalFamilySelectorVisible, isRelative } from "./person.ts";
import { type AdditionalData, confirmReservation, listQuery, replaceReservation } from "./requests.ts";
import {
  amendReservation,
  awaitReservation,
  closeCheckedInBanner,
  type Operation,
  type ReservationsState,
  reservationsReceived,
  selectReservation,
  setAdditionalData,
  setCheckinConfigs,
  setFetchParams,
  setNotFetch,
  setRequesting,
  setUser,
} from "./store.ts";

/** Of a failure without an answer the patient has been told already. */
const refused =
  (KIV: Kiv, answer?: ResponseEnvelope, isQuiet = false): Operation<void> =>
  (dispatch) => {
    if (answer && !isQuiet) KIV.execute("KIV:alert", { type: "danger", msg: answer.msg });
    dispatch(setRequesting(false));
  };

const withoutAnswer = () => undefined;

/** The page drops its state when it is left; what still runs for that state must not touch another page. */
const isOnPage = (KIV: Kiv, state: ReservationsState): boolean => {
  const app = KIV.getSubApp("ReservationsApp") as ReservationsApp | undefined;
  return !app || app.store?.getState() === state;
};

/** Reads an appointment by its id that the list does not hold, such as a relative's that a message leads to. */
const selectUnlisted =
  (KIV: Kiv, resid: Id): Operation =>
  async (dispatch, getState) => {
    const route = KIV.getCurrentRoute();
    const answer = await readReservation(KIV, resid);
    // Whoever has gone on meanwhile stays there.
    if (KIV.getCurrentPage() !== "reservations" || KIV.getCurrentRoute() !== route) return;
    if (!answer || answer.result === "EXCEPTION" || answer.exception === NO_ANSWER) {
      // It may well be there: another try finds it.
      showFailedPage(KIV, "reservations", route ?? "reservations");
      return;
    }
    if (answer.result !== "OK" || !answer.return) {
      const isRefused = answer.result === "ERROR";
      const msg = [answer.msg || t("Something Went Wrong"), isRefused && t("Kiv Link Of Another Account")];
      const alert = { type: "warning", msg: msg.filter(Boolean).join(" ") } as const;
      KIV.changePage("reservations", null, { replace: true, alert });
      return;
    }
    const reservation = { ...answer.return, resid };
    const patient = patientOf(KIV, reservation);
    if (
      isPortalFamilySelectorVisible(KIV) &&
      isRelative(KIV, patient) &&
      String(patient) !== String(getState().userid)
    ) {
      dispatch(setUser(patient ?? null));
      await dispatch(fetchReservationList(KIV, resid));
    } else dispatch(selectReservation(reservation));
  };

/** Ids are texts, as in the page's route. */
export const selectReservationById =
  (KIV: Kiv, resid: Id): Operation =>
  async (dispatch, getState) => {
    const found = getState().reservations.data.find((one) => one.resid === resid);
    if (found) dispatch(selectReservation(found));
    else await dispatch(selectUnlisted(KIV, resid));
  };

/** Answers whether the list has arrived. A quiet request leaves what stands on the page until then. */
export const fetchReservationList =
  (KIV: Kiv, selectResid?: Id, isQuiet = false): Operation<Promise<boolean>> =>
  async (dispatch, getState) => {
    if (!isQuiet) dispatch(setRequesting(true));
    if (selectResid !== undefined) dispatch(awaitReservation(selectResid));
    const query = listQuery(KIV, getState().userid);
    dispatch(setFetchParams(query));
    const list = await fetchReservations(KIV, query, isQuiet ? { background: true } : undefined).catch(withoutAnswer);
    // After a quick change of relative only the latest list belongs to the person who is shown.
    if (getState().reservations.fetchParams !== query) return false;
    if (list?.answer.result !== "OK") {
      // An empty list would say that there are no appointments, and an appointment's page nothing at all.
      const hasNothing = getState().reservations.data.length === 0;
      const isPageMissing =
        hasNothing && isOnPage(KIV, getState()) && KIV.isLoggedIn() && KIV.getCurrentPage() === "reservations";
      if (isPageMissing) showFailedPage(KIV, "reservations", KIV.getCurrentRoute() ?? "reservations");
      // Such a page speaks of the connection itself, and leaves what stands above it, such as the thanks for a payment.
      const isExplained = isPageMissing && list?.answer.exception === NO_ANSWER;
      dispatch(refused(KIV, isExplained ? undefined : list?.answer, isQuiet || !isOnPage(KIV, getState())));
      return false;
    }
    const additional: AdditionalData = list.answer.additional_data ?? {};
    dispatch(setAdditionalData(additional));
    dispatch(reservationsReceived(list.reservations));
    dispatch(setCheckinConfigs(additional.checkin_reservation_additional_fields_configurations_by_instance));
    // Whoever has opened another appointment while this one was being changed stays there.
    const open = getState().reservation?.resid ?? getState().awaited;
    if (open && isOnPage(KIV, getState())) await dispatch(selectReservationById(KIV, open));
    return true;
  };

/** Behind the page, after something else than the page has changed an appointment. */
export const refreshReservations = (KIV: Kiv): Operation<Promise<boolean>> =>
  fetchReservationList(KIV, undefined, true);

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
    if (selectResid !== undefined) await dispatch(selectReservationById(KIV, selectResid));
    if (reservations.notFetch) dispatch(setNotFetch(false));
    else dispatch(reservationsReceived(reservations.data));
  };

export const clearSelectedReservation = (): Operation<void> => (dispatch) => {
  dispatch(selectReservation(null));
  dispatch(closeCheckedInBanner());
};

interface Change {
  /** As it was when the patient decided. */
  reservation: ReservationFields;
  request(outcome: Outcome): Promise<ResponseEnvelope>;
  /** Whether the appointment, as the platform has it now, carries the change. */
  isMade(reservation: ReservationFields): boolean;
  /** What it makes of the appointment, for as long as the platform cannot be asked. */
  made: ReservationFields;
  /** What the patient reads when only a look at the appointment has shown that it arrived. */
  arrived?: string;
  /** Tells the rest of the app. */
  onDone(): void;
}

/** Looks at the appointment itself: true or false for what has become of a change, nothing when nobody can tell. */
const lookUp =
  (KIV: Kiv, wanted: Change, outcome: Outcome, isUnderWay: boolean): Operation<Promise<boolean | undefined>> =>
  async (dispatch, getState) => {
    const { reservation, isMade } = wanted;
    KIV.clearResponseCacheItemsByJsonFn("reservations");
    // Whoever has opened another appointment, or its question, keeps it in sight.
    if (!(await dispatch(fetchReservationList(KIV, undefined, !outcome.isHere())))) return undefined;
    const { resid } = reservation;
    // The list may be another member's of the family by now, and lacks what is long past.
    const listed = getState().reservations.data.find((one) => one.resid === resid);
    const found = listed ?? (await readReservation(KIV, resid ?? ""))?.return;
    if (!found) return undefined;
    if (isMade(found)) return true;
    if (!isUnderWay) return false;
    if (outcome.isHere()) dispatch(setRequesting(true));
    await lateRequestsArrive();
    return dispatch(lookUp(KIV, wanted, outcome, false));
  };

/** Sends a change of an appointment, tells what has become of it and shows the appointments as they are afterwards. */
const change =
  (KIV: Kiv, wanted: Change, attempt = beginAttempt(wanted.reservation.resid)): Operation =>
  async (dispatch, getState) => {
    const { reservation, request, made, arrived = t("Kiv Change Arrived"), onDone } = wanted;
    if (isOffline(KIV)) return;
    const outcome = awaitOutcome(KIV, { about: aboutVisit(KIV, reservation) });
    const tell = (type: "success" | "warning" | "danger", msg?: string) => outcome.tell({ type, msg });
    const tellOutcome = (isMade: boolean) => {
      if (isMade) onDone();
      tell(isMade ? "success" : "warning", isMade ? arrived : t("Kiv Change Not Made"));
    };
    /** The look-up has told this page, if it still stands; the person may be on another one that shows appointments. */
    const tellOtherPages = () => {
      if (!isOnPage(KIV, getState())) announceChange(KIV, "appointments");
    };
    dispatch(setRequesting(true));
    const answer = await request(outcome).catch(withoutAnswer);
    if (answer?.result === "OK") {
      onDone();
      dispatch(amendReservation({ resid: reservation.resid ?? "", fields: made }));
      dispatch(setRequesting(false));
      tell("success", answer.msg);
      return;
    }
    const isUnanswered = answer?.exception === NO_ANSWER;
    if (!KIV.isLoggedIn()) {
      dispatch(setRequesting(false));
      if (answer) tell(isUnanswered ? "warning" : "danger", isUnanswered ? t("Kiv Change Unknown") : answer.msg);
      return;
    }
    // A refusal may mean that an earlier try, whose answer was lost, has arrived.
    const isMade = await dispatch(lookUp(KIV, wanted, outcome, isUnanswered));
    tellOtherPages();
    // A later attempt speaks for itself.
    if (isUnanswered && attempt.aborted) return;
    if (isMade || (isUnanswered && isMade === false)) {
      tellOutcome(isMade);
    } else if (answer && !isUnanswered) {
      tell("danger", answer.msg);
    } else if (isUnanswered) {
      tell("warning", t("Kiv Change Unknown"));
      const sender = KIV.getLoggedUserId();
      const isAsked = () => !attempt.aborted && KIV.getLoggedUserId() === sender;
      const lookAgain = async () => {
        const found = isAsked() ? await untilAnswered(() => dispatch(lookUp(KIV, wanted, outcome, false))) : undefined;
        if (found === undefined || !isAsked()) return;
        tellOutcome(found);
        tellOtherPages();
      };
      window.addEventListener("online", lookAgain, { once: true, signal: attempt });
    }
  };

export const cancelAppointment =
  (KIV: Kiv, reservation: ReservationFields, reason: Id): Operation =>
  (dispatch) => {
    const cancellation: Change = {
      reservation,
      request: (outcome) => cancelReservation(KIV, reservation, reason, outcome),
      isMade: isReservationCancelled,
      made: { is_pending: constants.RES_USER_CANCELLED },
      arrived: t("Kiv Cancellation Arrived"),
      onDone: () => tellOfCancellation(KIV, reservation),
    };
    return whileSent(KIV, reservation, (attempt) => dispatch(change(KIV, cancellation, attempt)));
  };

export const confirmAppointment = (KIV: Kiv, reservation: ReservationFields): Operation =>
  change(KIV, {
    reservation,
    request: (outcome) => confirmReservation(KIV, reservation, outcome),
    isMade: isReservationUserConfirmed,
    made: { is_pending: constants.RES_USER_CONFIRMED, is_confirmable: 0 },
    onDone: () => announceChange(KIV, "appointments"),
  });

/** Gives the earlier appointment back in whose place this one was offered. */
export const replaceAppointment = (KIV: Kiv, reservation: ReservationFields): Operation =>
  change(KIV, {
    reservation,
    request: (outcome) =>
      replaceReservation(KIV, reservation.resid ?? "", reservation.replaceable_resid ?? "", outcome),
    isMade: ({ replaceable_resid }) => empty(replaceable_resid),
    made: { replaceable_resid: "", replace_reservation_text: "" },
    onDone: () => announceChange(KIV, "appointments"),
  });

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
