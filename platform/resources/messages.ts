import { ok, refusal } from "../kernel/answers.ts";
import { type Clinic, perClinic } from "../kernel/clinic.ts";
import { type Endpoint, fn, rest } from "../kernel/endpoint.ts";
import { text } from "../kernel/fields.ts";
import { HOUR, timeText } from "../kernel/time.ts";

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

const messages = perClinic((clinic): Message[] => {
  const now = clinic.unix();
  return [
    {
      userid: "1001",
      reservationid: "7003",
      channel: "push",
      timestamp: now - 3 * HOUR,
      text: "Please confirm your appointment with Dr. Elena Marchetti.",
    },
    {
      userid: "1001",
      reservationid: "7008",
      channel: "push",
      timestamp: now - 50 * HOUR,
      text: "We have received your payment. Thank you.",
    },
    {
      userid: "1001",
      reservationid: "7004",
      channel: "sms",
      timestamp: now - 90 * HOUR,
      text: "Your visit is booked.",
    },
  ];
});

export const tell = (clinic: Clinic, message: Omit<Message, "timestamp">): void => {
  messages(clinic).push({ ...message, timestamp: clinic.unix() });
};

const records = (clinic: Clinic, wanted: (message: Message) => boolean) => ({
  results: messages(clinic)
    .filter(wanted)
    .sort((a, b) => b.timestamp - a.timestamp)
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

  fn(
    "GET POST",
    "share_downloads",
    "anyone",
    { accepts: "address body downloadFileUrl downloadFileName" },
    ({ data }) => {
      if (!/^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(text(data.address))) throw refusal("Please check the e-mail address.");
      return ok(undefined, { msg: "The e-mail is on its way." });
    },
  ),
];
