import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { keepEntry } from "../../core/page/change-states.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { forgetChange, watchChange } from "../../core/page/ledger.ts";
import { announceChange, type Outcome } from "../../core/page/outcome.ts";
import { checked } from "../../core/requests/certain-answer.ts";
import { t } from "../../phrases/translator.ts";
import { lateRequestsArrive, untilAnswered } from "../../utilities/pending.ts";
import { escapeMarkup } from "../../utilities/text.ts";
import { SLOT_IS_GONE } from "../../visit/slot.ts";
import {
  type AvailabilitiesState,
  changeInsertRetry,
  countInsertRetry,
  type StoreAction,
  setLoader,
} from "../../visit/store/index.ts";
import { afterBooking, saveCommunicationEmailToProfile } from "./after-booking.ts";
import { endingOf, findBooked, foundText, isWithColleague, sendAlone, sentBooking } from "./finding.ts";
import { forgetSent, isSentBefore, pageOfSent, rememberSent, sentAs } from "./kept-booking.ts";
import { bookingInLedger, bookingOutcome } from "./outcome.ts";
import { isForOtherCaller } from "./patient/patient-to-book-for.ts";
import { handleInsertReservationError, offerOtherSlots } from "./refusals.ts";
import {
  type BookedReservation,
  type InsertAnswer,
  postReservation,
  postReservations,
  type ReservationRequest,
} from "./requests.ts";
import { advance } from "./steps.ts";

/** The answer, nothing when there is none, or "withheld" when it is about somebody who was signed in before. */
function send(
  KIV: Kiv,
  { requests, isMultiple }: AvailabilitiesState,
  outcome: Outcome,
): Promise<InsertAnswer | undefined | "withheld"> {
  const all = Object.values(requests ?? {});
  return new Promise((resolve, reject) => {
    const heard = { outcome, onWithheld: () => resolve("withheld") };
    const sent = isMultiple ? postReservations(KIV, all, heard) : postReservation(KIV, all[0] ?? {}, heard);
    sent.then(resolve, reject);
  });
}

const UNDER_WAY = "bookingUnderWay";

/** Perhaps from a search that was left since. The next caller does not wait for what staff have booked before. */
function findUnderWay(KIV: Kiv, patient: Id | null) {
  const found = KIV.localStorage.memory.get(UNDER_WAY);
  return found && isForOtherCaller(KIV, found.patient, patient) ? undefined : found;
}

export const isBookingUnderWay = (KIV: Kiv, patient: Id | null): boolean => findUnderWay(KIV, patient) !== undefined;

/** Resolves once no booking that this one has to wait for is on its way any more. */
export async function untilSettled(KIV: Kiv, patient: Id | null): Promise<void> {
  for (let sent = findUnderWay(KIV, patient); sent; sent = findUnderWay(KIV, patient)) await sent.settled;
}

/** Sends the store's `requests`. Only steps that end in `sending` may lead here. */
export const insertReservation =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const ownerid = KIV.getLoggedUserId();
    const patient = getState().bookingData.userid ?? null;
    const sending = dispatch(sendAndGoOn(KIV));
    const settled = sending
      .catch(() => {})
      .then(() => {
        const { memory } = KIV.localStorage.of(ownerid) ?? {};
        if (memory?.get(UNDER_WAY)?.settled === settled) memory.unset(UNDER_WAY);
      });
    KIV.localStorage.memory.set(UNDER_WAY, { settled, patient });
    await sending;
  };

/** Written down for the next start of the app, which tells what has become of it. */
function noteInLedger(KIV: Kiv, booking: AvailabilitiesState): void {
  const entry = { ...bookingInLedger(KIV, booking), kind: sentBooking.name, ownerid: KIV.getLoggedUserId() };
  // Whoever looks for an earlier one of this patient would not know this one from it.
  forgetChange(KIV, entry.matter);
  keepEntry(KIV, { ...entry, data: sentAs(KIV, booking), state: "sent", at: Date.now() });
}

/** Nobody has to look for it any more. */
function noteKnown(KIV: Kiv, booking: AvailabilitiesState): void {
  forgetSent(KIV, booking);
  forgetChange(KIV, bookingInLedger(KIV, booking).matter);
}

const sendAndGoOn =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    // What is being booked, and for whom, whatever the patient does in the meantime.
    const booking = getState();
    const outcome = bookingOutcome(KIV, booking);
    const ownerid = KIV.getLoggedUserId();
    dispatch(setLoader(true));
    // An earlier try may have arrived late, or in another window.
    if (isSentBefore(KIV, booking) && (await findBooked(KIV, booking.requests ?? {}))?.length !== 0) {
      dispatch(advance("silence"));
      await dispatch(findOut(KIV, undefined, outcome));
      return;
    }
    rememberSent(KIV, booking);
    noteInLedger(KIV, booking);
    const received = await sendAlone(booking.requests ?? {}, () => send(KIV, booking, outcome));
    // Somebody else has signed in since, and must neither hear of it nor be asked for it.
    if (received === "withheld" || !outcome.isOurs()) {
      dispatch(advance("refused"));
      return;
    }
    const hasSignedOut = !KIV.isLoggedIn();
    const answer = received && checked(KIV, received);

    if (answer?.result === "OK") {
      noteKnown(KIV, booking);
      dispatch(advance("accepted"));
      await dispatch(afterBooking(KIV, booking, answer, outcome));
    } else if (!KIV.isLoggedIn()) {
      // The session has ended, and the sign-in page leads back to the form. The ledger tells who signs in again what has
      // become of it. Whoever has signed out may have the appointment all the same.
      dispatch(advance("refused"));
      if (!received) outcome.tell(isUnknown());
      else if (!hasSignedOut) rememberSent(KIV, booking, { isMissing: true, ownerid });
      else outcome.tell({ type: "danger", msg: answer?.msg ?? t("Kiv Booking Signed Out") });
    } else if (!answer || SLOT_IS_GONE.includes(answer.exception)) {
      // Taken, perhaps, by this very patient: by a request that went unanswered before, or in another window.
      dispatch(advance("silence"));
      await dispatch(findOut(KIV, answer ?? received, outcome));
    } else {
      noteKnown(KIV, booking);
      const isEmailFaulty = Object.keys(answer.return ?? {}).includes("communication_email");
      if (!isEmailFaulty) saveCommunicationEmailToProfile(KIV, booking)?.catch(KIV.log);
      dispatch(handleInsertReservationError(KIV, answer, retryInsert(KIV), outcome));
    }
  };

/** For whoever has gone on, and sees no page that looks it up. */
const isUnknown = (): AlertOptions => ({ type: "warning", msg: t("Kiv Booking Unknown"), ignoreTimeout: true });

/** Tries once more after the platform had too much to do. */
export const retryInsert =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch) => {
    if (!dispatch(advance("retry"))) return;
    dispatch(countInsertRetry());
    dispatch(changeInsertRetry({ showDialog: false }));
    await dispatch(insertReservation(KIV));
  };

/** The patient does not want to wait. */
export const cancelRetry =
  (KIV: Kiv): StoreAction =>
  (dispatch) => {
    dispatch(advance("giveUp"));
    dispatch(changeInsertRetry({ showDialog: false }));
    KIV.goToLastPage();
  };

function answerFrom(found: [string, BookedReservation][], areFilesLost: boolean, about = ""): InsertAnswer {
  const text = foundText(found, areFilesLost);
  const msg = about ? `${escapeMarkup(about)}: ${text}` : text;
  const reservations = found.map(([, one]) => [one.resid, { ...one, msg }]);
  return {
    result: "OK",
    msg,
    ...(areFilesLost && { warnings: msg }),
    resid: found[0]?.[1].resid ?? "",
    sincro_on: found[0]?.[1].sincro_on ? 1 : 0,
    additional_return: { reservations: Object.fromEntries(reservations) },
    client_return: Object.fromEntries(found.map(([slotId, one]) => [slotId, one.resid ?? ""])),
  };
}

/** Whether a booking that was lost on the way has led to its appointments after all. */
export const hasArrivedSince = async (KIV: Kiv, requests: Record<string, ReservationRequest>): Promise<boolean> =>
  Boolean((await findBooked(KIV, requests))?.length);

/** The latest look-up ends those before it: each of them would send the files, and tell of the booking, once more. */
const lookUps = new Map<string, AbortController>();

/** A booking that was looked up, and who hears of it. */
interface LookedUp {
  booking: AvailabilitiesState;
  ledgerName: ReturnType<typeof bookingInLedger>;
  outcome: Outcome;
  refusal: InsertAnswer | undefined;
  isSignedIn: () => boolean;
}

/** Nobody can tell yet, or nobody but the colleague with whom it is (`isUnseen`): the page offers to look again. */
const leaveOpen =
  (KIV: Kiv, { booking, ledgerName, outcome, refusal, isSignedIn }: LookedUp, isUnseen: boolean): StoreAction =>
  (dispatch, getState) => {
    dispatch(setLoader(false));
    const isOpen = () => getState().requests === booking.requests && getState().bookingStep === "unknown";
    if (isUnseen) forgetChange(KIV, ledgerName.matter);
    // The ledger has it already, for whoever is back after the end of a session.
    else if (isSignedIn())
      watchChange(KIV, sentBooking, {
        ...ledgerName,
        data: sentAs(KIV, booking),
        takeOver({ state, now }) {
          if (isOpen()) void dispatch(findOut(KIV, refusal, outcome));
          // The next caller's booking stands there by now.
          else if (state === "made" && now) {
            noteKnown(KIV, booking);
            void dispatch(afterBooking(KIV, booking, answerFrom(now, false), outcome));
          } else return false;
          return true;
        },
      });
    if (!outcome.isHere())
      outcome.tell(isUnseen ? { ...isUnknown(), msg: t("Kiv Booking With Colleague") } : isUnknown());
  };

/** `isInstead`: the person has chosen another visit since, and must not take this one for it. */
const goOnWithFound =
  (
    KIV: Kiv,
    { booking, ledgerName, outcome }: LookedUp,
    found: [string, BookedReservation][],
    isInstead: boolean,
  ): StoreAction<Promise<void>> =>
  async (dispatch) => {
    const areFilesLost = !pageOfSent(KIV, booking) && !!sentAs(KIV, booking).hasFiles;
    // To staff the patient is named.
    const about = isInstead && !KIV.isAdminLoggedIn() ? ledgerName.about : "";
    noteKnown(KIV, booking);
    dispatch(advance("found"));
    await dispatch(afterBooking(KIV, booking, answerFrom(found, areFilesLost, about), outcome));
  };

const letBookAgain =
  (KIV: Kiv, { booking, ledgerName, outcome, refusal }: LookedUp): StoreAction =>
  (dispatch) => {
    forgetChange(KIV, ledgerName.matter);
    rememberSent(KIV, booking, { isMissing: true });
    dispatch(advance("missing"));
    dispatch(setLoader(false));
    // It may still arrive.
    announceChange(KIV, "appointments");
    // An exception has brought its own message.
    if (!refusal) outcome.tell({ type: "warning", msg: t("Kiv Booking Not Made") });
  };

/**
 * Looks in the list of appointments for what has become of a booking without an answer. As long as that cannot be read
 * either, the page offers to look again, and not to book. `isInstead`: another visit was about to be booked.
 */
export const findOut =
  (KIV: Kiv, refusal?: InsertAnswer, earlier?: Outcome, isInstead = false): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { requests, bookingStep } = getState();
    if (bookingStep !== "unknown" || !requests) return;
    // It may have been sent from an earlier search, which was of another kind than the one that is open now.
    const booking = { ...getState(), isMultiple: Object.keys(requests).length > 1 };
    const outcome = earlier ?? bookingOutcome(KIV, booking);
    const ownerid = KIV.getLoggedUserId();
    const isSignedIn = () => KIV.getLoggedUserId() === ownerid;
    const isRefused = refusal?.result === "ERROR";
    const ledgerName = bookingInLedger(KIV, booking);
    noteInLedger(KIV, booking);
    lookUps.get(ledgerName.matter)?.abort();
    const lookUp = new AbortController();
    lookUps.set(ledgerName.matter, lookUp);
    // Nobody else's list can tell, nor may it be asked for this.
    const look = async () => (isSignedIn() ? findBooked(KIV, requests) : undefined);
    dispatch(setLoader(true));
    let found = await untilAnswered(look);
    if (found?.length === 0 && !isRefused) {
      await lateRequestsArrive();
      found = await look();
    }
    if (lookUp.signal.aborted || !outcome.isOurs()) return;

    const lookedUp: LookedUp = { booking, ledgerName, outcome, refusal, isSignedIn };
    const ending = endingOf(found, isRefused, isWithColleague(KIV, booking));
    if (ending === "booked") await dispatch(goOnWithFound(KIV, lookedUp, found ?? [], isInstead));
    else if (ending === "missing") dispatch(letBookAgain(KIV, lookedUp));
    else if (ending === "refused" && refusal) {
      dispatch(advance("missing"));
      noteKnown(KIV, booking);
      dispatch(handleInsertReservationError(KIV, refusal, retryInsert(KIV), outcome));
    } else dispatch(leaveOpen(KIV, lookedUp, ending === "unseen"));
  };

/** A doctor has read that only the front desk can tell what has become of the booking, and goes on. */
export const leaveUnknown =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    noteKnown(KIV, getState());
    if (dispatch(advance("leave"))) dispatch(offerOtherSlots(KIV));
  };
