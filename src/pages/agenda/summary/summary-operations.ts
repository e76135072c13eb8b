import { constants } from "../../../core/constants.ts";
import { formatAppointmentDateTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type ChangeResult, submitChange } from "../../../core/page/change-tracker.ts";
import { createRequestContext, type RequestContext } from "../../../core/page/request-context.ts";
import { ALWAYS_SETTLE_OPTIONS, NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { attendanceChange, cancellationChange, createCancellationData } from "../../../records/appointment-changes.ts";
import { getAppointmentChangeTrackerFields } from "../../../records/appointment-name.ts";
import { getOfferStillValidText } from "../../../records/earlier-appointment-terms.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { deleteReservation, updateReservation } from "../../../records/reservation-requests.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { runWithLoadingMask } from "../../../shell/run-with-loading-mask.ts";
import { t } from "../../../translations/translator.ts";
import { isSameStartTime } from "../../../utilities/clock.ts";
import { findNewBookingWithColleague, getPatientIdOrNull, getPatientNameAndBirthday } from "./appointment-patient.ts";
import { createNoteOperations, type NoteOperations } from "./note-operations.ts";
import { fetchAppointment, fetchUpcomingReservations, sendMessage } from "./requests.ts";
import type { AgendaSummaryStore, SummaryAction } from "./store.ts";
import {
  createExternalServiceOperations,
  type ExternalServiceOperations,
} from "./widgets/external-service-operations.ts";

export interface LinkRecipient {
  /** The email address or phone number. Undefined for a push message. */
  input?: string;
  select: string;
}

export interface SummaryOperations extends NoteOperations, ExternalServiceOperations {
  /** Fetches the appointment and its notes. Returns false if the request has failed or was skipped. */
  fetchReservationIfNeeded(silent?: boolean): Promise<boolean>;
  cancelReservation(): Promise<void>;
  updateReservations(fields: ReservationFields): Promise<void>;
  sendLinkRequest(recipient: LinkRecipient): Promise<void>;
  callPatient(): Promise<void>;
  setSendLinkModalVisibility(state: boolean): Promise<void>;
  setCancelReservationDialogVisibility(state: boolean): Promise<void>;
  setNoShowupDialogVisibility(state: boolean): Promise<void>;
  /** Marks the page as left. Results of changes that are still being sent then appear on the next page. */
  leave(): void;
}

type BooleanActionType = Extract<SummaryAction, { state: boolean }>["type"];

/** Data and functions that all parts of the page's operations share. */
export interface SummaryDependencies {
  KIV: Kiv;
  store: AgendaSummaryStore;
  set(type: BooleanActionType, state: boolean): void;
  /** Shows an alert about this appointment, unless the user has left the page or signed out. */
  notify(type: "success" | "warning" | "danger", msg?: string): void;
  /** Returns the patient's name and birthday. */
  getSubjectName(): string;
  /** Call this before you send a change, because the user may have left the page when the response arrives. */
  getRequestContext(): RequestContext;
  isPageLeft(): boolean;
}

const returnUndefined = () => undefined;

export function createSummaryOperations(KIV: Kiv, store: AgendaSummaryStore): SummaryOperations {
  let isPageLeft = false;
  /** Number of the latest request. Earlier responses are ignored, because they may lack a later change. */
  let latestRequest = 0;
  let isTakenOver = false;
  const resid = store.getState().reservationid;
  const getReservation = () => store.getState().reservation.data;

  const set = (type: BooleanActionType, state: boolean) => void store.dispatch({ type, state });
  const notify: SummaryDependencies["notify"] = (type, msg) => {
    if (KIV.isLoggedIn() && !isPageLeft) KIV.execute("KIV:alert", { type, msg, subject: getSubjectName() });
  };
  const getSubjectName = () => getPatientNameAndBirthday(getReservation());
  const getRequestContext = () =>
    createRequestContext(KIV, { subjectName: getSubjectName(), isShown: () => !isPageLeft });
  const context: SummaryDependencies = {
    KIV,
    store,
    set,
    notify,
    getRequestContext,
    getSubjectName,
    isPageLeft: () => isPageLeft,
  };
  const notes = createNoteOperations(context);

  /**
   * Closes the dialogs for cancellation and no-show, because the appointment was rescheduled or cancelled. A dialog
   * whose change is being sent closes after the response.
   */
  const closeDialogs = () => {
    const { cancelReservationRequest, updateReservationRequest } = store.getState();
    if (!cancelReservationRequest) set("TOGGLE_DIALOG_CANCEL_RES", false);
    if (!updateReservationRequest) set("TOGGLE_DIALOG_NO_SHOWUP", false);
  };

  /** Tells the doctor if the patient or the front desk has rescheduled the appointment. */
  const notifyIfRescheduled = (previousReservation: ReservationFields, currentReservation: ReservationFields) => {
    if (
      !previousReservation.resid ||
      isSameStartTime(currentReservation, previousReservation) ||
      isReservationCancelled(currentReservation)
    )
      return;
    notify(
      "warning",
      t("KIV Summary Moved", [
        formatAppointmentDateTime(KIV, currentReservation.start_date ?? "", currentReservation.startTime),
      ]),
    );
  };

  const applyReservation = (newReservation: ReservationFields, silent: boolean) => {
    const isCancelled = isReservationCancelled(newReservation);
    if (!isSameStartTime(newReservation, getReservation()) || isCancelled) closeDialogs();
    // Removes the alert that the appointment was rescheduled, because it is cancelled now.
    if (isCancelled && !isReservationCancelled(getReservation())) KIV.trigger("change:begins", getSubjectName());
    notifyIfRescheduled(getReservation(), newReservation);
    store.dispatch({ type: "SET_MEMBER_ID", id: getPatientIdOrNull(KIV, newReservation) });
    store.dispatch({ type: "RECEIVE_RESERVATION", reservation: newReservation });
    return notes.getResourceNotes(silent);
  };

  const fetchReservationIfNeeded = async (silent = false) => {
    // Skips a silent refresh while the page is still loading.
    if (silent && latestRequest > 0 && store.getState().reservation.isFetching) return false;
    const requestNumber = ++latestRequest;
    if (!silent) set("FETCH_RESERVATION", true);
    const result = await fetchAppointment(KIV, resid, silent).catch(returnUndefined);
    if (requestNumber !== latestRequest || isPageLeft) return true;
    const [onlyMatch, ...furtherMatches] = result?.reservations ?? [];
    if (onlyMatch && furtherMatches.length === 0) {
      isTakenOver = false;
      await applyReservation(onlyMatch, silent);
    } else if (silent && !onlyMatch && result?.response.result === "OK") {
      // Shows the alert once, although the page refreshes every half minute.
      if (getReservation().resid && !isTakenOver) notify("warning", t("KIV Summary Gone"));
      isTakenOver = true;
    } else if (!silent) {
      // Sets no text if the request threw an exception, because the user has already seen an alert. Also sets none for
      // a new booking with a colleague, because the page then shows its own explanation.
      const isConnectionLost = result?.response.exception === NO_RESPONSE_EXCEPTION;
      const notFoundText = findNewBookingWithColleague(KIV, resid) ? undefined : t("Reservation Not Available");
      const failureText = result && (isConnectionLost ? t("Page Failed Text") : notFoundText);
      store.dispatch({ type: "FETCH_RESERVATION", state: false, failureText });
      // Shows an alert only if the appointment is on the page. Otherwise the page itself shows the reason.
      if (failureText && getReservation().resid) notify("danger", failureText);
    }
    return result?.response.result === "OK";
  };

  /**
   * Fetches the appointment again, because the page may have been open for hours. Returns undefined if the appointment
   * is cancelled or cannot be fetched. The doctor then sees an alert.
   */
  const fetchActiveReservation = async (
    notifyUser: SummaryDependencies["notify"],
  ): Promise<ReservationFields | undefined> => {
    latestRequest += 1;
    const result = await fetchAppointment(KIV, resid, false).catch(returnUndefined);
    const [currentReservation] = result?.reservations ?? [];
    if (!result) return undefined;
    if (!currentReservation) {
      notifyUser("danger", result.response.msg || t("Reservation Not Available"));
      return undefined;
    }
    if (!isPageLeft) store.dispatch({ type: "RECEIVE_RESERVATION", reservation: currentReservation });
    if (!isReservationCancelled(currentReservation)) return currentReservation;
    notifyUser("warning", t("Kiv Cancelled Meanwhile"));
    return undefined;
  };

  /**
   * Returns whether the appointment still starts at the time that the page shows. If it was rescheduled or cancelled, a
   * message tells the doctor.
   */
  const checkStartUnchanged = async (messageKey: "KIV Summary Moved" | "KIV Summary Not Called"): Promise<boolean> => {
    const requestContext = getRequestContext();
    const shownReservation = getReservation();
    const currentReservation = await fetchActiveReservation((type, msg) => requestContext.notify({ type, msg }));
    // Tells the doctor that nothing was changed, because the sign-in page says only that the session has ended.
    if (!currentReservation && !KIV.isLoggedIn())
      requestContext.notify({ type: "warning", msg: t("Kiv Change Not Made") });
    if (!currentReservation || isSameStartTime(currentReservation, shownReservation))
      return currentReservation !== undefined;
    const newTime = formatAppointmentDateTime(KIV, currentReservation.start_date ?? "", currentReservation.startTime);
    requestContext.notify({ type: "warning", msg: t(messageKey, [newTime]) });
    return false;
  };

  const fetchOtherReservations = async () => {
    const userid = getPatientIdOrNull(KIV, getReservation());
    const result = userid ? await fetchUpcomingReservations(KIV, userid).catch(returnUndefined) : undefined;
    if (!isPageLeft) store.dispatch({ type: "RECEIVE_OTHERS", reservations: result?.reservations ?? [] });
  };

  /**
   * Opens or closes a dialog about the appointment. Fetches the appointment before opening, and does not open the
   * dialog if the appointment is cancelled or missing.
   */
  const toggleDialog = async (type: BooleanActionType, isOpen: boolean) => {
    if (isOpen) {
      const isCancelDialog = type === "TOGGLE_DIALOG_CANCEL_RES";
      const previousReservation = getReservation();
      const [currentReservation] = await runWithLoadingMask(KIV, () =>
        Promise.all([fetchActiveReservation(notify), isCancelDialog && fetchOtherReservations()]),
      );
      if (isPageLeft || !currentReservation) return;
      notifyIfRescheduled(previousReservation, currentReservation);
    }
    set(type, isOpen);
  };

  /**
   * Returns the options for the change tracker. They update the page as soon as the result is known, so that a
   * successful change is shown even if the next refresh fails.
   */
  const getChangeOptions = (changedFields: ReservationFields) => ({
    ...getAppointmentChangeTrackerFields(KIV, getReservation()),
    isShown: () => !isPageLeft,
    onOutcomeKnown({ state, currentRecord }: ChangeResult<ReservationFields>) {
      const knownFields = currentRecord ?? (state === "made" ? changedFields : undefined);
      if (knownFields && !isPageLeft)
        store.dispatch({ type: "RECEIVE_RESERVATION", reservation: { ...getReservation(), ...knownFields } });
    },
  });

  /**
   * Sends a message to the patient. If no response arrives, the message is not sent again, because the patient might
   * get it twice.
   */
  const sendMessageAndNotify = async (data: Parameters<typeof sendMessage>[2], successText?: string) => {
    const requestContext = getRequestContext();
    const response = await sendMessage(KIV, resid, data, requestContext).catch(returnUndefined);
    if (response?.result === "OK") requestContext.notify({ type: "success", msg: successText ?? response.msg });
    else if (response?.exception === NO_RESPONSE_EXCEPTION)
      requestContext.notify({ type: "warning", msg: t("Kiv Message Unknown") });
    else if (response) requestContext.notify({ type: "danger", msg: response.msg });
  };

  return {
    ...notes,
    ...createExternalServiceOperations(context),
    fetchReservationIfNeeded,

    async cancelReservation() {
      KIV.execute("KIV:clearAlert");
      set("SEND_CANCEL_RES_REQUEST", true);
      await submitChange(KIV, cancellationChange, {
        ...getChangeOptions({ is_pending: constants.RES_ADMIN_CANCELLED }),
        data: createCancellationData(
          getReservation(),
          getOfferStillValidText(KIV, getReservation(), store.getState().others),
        ),
        send: (requestContext) =>
          deleteReservation(KIV, getReservation(), { ...ALWAYS_SETTLE_OPTIONS, requestContext }),
      });
      set("TOGGLE_DIALOG_CANCEL_RES", false);
      set("SEND_CANCEL_RES_REQUEST", false);
    },

    async updateReservations(fields) {
      set("SEND_NO_SHOWUP_REQUEST", true);
      // Checks the start time first, because the dialog may have been open for a long time. A patient cannot have
      // missed an appointment that was rescheduled meanwhile.
      if (await checkStartUnchanged("KIV Summary Moved")) {
        await submitChange(KIV, attendanceChange, {
          ...getChangeOptions(fields),
          data: { resid, is_pending: fields.is_pending },
          send: (requestContext) =>
            updateReservation(KIV, getReservation(), { ...fields }, { ...ALWAYS_SETTLE_OPTIONS, requestContext }),
        });
      }
      set("TOGGLE_DIALOG_NO_SHOWUP", false);
      set("SEND_NO_SHOWUP_REQUEST", false);
    },

    async sendLinkRequest({ input, select }) {
      KIV.execute("KIV:clearAlert");
      set("SEND_LINK_REQUEST", true);
      const address = input === undefined ? {} : { address: input };
      const successText = t("Kiv Resource Send Join Link Success");
      await sendMessageAndNotify({ reason: "e_resend_join_url", media: select, ...address }, successText);
      set("TOGGLE_DIALOG_SENDLINK", false);
      set("SEND_LINK_REQUEST", false);
    },

    async callPatient() {
      set("SET_CALL_PATIENT_LOADER", true);
      if (await checkStartUnchanged("KIV Summary Not Called"))
        await sendMessageAndNotify({ reason: "e_summon", media: "sms" });
      set("SET_CALL_PATIENT_LOADER", false);
    },

    setSendLinkModalVisibility: (state) => toggleDialog("TOGGLE_DIALOG_SENDLINK", state),
    setCancelReservationDialogVisibility: (state) => toggleDialog("TOGGLE_DIALOG_CANCEL_RES", state),
    setNoShowupDialogVisibility: (state) => toggleDialog("TOGGLE_DIALOG_NO_SHOWUP", state),
    leave() {
      isPageLeft = true;
    },
  };
}
