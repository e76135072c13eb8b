import type { Kiv } from "../../core/kiv.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { t } from "../../phrases/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodeFormData } from "../../utilities/query.ts";
import { SLOT_IS_GONE } from "../../visit/slot.ts";
import {
  type AvailabilitiesState,
  type BookingFieldName,
  bookingFieldNames,
  changeInsertRetry,
  forgetResults,
  recallTime,
  type StoreAction,
  searchRoute,
  setBookingFieldError,
  setCustomFieldError,
  setLoader,
  setReservationNoteError,
  setSelectedAvailabilities,
} from "../../visit/store/index.ts";
import { changeVisit } from "../../visit/visit.ts";
import { hasPassed } from "./find-slots.ts";
import type { InsertAnswer } from "./requests.ts";
import { isSummaryOpen } from "./rules.ts";
import { advance } from "./steps.ts";
import { showField } from "./validation.ts";

const isFieldName = (name: string): name is BookingFieldName => (bookingFieldNames as readonly string[]).includes(name);

/** The mark for a field that the platform finds fault with, if this form has it. */
function markFor({ bookingData, selectedAvailabilities }: AvailabilitiesState, name: string) {
  const slot = selectedAvailabilities[0]?.client_availabilityid ?? "";
  if (name.includes("custom_")) {
    const field = bookingData.customFields?.[slot]?.[name];
    return field && { id: field.id, mark: setCustomFieldError({ id: slot, field: name }) };
  }
  if (name === "summary") {
    const note = bookingData.summary?.[slot];
    return note && { id: note.id, mark: setReservationNoteError(slot) };
  }
  // The waiting list's box has nothing to say about itself.
  const field = isFieldName(name) && name !== "waiting_list" ? bookingData[name] : undefined;
  return field && { id: field.id, mark: setBookingFieldError(name as BookingFieldName) };
}

/** Marks the faulty fields; false when there is none to be seen. */
const markFaults =
  (faults: object): StoreAction<boolean> =>
  (dispatch, getState) => {
    const marks = Object.keys(faults).flatMap((name) => markFor(getState(), name) ?? []);
    for (const { mark } of marks) dispatch(mark);
    const [first] = marks;
    if (first) showField(first.id);
    return first !== undefined;
  };

/** Time that a platform with too much to do gets before the next try. */
const PAUSE = 1000;

/** The first time the patient decides whether to wait; then the app goes on trying for as long as it may. */
const waitForRoom =
  (KIV: Kiv, sendAgain: StoreAction<unknown>, outcome: Outcome): StoreAction =>
  (dispatch, getState) => {
    const { attempts, maxAttempts } = getState().retryInsertReservation;
    dispatch(advance("crowded"));
    if (attempts === 0) {
      dispatch(changeInsertRetry({ showDialog: true }));
      dispatch(setLoader(false));
    } else if (attempts >= maxAttempts) {
      dispatch(advance("giveUp"));
      dispatch(setLoader(false));
      KIV.goToLastPage({ type: "danger", msg: t("Kiv Reservation Max Retry") });
    } else {
      setTimeout(() => {
        if (isSummaryOpen(KIV, getState())) {
          dispatch(sendAgain);
          return;
        }
        dispatch(advance("giveUp"));
        outcome.tell({ type: "danger", msg: t("Kiv Reservation Max Retry") });
      }, PAUSE);
    }
  };

/** Shows the slots of the same search again: the list asks for them anew. */
export const offerOtherSlots =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    dispatch(forgetResults(KIV));
    changeVisit(KIV, { time: undefined });
    dispatch(setLoader(false));
    KIV.trigger("availabilities:show", encodeFormData(getState().querystring));
    // Going forward again must not offer what is gone.
    dispatch(setSelectedAvailabilities([]));
  };

/** Somebody else was faster, perhaps this very person before the session ended, or the time has come. */
export const leaveGoneTime =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const { id } = getState();
    const { sessionid } = recallTime(KIV, id) ?? {};
    const isOfEarlierSession = Boolean(sessionid) && sessionid !== KIV.getSessionid();
    const taken = isOfEarlierSession ? "Kiv Slot Still Held" : "Kiv Slot Already Taken";
    const msg = t(hasPassed(KIV, id) ? "Kiv Slot Passed" : taken);
    KIV.execute("KIV:alert", { type: "warning", msg });
    dispatch(offerOtherSlots(KIV));
  };

/** Leads on from each refusal. `retry` sends the same requests again. */
export const handleInsertReservationError =
  (KIV: Kiv, answer: InsertAnswer, retry: StoreAction<unknown>, outcome: Outcome): StoreAction =>
  (dispatch, getState) => {
    const { exception = "", msg } = answer;
    const state = getState();
    const { enabled, maxAttempts } = state.retryInsertReservation;
    const alert = { type: "danger", msg } as const;
    const stay = () => {
      dispatch(setLoader(false));
      outcome.tell(alert);
    };

    // The patient may have gone elsewhere while the platform was thinking.
    if (!isSummaryOpen(KIV, state) || !outcome.isHere()) {
      dispatch(advance("refused"));
      stay();
      return;
    }
    if (exception === "VELQUIN_MAX_API_THROUGHPUT_REACHED" && enabled && maxAttempts > 0) {
      dispatch(waitForRoom(KIV, retry, outcome));
      return;
    }
    dispatch(advance("refused"));
    if (exception === "VELQUIN_VALIDATION_ERROR") {
      const faults = answer.return;
      const canMark = !state.isMultiple && !empty(faults) && typeof faults === "object";
      if (canMark && dispatch(markFaults(faults as object))) dispatch(setLoader(false));
      else stay();
    } else if (exception === "VELQUIN_AGE_LIMIT_VIOLATION") {
      stay();
    } else if (SLOT_IS_GONE.includes(exception)) {
      dispatch(leaveGoneTime(KIV));
    } else if (exception === "VELQUIN_MAX_RES_BOOKED_ONLINE") {
      KIV.changePage("reservations", null, { alert });
    } else {
      // The clinic may take the same with another doctor, at another place or for another insurance.
      KIV.changePage("search", searchRoute(KIV), { alert });
    }
  };
