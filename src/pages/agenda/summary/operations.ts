import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { deleteReservation, updateReservation } from "../../../records/reservation-requests.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { lateRequestsArrive, untilAnswered } from "../../../utilities/pending.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { type NoteOperations, noteOperations } from "./note-operations.ts";
import { bookedWithColleague, patientId, patientName } from "./patient.ts";
import { certain, fetchAppointment, sendMessage } from "./requests.ts";
import type { AgendaSummaryStore, SummaryAction } from "./store.ts";
import { type WidgetOperations, widgetOperations } from "./widgets/operations.ts";

export interface LinkRecipient {
  /** Empty for a message to the patient's app. */
  input?: string;
  select: string;
}

export interface SummaryOperations extends NoteOperations, WidgetOperations {
  fetchReservationIfNeeded(silent?: boolean): Promise<void>;
  cancelReservation(): Promise<void>;
  updateReservations(fields: ReservationFields): Promise<void>;
  sendLinkRequest(recipient: LinkRecipient): Promise<void>;
  callPatient(): Promise<void>;
  setSendLinkModalVisibility(state: boolean): void;
  setCancelReservationDialogVisibility(state: boolean): Promise<void>;
  setNoShowupDialogVisibility(state: boolean): Promise<void>;
  /** The page is left; what it was waiting for may still have to be told. */
  leave(): void;
}

type Flag = Extract<SummaryAction, { state: boolean }>["type"];

/** What the parts of the page's operations share. */
export interface SummaryContext {
  KIV: Kiv;
  store: AgendaSummaryStore;
  set(type: Flag, state: boolean): void;
  tell(type: "success" | "warning" | "danger", msg?: string): void;
  isLeft(): boolean;
}

const withoutAnswer = () => undefined;

export function summaryOperations(KIV: Kiv, store: AgendaSummaryStore): SummaryOperations {
  let isLeft = false;
  /** Only the answer to the latest question counts: an older one may not know of a change yet. */
  let latest = 0;
  const resid = store.getState().reservationid;
  const reservation = () => store.getState().reservation.data;

  const set = (type: Flag, state: boolean) => void store.dispatch({ type, state });
  const tell: SummaryContext["tell"] = (type, msg) => {
    if (!KIV.isLoggedIn()) return;
    // Another patient may be on show by now.
    const whom = isLeft ? `${escapeMarkup(patientName(reservation()))}: ` : "";
    KIV.execute("KIV:alert", { type, msg: msg && `${whom}${msg}` });
  };
  const context: SummaryContext = { KIV, store, set, tell, isLeft: () => isLeft };
  const notes = noteOperations(context);

  const receive = (found: ReservationFields, silent: boolean) => {
    store.dispatch({ type: "SET_MEMBER_ID", id: patientId(KIV, found) });
    store.dispatch({ type: "RECEIVE_RESERVATION", reservation: found });
    return notes.getResourceNotes(silent);
  };

  const fetchReservationIfNeeded = async (silent = false) => {
    // The page waits for an answer already.
    if (silent && latest > 0 && store.getState().reservation.isFetching) return;
    const turn = ++latest;
    if (!silent) set("FETCH_RESERVATION", true);
    const found = await fetchAppointment(KIV, resid, silent).catch(withoutAnswer);
    if (turn !== latest || isLeft) return;
    const [only, ...others] = found?.reservations ?? [];
    if (only && others.length === 0) {
      await receive(only, silent);
    } else if (!silent) {
      // Of an exception the person knows already.
      const isLost = found?.answer.exception === NO_ANSWER;
      const unknown = bookedWithColleague(KIV, resid) ? undefined : t("Reservation Not Available");
      const failure = found && (isLost ? t("Page Failed Text") : unknown);
      store.dispatch({ type: "FETCH_RESERVATION", state: false, failure });
      // Where the appointment does not stand, the page itself says what is the matter.
      if (failure && reservation().resid) tell("danger", failure);
    }
  };

  /** Opens or closes a question about the appointment, which names it as it stands now. */
  const question = async (type: Flag, isOpen: boolean) => {
    if (isOpen) {
      latest += 1;
      KIV.TM.blockLoading();
      const found = await fetchAppointment(KIV, resid, false).catch(withoutAnswer);
      KIV.TM.unblockLoading();
      const [now] = found?.reservations ?? [];
      if (isLeft || !found) return;
      if (!now) {
        tell("danger", found.answer.msg || t("Reservation Not Available"));
        return;
      }
      store.dispatch({ type: "RECEIVE_RESERVATION", reservation: now });
      if (isReservationCancelled(now)) {
        tell("warning", t("Kiv Appointment Cancelled Already"));
        return;
      }
    }
    set(type, isOpen);
  };

  /** True once the appointment carries the change; nothing when nobody can tell. */
  const lookUp = async (isMade: (found: ReservationFields) => boolean) => {
    const found = await fetchAppointment(KIV, resid, true).catch(withoutAnswer);
    return found?.reservations[0] && isMade(found.reservations[0]);
  };

  /** Answers the platform's message, or nothing when the change was not made and the person knows it. */
  const change = async (request: Promise<ResponseEnvelope>, isMade: (found: ReservationFields) => boolean) => {
    const answer = await request.catch(withoutAnswer);
    if (answer?.result === "OK") return true;
    if (!answer) {
      // An exception may follow upon a change that was made.
      void fetchReservationIfNeeded(true);
      return false;
    }
    if (answer.exception !== NO_ANSWER) {
      // An earlier try, whose answer was lost, may have arrived.
      if (await lookUp(isMade)) return true;
      tell("danger", answer.msg);
      return false;
    }
    await lateRequestsArrive();
    const outcome = await untilAnswered(() => lookUp(isMade));
    if (!outcome)
      tell("warning", outcome === false ? t("KIV Summary Change Not Made") : t("KIV Summary Change Unknown"));
    return outcome === true;
  };

  /** A message that gets no answer may have been sent: only the person can decide on a second one. */
  const message = async (data: Parameters<typeof sendMessage>[2]) => {
    const answer = await sendMessage(KIV, resid, data).catch(withoutAnswer);
    if (answer?.exception === NO_ANSWER) tell("warning", t("Kiv Message Unknown"));
    else if (answer && answer.result !== "OK") tell("danger", answer.msg);
    return answer?.result === "OK" ? answer : undefined;
  };

  return {
    ...notes,
    ...widgetOperations(context),
    fetchReservationIfNeeded,

    async cancelReservation() {
      KIV.execute("KIV:clearAlert");
      set("SEND_CANCEL_RES_REQUEST", true);
      const isCancelled = await change(deleteReservation(KIV, reservation(), certain), isReservationCancelled);
      set("TOGGLE_DIALOG_CANCEL_RES", false);
      set("SEND_CANCEL_RES_REQUEST", false);
      if (!isCancelled) return;
      KIV.clearResponseCacheItemsByJsonFn("reservations");
      tell("success", t("Kiv Resource Cancel Success", [escapeMarkup(patientName(reservation()))]));
      await fetchReservationIfNeeded();
    },

    async updateReservations(fields) {
      set("SEND_NO_SHOWUP_REQUEST", true);
      const isMade = ({ is_pending }: ReservationFields) => String(is_pending) === String(fields.is_pending);
      const isChanged = await change(updateReservation(KIV, reservation(), { ...fields }, certain), isMade);
      set("TOGGLE_DIALOG_NO_SHOWUP", false);
      set("SEND_NO_SHOWUP_REQUEST", false);
      if (isChanged) await fetchReservationIfNeeded();
    },

    async sendLinkRequest({ input, select }) {
      KIV.execute("KIV:clearAlert");
      set("SEND_LINK_REQUEST", true);
      const address = input === undefined ? {} : { address: input };
      const answer = await message({ reason: "e_resend_join_url", media: select, ...address });
      set("TOGGLE_DIALOG_SENDLINK", false);
      set("SEND_LINK_REQUEST", false);
      if (answer) tell("success", t("Kiv Resource Send Join Link Success"));
    },

    async callPatient() {
      set("SET_CALL_PATIENT_LOADER", true);
      const answer = await message({ reason: "e_summon", media: "sms" });
      set("SET_CALL_PATIENT_LOADER", false);
      if (answer) tell("success", answer.msg);
    },

    setSendLinkModalVisibility: (state) => set("TOGGLE_DIALOG_SENDLINK", state),
    setCancelReservationDialogVisibility: (state) => question("TOGGLE_DIALOG_CANCEL_RES", state),
    setNoShowupDialogVisibility: (state) => question("TOGGLE_DIALOG_NO_SHOWUP", state),
    leave() {
      isLeft = true;
    },
  };
}
