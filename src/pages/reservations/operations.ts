import { constants } from "../../core/constants.ts";
import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { showFailedPage } from "../../core/navigation/page-problem.ts";
import { type ChangeKind, type ChangePage, makeChange } from "../../core/page/ledger.ts";
import { announceChange, type Outcome } from "../../core/page/outcome.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { aboutVisit, visitInLedger } from "../../records/about-visit.ts";
import { healthRecordUser } from "../../records/health-record-user.ts";
import { isOfFamily, keepForItsPerson } from "../../records/link-of-other.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { patientOf } from "../../records/reservation-patient.ts";
import { cancelReservation, fetchReservations, readReservation } from "../../records/reservation-requests.ts";
import { isReservationCancelled } from "../../records/reservation-status.ts";
import { offerThatStays } from "../../records/swap-terms.ts";
import { cancellation, cancelledVisit, confirmation, refusal, replacement } from "../../records/visit-changes.ts";
import { history } from "../../screen/index.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import type { ReservationsApp } from "./index.ts";
import { isPortalFamilySelectorVisible } from "./person.ts";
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

/**
 * Reads an appointment by its id that the list does not hold, such as a relative's that a message leads to. Answers
 * whether it was found.
 */
const selectUnlisted =
  (KIV: Kiv, resid: Id): Operation<Promise<boolean>> =>
  async (dispatch, getState) => {
    const route = KIV.getCurrentRoute();
    const answer = await readReservation(KIV, resid);
    // Whoever has gone on meanwhile stays there.
    if (KIV.getCurrentPage() !== "reservations" || KIV.getCurrentRoute() !== route) return false;
    const { reservation: shown } = getState();
    if (answer?.result !== "OK" && shown?.resid === resid) {
      // Only looked at again: as long as nobody can tell more, it stands as it was. A code names another reason, such as a
      // session that is over.
      const isGone = answer?.result === "ERROR" && !answer.exception;
      if (isGone && !isReservationCancelled(shown)) {
        const msg = t("Kiv Visit Removed", [aboutVisit(KIV, shown)]);
        KIV.changePage("reservations", null, { replace: true, alert: { type: "warning", msg } });
      }
      return false;
    }
    if (!answer || answer.result === "EXCEPTION" || answer.exception === NO_ANSWER) {
      // It may well be there: another try finds it.
      showFailedPage(KIV, "reservations", route ?? "reservations");
      return false;
    }
    if (answer.result !== "OK" || !answer.return) {
      const isRefused = answer.result === "ERROR";
      // Each visit without an account has a record, and a code, of its own.
      const whose = KIV.isOneTimeUser()
        ? t("Kiv Link Of Earlier Visit")
        : `${t("Kiv Link Of Another Account")} ${t("Kiv Link Of Visit Alone")}`;
      const msg = [answer.msg || t("Something Went Wrong"), isRefused && whose];
      const alert = { type: "warning", msg: msg.filter(Boolean).join(" ") } as const;
      KIV.changePage("reservations", null, { replace: true, alert });
      if (isRefused) keepForItsPerson(KIV, route);
      return false;
    }
    const reservation = { ...answer.return, resid };
    const patient = patientOf(KIV, reservation);
    if (
      isPortalFamilySelectorVisible(KIV) &&
      isOfFamily(KIV, patient) &&
      String(patient) !== String(getState().userid)
    ) {
      dispatch(setUser(patient ?? null));
      return dispatch(fetchReservationList(KIV, resid));
    }
    dispatch(selectReservation(reservation));
    return true;
  };

/** Ids are texts, as in the page's route. */
export const selectReservationById =
  (KIV: Kiv, resid: Id): Operation<Promise<boolean>> =>
  async (dispatch, getState) => {
    const found = getState().reservations.data.find((one) => one.resid === resid);
    if (!found) return dispatch(selectUnlisted(KIV, resid));
    dispatch(selectReservation(found));
    return true;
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
      // A list that has not come would say that there are no other appointments, and an appointment's page nothing at all.
      const { data, isWhole, requesting } = getState().reservations;
      const isListMissing = !isWhole && selectResid === undefined;
      const hasNothing = requesting && (data.length === 0 || isListMissing);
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
    return !open || !isOnPage(KIV, getState()) || dispatch(selectReservationById(KIV, open));
  };

/** Nobody should set out for a visit that was cancelled or moved while the phone was in a pocket. */
export async function rereadReservations(KIV: Kiv, { store }: ReservationsApp): Promise<boolean> {
  if (!store || store.getState().reservations.requesting) return false;
  return store.dispatch(fetchReservationList(KIV, undefined, true));
}

/** Fetches the list once for each person, or again with `force`. */
export const loadReservationsIfNeeded =
  (KIV: Kiv, force = false, selectResid?: Id): Operation =>
  async (dispatch, getState) => {
    const { userid, reservations } = getState();
    const { data, fetchParams, isWhole } = reservations;
    const isListMissing = selectResid === undefined && !isWhole;
    const isMissing = data.length === 0 || isListMissing || fetchParams.userid !== (userid ?? undefined);
    if (!reservations.notFetch && (isMissing || force)) {
      await dispatch(fetchReservationList(KIV, selectResid));
      return;
    }
    if (selectResid !== undefined) await dispatch(selectReservationById(KIV, selectResid));
    if (reservations.notFetch) dispatch(setNotFetch(false));
    else dispatch(setRequesting(false));
  };

export const clearSelectedReservation = (): Operation<void> => (dispatch) => {
  dispatch(selectReservation(null));
  dispatch(closeCheckedInBanner());
};

/** Sends a change of an appointment, and shows the appointment as it is afterwards. */
const change =
  <Data extends object>(
    KIV: Kiv,
    kind: ChangeKind<Data, ReservationFields>,
    reservation: ReservationFields,
    data: Data,
    /** What it makes of the appointment, for as long as the platform cannot be asked. */
    made: ReservationFields,
    send: (outcome: Outcome) => Promise<ResponseEnvelope>,
    show?: ChangePage<ReservationFields>["show"],
    /** Another visit that is given up with it. */
    givenUp?: Id | null,
  ): Operation =>
  async (dispatch) => {
    dispatch(setRequesting(true));
    await makeChange(KIV, kind, {
      ...visitInLedger(KIV, reservation),
      data,
      send,
      ...(show && { show }),
      onKnown({ state, now = state === "made" ? made : {} }) {
        dispatch(amendReservation({ resid: reservation.resid ?? "", fields: now }));
        if (givenUp && state === "made") {
          dispatch(amendReservation({ resid: givenUp, fields: { is_pending: constants.RES_USER_CANCELLED } }));
        }
        dispatch(setRequesting(false));
        // The clinic may have changed or removed it.
        if (state === "refused") announceChange(KIV, "appointments");
      },
    });
    dispatch(setRequesting(false));
  };

export const cancelAppointment =
  (KIV: Kiv, reservation: ReservationFields, reason: Id): Operation =>
  (dispatch, getState) =>
    dispatch(
      change(
        KIV,
        cancellation,
        reservation,
        cancelledVisit(reservation, offerThatStays(KIV, reservation, getState().reservations.data)),
        { is_pending: constants.RES_USER_CANCELLED },
        (outcome) => cancelReservation(KIV, reservation, reason, outcome),
      ),
    );

export const confirmAppointment = (KIV: Kiv, reservation: ReservationFields): Operation =>
  change(
    KIV,
    confirmation,
    reservation,
    { resid: reservation.resid ?? "" },
    { is_pending: constants.RES_USER_CONFIRMED, is_confirmable: 0 },
    (outcome) => confirmReservation(KIV, reservation, outcome),
  );

/** Gives the later appointment back in whose place this one was offered. */
export const replaceAppointment = (KIV: Kiv, reservation: ReservationFields): Operation =>
  change(
    KIV,
    replacement,
    reservation,
    { resid: reservation.resid ?? "" },
    { replaceable_resid: "", replace_reservation_text: "" },
    (outcome) => replaceReservation(KIV, reservation.resid ?? "", reservation.replaceable_resid ?? "", outcome),
    undefined,
    reservation.replaceable_resid,
  );

/** Leaves an earlier time to others, and leads to the visit that stands. */
export const refuseOffer =
  (KIV: Kiv, offered: ReservationFields, later?: ReservationFields): Operation =>
  async (dispatch, getState) => {
    const person = getState().userid ?? undefined;
    const { resid = "" } = offered;
    await dispatch(
      change(
        KIV,
        refusal,
        offered,
        { resid: resid ?? "", later: later && pickKeys(later, ["start_date", "startTime"]) },
        { is_pending: constants.RES_USER_CANCELLED },
        (outcome) => cancelReservation(KIV, offered, "", outcome),
        ({ state }, alert, outcome) => {
          if (state !== "made") outcome.tell(alert);
          else
            history.leadOn(() =>
              later?.resid
                ? KIV.goToPrintReservation(later.resid, person, alert)
                : KIV.goToMyReservations(person, alert),
            );
        },
      ),
    );
  };

/** Appointments made at the clinic itself arrive a while after the patient has signed in. */
export const waitForReservationsSync =
  (KIV: Kiv): Operation =>
  async (dispatch) => {
    const user = healthRecordUser(KIV);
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
