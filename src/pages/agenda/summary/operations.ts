import { constants } from "../../../core/constants.ts";
import { formatAppointmentTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { makeChange, type Result } from "../../../core/page/ledger.ts";
import { awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import { certain, NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { visitInLedger } from "../../../records/about-visit.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { deleteReservation, updateReservation } from "../../../records/reservation-requests.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { offerThatStays } from "../../../records/swap-terms.ts";
import { cancellation, cancelledVisit, visitEnd } from "../../../records/visit-changes.ts";
import { coverPage } from "../../../shell/cover-page.ts";
import { isSameStart } from "../../../utilities/clock.ts";
import { type NoteOperations, noteOperations } from "./note-operations.ts";
import { bookedWithColleague, patientId, patientInWindow } from "./patient.ts";
import { fetchAppointment, fetchOthers, sendMessage } from "./requests.ts";
import type { AgendaSummaryStore, SummaryAction } from "./store.ts";
import { type WidgetOperations, widgetOperations } from "./widgets/operations.ts";

export interface LinkRecipient {
  /** Empty for a message to the patient's app. */
  input?: string;
  select: string;
}

export interface SummaryOperations extends NoteOperations, WidgetOperations {
  /** Answers whether the appointment has been read. */
  fetchReservationIfNeeded(silent?: boolean): Promise<boolean>;
  cancelReservation(): Promise<void>;
  updateReservations(fields: ReservationFields): Promise<void>;
  sendLinkRequest(recipient: LinkRecipient): Promise<void>;
  callPatient(): Promise<void>;
  setSendLinkModalVisibility(state: boolean): Promise<void>;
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
  /** Speaks of what stands on the page, while it stands there. */
  tell(type: "success" | "warning" | "danger", msg?: string): void;
  /** What the doctor knows the appointment by. */
  about(): string;
  /** To be called before a change is sent: another patient may be on show when it ends. */
  begin(): Outcome;
  isLeft(): boolean;
}

const withoutAnswer = () => undefined;

export function summaryOperations(KIV: Kiv, store: AgendaSummaryStore): SummaryOperations {
  let isLeft = false;
  /** Only the answer to the latest question counts: an older one may not know of a change yet. */
  let latest = 0;
  let isGone = false;
  const resid = store.getState().reservationid;
  const reservation = () => store.getState().reservation.data;

  const set = (type: Flag, state: boolean) => void store.dispatch({ type, state });
  const tell: SummaryContext["tell"] = (type, msg) => {
    if (KIV.isLoggedIn() && !isLeft) KIV.execute("KIV:alert", { type, msg, matter: about() });
  };
  const about = () => patientInWindow(reservation());
  const begin = () => awaitOutcome(KIV, { about: about(), isShown: () => !isLeft });
  const context: SummaryContext = { KIV, store, set, tell, begin, about, isLeft: () => isLeft };
  const notes = noteOperations(context);

  /** Their answer would be about another time than the doctor has read. One that is being carried out closes itself. */
  const closeQuestions = () => {
    const { cancelReservationRequest, updateReservationRequest } = store.getState();
    if (!cancelReservationRequest) set("TOGGLE_DIALOG_CANCEL_RES", false);
    if (!updateReservationRequest) set("TOGGLE_DIALOG_NO_SHOWUP", false);
  };

  /** The patient, or the front desk, may move the visit while its doctor has it open. */
  const tellMove = (before: ReservationFields, now: ReservationFields) => {
    if (!before.resid || isSameStart(now, before) || isReservationCancelled(now)) return;
    tell("warning", t("KIV Summary Moved", [formatAppointmentTime(KIV, now.start_date ?? "", now.startTime)]));
  };

  const receive = (found: ReservationFields, silent: boolean) => {
    const isCancelled = isReservationCancelled(found);
    if (!isSameStart(found, reservation()) || isCancelled) closeQuestions();
    // When it was to be is no longer true.
    if (isCancelled && !isReservationCancelled(reservation())) KIV.trigger("change:begins", about());
    tellMove(reservation(), found);
    store.dispatch({ type: "SET_MEMBER_ID", id: patientId(KIV, found) });
    store.dispatch({ type: "RECEIVE_RESERVATION", reservation: found });
    return notes.getResourceNotes(silent);
  };

  const fetchReservationIfNeeded = async (silent = false) => {
    // The page waits for an answer already.
    if (silent && latest > 0 && store.getState().reservation.isFetching) return false;
    const turn = ++latest;
    if (!silent) set("FETCH_RESERVATION", true);
    const found = await fetchAppointment(KIV, resid, silent).catch(withoutAnswer);
    if (turn !== latest || isLeft) return true;
    const [only, ...others] = found?.reservations ?? [];
    if (only && others.length === 0) {
      isGone = false;
      await receive(only, silent);
    } else if (silent && !only && found?.answer.result === "OK") {
      // Said once, though the page is read every half minute.
      if (reservation().resid && !isGone) tell("warning", t("KIV Summary Gone"));
      isGone = true;
    } else if (!silent) {
      // Of an exception the person knows already.
      const isLost = found?.answer.exception === NO_ANSWER;
      const unknown = bookedWithColleague(KIV, resid) ? undefined : t("Reservation Not Available");
      const failure = found && (isLost ? t("Page Failed Text") : unknown);
      store.dispatch({ type: "FETCH_RESERVATION", state: false, failure });
      // Where the appointment does not stand, the page itself says what is the matter.
      if (failure && reservation().resid) tell("danger", failure);
    }
    return found?.answer.result === "OK";
  };

  /**
   * The appointment as it stands now, for what must not rest on a page that has been open since the morning. Nothing
   * where it does not stand any more, which the doctor then knows.
   */
  const standing = async (say: SummaryContext["tell"]): Promise<ReservationFields | undefined> => {
    latest += 1;
    const found = await fetchAppointment(KIV, resid, false).catch(withoutAnswer);
    const [now] = found?.reservations ?? [];
    if (!found) return undefined;
    if (!now) {
      say("danger", found.answer.msg || t("Reservation Not Available"));
      return undefined;
    }
    if (!isLeft) store.dispatch({ type: "RECEIVE_RESERVATION", reservation: now });
    if (!isReservationCancelled(now)) return now;
    say("warning", t("Kiv Cancelled Meanwhile"));
    return undefined;
  };

  /** Whether the doctor has read the time that it has now; otherwise they hear what has become of it. */
  const standsAsShown = async (moved: "KIV Summary Moved" | "KIV Summary Not Called"): Promise<boolean> => {
    const outcome = begin();
    const shown = reservation();
    const now = await standing((type, msg) => outcome.tell({ type, msg }));
    // The sign-in page says only that the session is over.
    if (!now && !KIV.isLoggedIn()) outcome.tell({ type: "warning", msg: t("Kiv Change Not Made") });
    if (!now || isSameStart(now, shown)) return now !== undefined;
    const time = formatAppointmentTime(KIV, now.start_date ?? "", now.startTime);
    outcome.tell({ type: "warning", msg: t(moved, [time]) });
    return false;
  };

  const readOthers = async () => {
    const userid = patientId(KIV, reservation());
    const found = userid ? await fetchOthers(KIV, userid).catch(withoutAnswer) : undefined;
    if (!isLeft) store.dispatch({ type: "RECEIVE_OTHERS", reservations: found?.reservations ?? [] });
  };

  /** Opens or closes a question about the appointment, which names it as it stands now. */
  const question = async (type: Flag, isOpen: boolean) => {
    if (isOpen) {
      const isToCancel = type === "TOGGLE_DIALOG_CANCEL_RES";
      const before = reservation();
      const [now] = await coverPage(KIV, () => Promise.all([standing(tell), isToCancel && readOthers()]));
      if (isLeft || !now) return;
      tellMove(before, now);
    }
    set(type, isOpen);
  };

  /** How the ledger sends a change of this appointment; the page shows it also when reading it again fails. */
  const inLedger = (made: ReservationFields) => ({
    ...visitInLedger(KIV, reservation()),
    isShown: () => !isLeft,
    onKnown({ state, now }: Result<ReservationFields>) {
      const known = now ?? (state === "made" ? made : undefined);
      if (known && !isLeft)
        store.dispatch({ type: "RECEIVE_RESERVATION", reservation: { ...reservation(), ...known } });
    },
  });

  /** A message that gets no answer may have been sent: only the person can decide on a second one. */
  const message = async (data: Parameters<typeof sendMessage>[2], thanks?: string) => {
    const outcome = begin();
    const answer = await sendMessage(KIV, resid, data, outcome).catch(withoutAnswer);
    if (answer?.result === "OK") outcome.tell({ type: "success", msg: thanks ?? answer.msg });
    else if (answer?.exception === NO_ANSWER) outcome.tell({ type: "warning", msg: t("Kiv Message Unknown") });
    else if (answer) outcome.tell({ type: "danger", msg: answer.msg });
  };

  return {
    ...notes,
    ...widgetOperations(context),
    fetchReservationIfNeeded,

    async cancelReservation() {
      KIV.execute("KIV:clearAlert");
      set("SEND_CANCEL_RES_REQUEST", true);
      await makeChange(KIV, cancellation, {
        ...inLedger({ is_pending: constants.RES_ADMIN_CANCELLED }),
        data: cancelledVisit(reservation(), offerThatStays(KIV, reservation(), store.getState().others)),
        send: (outcome) => deleteReservation(KIV, reservation(), { ...certain, outcome }),
      });
      set("TOGGLE_DIALOG_CANCEL_RES", false);
      set("SEND_CANCEL_RES_REQUEST", false);
    },

    async updateReservations(fields) {
      set("SEND_NO_SHOWUP_REQUEST", true);
      // The question may have stood there through a whole meeting. Of a visit that was moved nobody has missed anything.
      if (await standsAsShown("KIV Summary Moved")) {
        await makeChange(KIV, visitEnd, {
          ...inLedger(fields),
          data: { resid, is_pending: fields.is_pending },
          send: (outcome) => updateReservation(KIV, reservation(), { ...fields }, { ...certain, outcome }),
        });
      }
      set("TOGGLE_DIALOG_NO_SHOWUP", false);
      set("SEND_NO_SHOWUP_REQUEST", false);
    },

    async sendLinkRequest({ input, select }) {
      KIV.execute("KIV:clearAlert");
      set("SEND_LINK_REQUEST", true);
      const address = input === undefined ? {} : { address: input };
      const thanks = t("Kiv Resource Send Join Link Success");
      await message({ reason: "e_resend_join_url", media: select, ...address }, thanks);
      set("TOGGLE_DIALOG_SENDLINK", false);
      set("SEND_LINK_REQUEST", false);
    },

    async callPatient() {
      set("SET_CALL_PATIENT_LOADER", true);
      if (await standsAsShown("KIV Summary Not Called")) await message({ reason: "e_summon", media: "sms" });
      set("SET_CALL_PATIENT_LOADER", false);
    },

    setSendLinkModalVisibility: (state) => question("TOGGLE_DIALOG_SENDLINK", state),
    setCancelReservationDialogVisibility: (state) => question("TOGGLE_DIALOG_CANCEL_RES", state),
    setNoShowupDialogVisibility: (state) => question("TOGGLE_DIALOG_NO_SHOWUP", state),
    leave() {
      isLeft = true;
    },
  };
}
