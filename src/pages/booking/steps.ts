import { type BookingStep, type StoreAction, setBookingStep } from "../../visit/store/index.ts";

/**
 * The way of a booking, from the summary to the appointment. An event leads on only where the table says so: whatever
 * else happens (a second press of the button, an answer that comes late) changes nothing and sends nothing.
 *
 * | step | event | next | what happens |
 * |---|---|---|---|
 * | form | book | checking | the patient has pressed the button: the only consent that books |
 * | form | resume | sending | back from the profile or from storing a card, which the button had led to |
 * | form | reopen | unknown | the page was loaded again while a booking was being sent |
 * | checking | stop | form | a field is missing, or there is no connection |
 * | checking | leave | away | the profile lacks data, or a card has to be stored first; the booking is kept |
 * | checking | send | sending | |
 * | sending | accepted | booked | payment, the appointment's page, or the kiosk's last page |
 * | sending | refused | form | marked fields, a message, other slots, or another page |
 * | sending | crowded | crowded | the platform has too much to do: the patient decides, later the app by itself |
 * | sending | silence | unknown | no usable answer, or the time is taken: perhaps by this very patient |
 * | crowded | retry | sending | |
 * | crowded | giveUp | form | |
 * | unknown | found | booked | the appointment is in the patient's list |
 * | unknown | missing | form | it is not: only now can the patient book again, or is shown other times |
 * | unknown | leave | form | a doctor who has booked with a colleague sees no list that could tell, and asks the front desk |
 * | away, booked | open | form | the patient opens the summary of another slot |
 *
 * Whoever comes back from `away` mostly finds a new store, which begins with the form.
 */
const edges = {
  form: { book: "checking", resume: "sending", reopen: "unknown" },
  checking: { stop: "form", leave: "away", send: "sending" },
  away: { open: "form" },
  sending: { accepted: "booked", refused: "form", crowded: "crowded", silence: "unknown" },
  crowded: { retry: "sending", giveUp: "form" },
  unknown: { found: "booked", missing: "form", leave: "form" },
  booked: { open: "form" },
} as const satisfies Record<BookingStep, Partial<Record<string, BookingStep>>>;

export type BookingEvent = { [Step in BookingStep]: keyof (typeof edges)[Step] }[BookingStep];

export const nextStep = (step: BookingStep, event: BookingEvent): BookingStep | undefined =>
  (edges[step] as Partial<Record<BookingEvent, BookingStep>>)[event];

/** Answers whether the event has led on; if not, its cause must not have any effect. */
export const advance =
  (event: BookingEvent): StoreAction<boolean> =>
  (dispatch, getState) => {
    const next = nextStep(getState().bookingStep, event);
    if (next) dispatch(setBookingStep(next));
    return next !== undefined;
  };
