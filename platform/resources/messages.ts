/*
 * Keeps the messages sent to patients and lists them for the signed-in person, newest first. Each
 * clinic has one list, which starts with demo messages and grows when sendEarlierSlotMessage adds
 * one through addMessage. Whether an offered slot can still be accepted is not stored: each
 * listing works it out from the two appointments, so cancelling one of them needs no change to the
 * message.
 */
import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { ok } from "../kernel/responses.ts";
import { formatTime, HOUR_SECONDS, type WallSeconds } from "../kernel/time.ts";
import type { Appointment } from "./appointment.ts";
import { hasActiveStatus } from "./appointment-record.ts";
import { appointments, findAppointmentByLocalId } from "./appointments-store.ts";

interface Message {
  userid: string;
  /**
   * The resid of the appointment that the message is about. For an earlier slot, this is the
   * offered appointment.
   */
  reservationid: string;
  channel: "push" | "sms";
  /** Unix seconds. */
  timestamp: number;
  text: string;
  /** Id of the later appointment that the patient would give up for the offered one. */
  waiting_reservationid?: string;
}

const createEarlierSlotText = (clinic: Clinic, start: WallSeconds) =>
  `An earlier time has become free for you: ${clinic.date(start)} at ${formatTime(start)}. Would you like it instead of your appointment?`;

/**
 * Times are set back from the moment the list is created, so the demo messages look recent
 * whenever that happens. Appointments that have a replaceable_resid get an offer here, with the
 * same text as one sent later.
 */
const messages = defineClinicState((clinic): Message[] => {
  const now = clinic.unixSeconds();
  const getResid = (id: string) => findAppointmentByLocalId(clinic, id)?.resid ?? "";
  const offeredAppointments = [...appointments(clinic).values()].filter((appointment) => appointment.replaceable_resid);
  return [
    ...offeredAppointments.map((appointment) => ({
      userid: appointment.userid,
      reservationid: appointment.resid,
      channel: "push" as const,
      timestamp: now - 20 * HOUR_SECONDS,
      waiting_reservationid: appointment.replaceable_resid,
      text: createEarlierSlotText(clinic, appointment.start),
    })),
    {
      userid: "1001",
      reservationid: getResid("7003"),
      channel: "push",
      timestamp: now - 3 * HOUR_SECONDS,
      text: "Please confirm your appointment with Dr. Elena Marchetti.",
    },
    {
      userid: "1001",
      reservationid: getResid("7008"),
      channel: "push",
      timestamp: now - 50 * HOUR_SECONDS,
      text: "We have received your payment. Thank you.",
    },
    {
      userid: "1001",
      reservationid: getResid("7004"),
      channel: "sms",
      timestamp: now - 90 * HOUR_SECONDS,
      text: "Your visit is booked.",
    },
  ];
});

/**
 * Sends a message about an earlier slot to a patient on the waiting list. The slot is already reserved for this
 * patient.
 */
export const sendEarlierSlotMessage = (
  clinic: Clinic,
  { userid, resid, start, replaceable_resid }: Appointment,
): void =>
  addMessage(clinic, {
    userid,
    reservationid: resid,
    channel: "push",
    waiting_reservationid: replaceable_resid,
    text: createEarlierSlotText(clinic, start),
  });

/**
 * The time is set here so that callers cannot pass their own. Adding at the end is enough, since
 * the listing sorts.
 */
const addMessage = (clinic: Clinic, message: Omit<Message, "timestamp">): void => {
  messages(clinic).push({ ...message, timestamp: clinic.unixSeconds() });
};

/**
 * Returns whether the patient can still accept the earlier slot. Returns false if the message offers none, after the
 * patient has accepted the slot, and after one of the two appointments was cancelled.
 */
const isEarlierSlotOfferPending = (clinic: Clinic, { reservationid, waiting_reservationid = "" }: Message): boolean =>
  [reservationid, waiting_reservationid].every((id) => {
    // Both appointments must exist and be active, so the offer ends as soon as one of them is not.
    const appointment = appointments(clinic).get(id);
    return appointment !== undefined && hasActiveStatus(appointment);
  });

/**
 * The stored list stays untouched: filter makes a new array before sort reorders it, and an ended
 * offer is cleared on a copy. That clearing must come before the last step, which fills
 * replace_reservation_text only if an id is left. The sending time is the current wall time minus
 * the message's age: at 14:00, a message three hours old shows 11:00.
 */
const createMessageRecords = (clinic: Clinic, isIncluded: (message: Message) => boolean) => ({
  results: messages(clinic)
    .filter(isIncluded)
    .sort((a, b) => b.timestamp - a.timestamp)
    .map((message) =>
      isEarlierSlotOfferPending(clinic, message) ? message : { ...message, waiting_reservationid: "" },
    )
    .map(({ userid, ...message }) => ({
      waiting_reservationid: "",
      replace_reservation_text: message.waiting_reservationid ? message.text : "",
      ...message,
      sendingdate: clinic.date(clinic.wallSeconds() - (clinic.unixSeconds() - message.timestamp)),
      sendingtime: formatTime(clinic.wallSeconds() - (clinic.unixSeconds() - message.timestamp)),
    })),
});

/**
 * The second address takes the id of an appointment, not of a message, so it can return several
 * messages.
 */
export const messageEndpoints: Endpoint[] = [
  rest("GET", "messages", "signedIn", { accepts: "userid" }, ({ clinic, person }) =>
    ok(createMessageRecords(clinic, (message) => message.userid === person.id)),
  ),

  rest("GET", "messages/:id", "signedIn", { accepts: "userid" }, ({ clinic, person, path }) =>
    ok(createMessageRecords(clinic, (message) => message.userid === person.id && message.reservationid === path.id)),
  ),
];
