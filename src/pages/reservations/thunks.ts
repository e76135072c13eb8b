import { constants } from "../../core/constants.ts";
import type { Kiv } from "../../core/kiv.ts";
import { showErrorPage } from "../../core/navigation/error-page.ts";
import { type ChangeCallbacks, type ChangeKind, submitChange } from "../../core/page/change-tracker.ts";
import { invalidateData, type RequestContext } from "../../core/page/request-context.ts";
import type { Id, ResponseEnvelope } from "../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import { appRouter } from "../../framework/index.ts";
import {
  cancellationChange,
  confirmationChange,
  createCancellationData,
  offerAcceptanceChange,
  offerRefusalChange,
} from "../../records/appointment-changes.ts";
import { getAppointmentChangeTrackerFields, getAppointmentNameWithTime } from "../../records/appointment-name.ts";
import { getOfferStillValidText } from "../../records/earlier-appointment-terms.ts";
import { getLoggedHealthRecordUser } from "../../records/health-record-user.ts";
import { isUserOrFamilyMember, reopenLinkAfterUserSwitch } from "../../records/link-for-other-user.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { getPatientId } from "../../records/reservation-patient.ts";
import { cancelReservation, fetchReservations, fetchUncachedReservation } from "../../records/reservation-requests.ts";
import { isReservationCancelled } from "../../records/reservation-status.ts";
import { t } from "../../translations/translator.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import type { ReservationsApp } from "./index.ts";
import { isPortalFamilySelectorVisible } from "./list-user.ts";
import { confirmReservation, getListQuery, type ReceivedClinicSettings, replaceReservation } from "./requests.ts";
import {
  closeCheckedInBanner,
  type ReservationsState,
  type ReservationsThunk,
  reservationsReceived,
  selectReservation,
  setCheckinConfigs,
  setFetchParams,
  setListUser,
  setReceivedClinicSettings,
  setRequesting,
  setResidToSelect,
  setSkipsNextFetch,
  updateReservationFields,
} from "./store.ts";

/**
 * Hides the spinner and shows the error of a failed request, unless `isSilent`. Without a response, shows no alert,
 * because the user has already seen an alert or an error page.
 */
const handleFailedRequest =
  (KIV: Kiv, response?: ResponseEnvelope, isSilent = false): ReservationsThunk<void> =>
  (dispatch) => {
    if (response && !isSilent) KIV.execute("KIV:alert", { type: "danger", msg: response.msg });
    dispatch(setRequesting(false));
  };

const returnUndefined = () => undefined;

/**
 * Returns whether the state belongs to the page on the screen. The page deletes its store when the user leaves, and
 * late responses must not change another page.
 */
const isStateOfCurrentPage = (KIV: Kiv, state: ReservationsState): boolean => {
  const app = KIV.getSubApp("ReservationsApp") as ReservationsApp | undefined;
  return !app || app.store?.getState() === state;
};

/**
 * Fetches and selects an appointment that is not in the list, for example one of a family member from a link. Returns
 * whether this was successful. If the page has nothing to show, opens the list or an error page.
 */
const fetchAndSelectReservation =
  (KIV: Kiv, resid: Id): ReservationsThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const route = KIV.getCurrentRoute();
    const response = await fetchUncachedReservation(KIV, resid);
    // Ignores the response if the user has opened another page meanwhile.
    if (KIV.getCurrentPage() !== "reservations" || KIV.getCurrentRoute() !== route) return false;
    const { reservation: shownReservation } = getState();
    if (response?.result !== "OK" && shownReservation?.resid === resid) {
      // Keeps showing the appointment if only the refresh failed. For a deleted appointment, the platform returns an
      // error without a code. A code means another reason, such as an expired session.
      const isDeleted = response?.result === "ERROR" && !response.exception;
      if (isDeleted && !isReservationCancelled(shownReservation)) {
        const msg = t("Kiv Visit Removed", [getAppointmentNameWithTime(KIV, shownReservation)]);
        KIV.changePage("reservations", null, { replace: true, alert: { type: "warning", msg } });
      }
      return false;
    }
    if (!response || response.result === "EXCEPTION" || response.exception === NO_RESPONSE_EXCEPTION) {
      // Shows an error page with a retry button, because the appointment may exist.
      showErrorPage(KIV, "reservations", route ?? "reservations");
      return false;
    }
    if (response.result !== "OK" || !response.return) {
      const isRefused = response.result === "ERROR";
      // Tells one-time users that the link may belong to an earlier appointment, because each appointment has its own
      // record and code.
      const hintText = KIV.isOneTimeUser()
        ? t("Kiv Link Of Earlier Visit")
        : `${t("Kiv Link Of Another Account")} ${t("Kiv Link Of Visit Alone")}`;
      const msg = [response.msg || t("Something Went Wrong"), isRefused && hintText];
      const alert = { type: "warning", msg: msg.filter(Boolean).join(" ") } as const;
      KIV.changePage("reservations", null, { replace: true, alert });
      if (isRefused) reopenLinkAfterUserSwitch(KIV, route);
      return false;
    }
    const reservation = { ...response.return, resid };
    const patient = getPatientId(KIV, reservation);
    if (
      isPortalFamilySelectorVisible(KIV) &&
      isUserOrFamilyMember(KIV, patient) &&
      String(patient) !== String(getState().userid)
    ) {
      dispatch(setListUser(patient ?? null));
      return dispatch(fetchReservationList(KIV, resid));
    }
    dispatch(selectReservation(reservation));
    return true;
  };

/**
 * Selects an appointment by its id, and fetches it if the list does not contain it. Ids are strings, as in the page's
 * route.
 */
export const selectReservationById =
  (KIV: Kiv, resid: Id): ReservationsThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const listedReservation = getState().reservations.data.find((reservation) => reservation.resid === resid);
    if (!listedReservation) return dispatch(fetchAndSelectReservation(KIV, resid));
    dispatch(selectReservation(listedReservation));
    return true;
  };

/**
 * Fetches the list, and selects the appointment that the page shows. Returns whether this was successful. A silent
 * request keeps the current list until the response arrives.
 */
export const fetchReservationList =
  (KIV: Kiv, selectResid?: Id, isSilent = false): ReservationsThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    if (!isSilent) dispatch(setRequesting(true));
    if (selectResid !== undefined) dispatch(setResidToSelect(selectResid));
    const query = getListQuery(KIV, getState().userid);
    dispatch(setFetchParams(query));
    const list = await fetchReservations(KIV, query, isSilent ? { background: true } : undefined).catch(
      returnUndefined,
    );
    // Ignores the response if the list was requested again meanwhile, for example for another person.
    if (getState().reservations.fetchParams !== query) return false;
    if (list?.response.result !== "OK") {
      // Shows an error page instead of an empty list, which would look as if there were no appointments.
      const { data, hasCompleteList, requesting } = getState().reservations;
      const isListMissing = !hasCompleteList && selectResid === undefined;
      const isPageEmpty = requesting && (data.length === 0 || isListMissing);
      const isErrorPageNeeded =
        isPageEmpty &&
        isStateOfCurrentPage(KIV, getState()) &&
        KIV.isLoggedIn() &&
        KIV.getCurrentPage() === "reservations";
      if (isErrorPageNeeded) showErrorPage(KIV, "reservations", KIV.getCurrentRoute() ?? "reservations");
      // Shows no alert if the error page already explains the connection problem. This keeps earlier alerts, such as a
      // payment confirmation.
      const isErrorExplained = isErrorPageNeeded && list?.response.exception === NO_RESPONSE_EXCEPTION;
      dispatch(
        handleFailedRequest(
          KIV,
          isErrorExplained ? undefined : list?.response,
          isSilent || !isStateOfCurrentPage(KIV, getState()),
        ),
      );
      return false;
    }
    const additionalData: ReceivedClinicSettings = list.response.additional_data ?? {};
    dispatch(setReceivedClinicSettings(additionalData));
    dispatch(reservationsReceived(list.reservations));
    dispatch(setCheckinConfigs(additionalData.checkin_reservation_additional_fields_configurations_by_instance));
    // Selects the appointment that the page shows now, because the user may have opened another appointment during the
    // request.
    const selectedResid = getState().reservation?.resid ?? getState().residToSelect;
    return (
      !selectedResid || !isStateOfCurrentPage(KIV, getState()) || dispatch(selectReservationById(KIV, selectedResid))
    );
  };

/** Refreshes the list in the background, because appointments may have been cancelled or rescheduled meanwhile. */
export async function refreshReservations(KIV: Kiv, { store }: ReservationsApp): Promise<boolean> {
  if (!store || store.getState().reservations.requesting) return false;
  return store.dispatch(fetchReservationList(KIV, undefined, true));
}

/**
 * Fetches the list if it is missing or belongs to another person, or if `force` is set. Skips the request once if
 * another page has passed on the appointment. Selects the appointment `selectResid`.
 */
export const loadReservationsIfNeeded =
  (KIV: Kiv, force = false, selectResid?: Id): ReservationsThunk =>
  async (dispatch, getState) => {
    const { userid, reservations } = getState();
    const { data, fetchParams, hasCompleteList } = reservations;
    const isListMissing = selectResid === undefined && !hasCompleteList;
    const isMissing = data.length === 0 || isListMissing || fetchParams.userid !== (userid ?? undefined);
    if (!reservations.notFetch && (isMissing || force)) {
      await dispatch(fetchReservationList(KIV, selectResid));
      return;
    }
    if (selectResid !== undefined) await dispatch(selectReservationById(KIV, selectResid));
    if (reservations.notFetch) dispatch(setSkipsNextFetch(false));
    else dispatch(setRequesting(false));
  };

export const clearSelectedReservation = (): ReservationsThunk<void> => (dispatch) => {
  dispatch(selectReservation(null));
  dispatch(closeCheckedInBanner());
};

/** Submits a change of an appointment and shows the result. */
const submitAppointmentChange =
  <Data extends object>(
    KIV: Kiv,
    kind: ChangeKind<Data, ReservationFields>,
    reservation: ReservationFields,
    data: Data,
    /** The changed fields to show after a success if the platform's record is not available. */
    expectedFields: ReservationFields,
    send: (requestContext: RequestContext) => Promise<ResponseEnvelope>,
    show?: ChangeCallbacks<ReservationFields>["show"],
    /** Another appointment that the change cancels. */
    replacedResid?: Id | null,
  ): ReservationsThunk =>
  async (dispatch) => {
    dispatch(setRequesting(true));
    await submitChange(KIV, kind, {
      ...getAppointmentChangeTrackerFields(KIV, reservation),
      data,
      send,
      ...(show && { show }),
      onOutcomeKnown({ state, currentRecord = state === "made" ? expectedFields : {} }) {
        dispatch(updateReservationFields({ resid: reservation.resid ?? "", fields: currentRecord }));
        if (replacedResid && state === "made") {
          dispatch(
            updateReservationFields({ resid: replacedResid, fields: { is_pending: constants.RES_USER_CANCELLED } }),
          );
        }
        dispatch(setRequesting(false));
        // Fetches the list again, because the clinic may have changed or deleted the appointment.
        if (state === "refused") invalidateData(KIV, "appointments");
      },
    });
    dispatch(setRequesting(false));
  };

export const cancelAppointment =
  (KIV: Kiv, reservation: ReservationFields, reason: Id): ReservationsThunk =>
  (dispatch, getState) =>
    dispatch(
      submitAppointmentChange(
        KIV,
        cancellationChange,
        reservation,
        createCancellationData(reservation, getOfferStillValidText(KIV, reservation, getState().reservations.data)),
        { is_pending: constants.RES_USER_CANCELLED },
        (requestContext) => cancelReservation(KIV, reservation, reason, requestContext),
      ),
    );

export const confirmAppointment = (KIV: Kiv, reservation: ReservationFields): ReservationsThunk =>
  submitAppointmentChange(
    KIV,
    confirmationChange,
    reservation,
    { resid: reservation.resid ?? "" },
    { is_pending: constants.RES_USER_CONFIRMED, is_confirmable: 0 },
    (requestContext) => confirmReservation(KIV, reservation, requestContext),
  );

/** Accepts the offered slot and cancels the later appointment that it replaces. */
export const replaceAppointment = (KIV: Kiv, reservation: ReservationFields): ReservationsThunk =>
  submitAppointmentChange(
    KIV,
    offerAcceptanceChange,
    reservation,
    { resid: reservation.resid ?? "" },
    { replaceable_resid: "", replace_reservation_text: "" },
    (requestContext) =>
      replaceReservation(KIV, reservation.resid ?? "", reservation.replaceable_resid ?? "", requestContext),
    undefined,
    reservation.replaceable_resid,
  );

/** Refuses an offered slot and opens the appointment that stays booked. */
export const refuseOffer =
  (KIV: Kiv, offeredReservation: ReservationFields, laterReservation?: ReservationFields): ReservationsThunk =>
  async (dispatch, getState) => {
    const userid = getState().userid ?? undefined;
    const { resid = "" } = offeredReservation;
    await dispatch(
      submitAppointmentChange(
        KIV,
        offerRefusalChange,
        offeredReservation,
        {
          resid: resid ?? "",
          laterAppointment: laterReservation && pickKeys(laterReservation, ["start_date", "startTime"]),
        },
        { is_pending: constants.RES_USER_CANCELLED },
        (requestContext) => cancelReservation(KIV, offeredReservation, "", requestContext),
        ({ state }, alert, requestContext) => {
          if (state !== "made") requestContext.notify(alert);
          else
            appRouter.runWithRedirects(() =>
              laterReservation?.resid
                ? KIV.goToPrintReservation(laterReservation.resid, userid, alert)
                : KIV.goToMyReservations(userid, alert),
            );
        },
      ),
    );
  };

/**
 * Waits until the clinic's system has sent its appointments to the platform, and then fetches the list again. This
 * takes some time after the sign-in.
 */
export const waitForReservationsSync =
  (KIV: Kiv): ReservationsThunk =>
  async (dispatch) => {
    const user = getLoggedHealthRecordUser(KIV);
    if (!user || user.isReservationsSynced()) return;
    const notify = (type: "warning" | "success" | "danger", msg: string) => KIV.execute("KIV:alert", { type, msg });
    notify("warning", t("Reservations Syncing"));
    // Shows no timeout error after the user has left the page, because leaving stops the checks.
    let isPageLeft = false;
    const markPageAsLeft = () => {
      isPageLeft = true;
    };
    window.addEventListener("hashchange", markPageAsLeft, { once: true });
    try {
      await user.notifyOnReservationsSynced();
    } catch (error) {
      const hasTimedOut = (error as { type?: string } | undefined)?.type === "maxExecutionTime";
      if (hasTimedOut && !isPageLeft) notify("danger", t("Reservations Sync Fail"));
      return;
    }
    notify("success", t("Reservations Sync Success"));
    await dispatch(loadReservationsIfNeeded(KIV, true));
  };
