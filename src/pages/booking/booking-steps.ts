import { type BookingStep, type StoreThunk, setBookingStep } from "../../scheduling/store/index.ts";

/**
 * The steps of a booking, from the summary to the appointment. An event changes the step only if this table allows it.
 * Other events, such as a double click or a late response, change nothing and send nothing.
 *
 * | step | event | next | what happens |
 * |---|---|---|---|
 * | form | book | checking | the patient has clicked the book button |
 * | form | resume | sending | the patient returns from the profile after a click on the book button |
 * | form | reopen | unknown | the page was reloaded while a booking was being sent |
 * | checking | stop | form | a field is missing, or there is no connection |
 * | checking | leave | away | the profile lacks data or a payment card; the booking is saved |
 * | checking | send | sending | |
 * | sending | accepted | booked | the payment, the appointment's page or the kiosk's last page opens |
 * | sending | refused | form | field errors, an alert, other slots or another page are shown |
 * | sending | crowded | crowded | the platform is too busy: the patient decides about the first retry, later ones are
 * automatic |
 * | sending | silence | unknown | there is no usable response, or the slot is taken, perhaps by the patient's own
 * appointment |
 * | crowded | retry | sending | |
 * | crowded | giveUp | form | |
 * | unknown | found | booked | the list of appointments contains the booking |
 * | unknown | missing | form | the list does not contain it, so the patient can book again |
 * | unknown | leave | form | a doctor has booked for a colleague, whose appointments the doctor cannot see |
 * | away, booked | open | form | the patient opens the summary of another slot |
 *
 * A patient who returns from `away` usually gets a new store, which starts with `form`.
 */
const STEP_TRANSITIONS = {
  form: { book: "checking", resume: "sending", reopen: "unknown" },
  checking: { stop: "form", leave: "away", send: "sending" },
  away: { open: "form" },
  sending: { accepted: "booked", refused: "form", crowded: "crowded", silence: "unknown" },
  crowded: { retry: "sending", giveUp: "form" },
  unknown: { found: "booked", missing: "form", leave: "form" },
  booked: { open: "form" },
} as const satisfies Record<BookingStep, Partial<Record<string, BookingStep>>>;

export type BookingEvent = { [Step in BookingStep]: keyof (typeof STEP_TRANSITIONS)[Step] }[BookingStep];

export const getStepAfterEvent = (step: BookingStep, event: BookingEvent): BookingStep | undefined =>
  (STEP_TRANSITIONS[step] as Partial<Record<BookingEvent, BookingStep>>)[event];

/** Changes the booking step. Returns false if the event is not allowed now; the caller must then do nothing. */
export const applyBookingEvent =
  (event: BookingEvent): StoreThunk<boolean> =>
  (dispatch, getState) => {
    const nextStep = getStepAfterEvent(getState().bookingStep, event);
    if (nextStep) dispatch(setBookingStep(nextStep));
    return nextStep !== undefined;
  };
