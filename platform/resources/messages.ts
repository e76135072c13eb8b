import { ok } from "../kernel/answers.ts";
import { type Clinic, perClinic } from "../kernel/clinic.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { HOUR, timeText, type WallSeconds } from "../kernel/time.ts";
import type { Appointment } from "./appointment.ts";
import { isActive } from "./appointment-record.ts";
import { appointments, numbered } from "./appointments-store.ts";

interface Message {
  userid: string;
  reservationid: string;
  channel: "push" | "sms";
  /** Unix seconds. */
  timestamp: number;
  text: string;
  /** The appointment that would be given up for the one that this is about. */
  waiting_reservationid?: string;
}

const offerText = (clinic: Clinic, start: WallSeconds) =>
  `An earlier time has become free for you: ${clinic.date(start)} at ${timeText(start)}. Would you like it instead of your appointment?`;

const messages = perClinic((clinic): Message[] => {
  const now = clinic.unix();
  const named = (id: string) => numbered(clinic, id)?.resid ?? "";
  const offers = [...appointments(clinic).values()].filter((one) => one.replaceable_resid);
  return [
    ...offers.map((one) => ({
      userid: one.userid,
      reservationid: one.resid,
      channel: "push" as const,
      timestamp: now - 20 * HOUR,
      waiting_reservationid: one.replaceable_resid,
      text: offerText(clinic, one.start),
    })),
    {
      userid: "1001",
      reservationid: named("7003"),
      channel: "push",
      timestamp: now - 3 * HOUR,
      text: "Please confirm your appointment with Dr. Elena Marchetti.",
    },
    {
      userid: "1001",
      reservationid: named("7008"),
      channel: "push",
      timestamp: now - 50 * HOUR,
      text: "We have received your payment. Thank you.",
    },
    {
      userid: "1001",
      reservationid: named("7004"),
      channel: "sms",
      timestamp: now - 90 * HOUR,
      text: "Your visit is booked.",
    },
  ];
});

/** Tells a patient of the earlier time that is kept for them. */
export const offerEarlierTime = (clinic: Clinic, { userid, resid, start, replaceable_resid }: Appointment): void =>
  tell(clinic, {
    userid,
    reservationid: resid,
    channel: "push",
    waiting_reservationid: replaceable_resid,
    text: offerText(clinic, start),
  });

const tell = (clinic: Clinic, message: Omit<Message, "timestamp">): void => {
  messages(clinic).push({ ...message, timestamp: clinic.unix() });
};

/** Once it was accepted, or one of the two was cancelled, only the text is left. */
const isStillOffered = (clinic: Clinic, { reservationid, waiting_reservationid = "" }: Message): boolean =>
  [reservationid, waiting_reservationid].every((id) => {
    const one = appointments(clinic).get(id);
    return one !== undefined && isActive(one);
  });

const records = (clinic: Clinic, wanted: (message: Message) => boolean) => ({
  results: messages(clinic)
    .filter(wanted)
    .sort((a, b) => b.timestamp - a.timestamp)
    .map((message) => (isStillOffered(clinic, message) ? message : { ...message, waiting_reservationid: "" }))
    .map(({ userid, ...message }) => ({
      waiting_reservationid: "",
      replace_reservation_text: message.waiting_reservationid ? message.text : "",
      ...message,
      sendingdate: clinic.date(clinic.wall() - (clinic.unix() - message.timestamp)),
      sendingtime: timeText(clinic.wall() - (clinic.unix() - message.timestamp)),
    })),
});

export const messageLists: Endpoint[] = [
  rest("GET", "messages", "signedIn", { accepts: "userid" }, ({ clinic, person }) =>
    ok(records(clinic, (message) => message.userid === person.id)),
  ),

  rest("GET", "messages/:id", "signedIn", { accepts: "userid" }, ({ clinic, person, path }) =>
    ok(records(clinic, (message) => message.userid === person.id && message.reservationid === path.id)),
  ),
];
