/*
 * Lets patients write to a doctor with whom they recently had an appointment, and answers them
 * with a fixed reply. No timer runs: the reply is added when a thread is next loaded, by the list
 * or through requireThread, which the endpoints for a single thread call first. Threads live in a
 * map per clinic, and loading, writing and closing change the stored objects in place. Message
 * times are kept in Unix seconds and converted to the clinic's wall time for display.
 */
import { catalogue } from "../demo/catalogue.ts";
import { type Person, people } from "../demo/people.ts";
import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { toInteger, toText } from "../kernel/fields.ts";
import { ok, okList, refusal } from "../kernel/responses.ts";
import { DAY_SECONDS, formatTime } from "../kernel/time.ts";
import { isNotCancelled } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";

interface ThreadMessage {
  senderid: string;
  text: string;
  /** Unix seconds. */
  sentAt: number;
}

interface Thread {
  id: string;
  userid: string;
  resourceid: string;
  subject: string;
  open: boolean;
  /**
   * Unix seconds, or 0 while the thread is open.
   */
  closedAt: number;
  lastModifier: string;
  /**
   * Oldest first. Starting a thread adds the first message before the thread is stored, so a
   * stored thread has at least one.
   */
  notes: ThreadMessage[];
}

const threads = defineClinicState(() => new Map<string, Thread>());

const REPLY_DELAY_SECONDS = 4;

/**
 * Subtracts the age of the moment from the current wall time. If the Unix clock reads 1000 and the
 * wall clock 4600, a message sent at 940 is 60 seconds old and is shown as 4540.
 */
const formatDateAndTime = (clinic: Clinic, unixSeconds: number) => {
  const wallTime = clinic.wallSeconds() - (clinic.unixSeconds() - unixSeconds);
  return `${clinic.date(wallTime)} ${formatTime(wallTime)}`;
};

/** Adds the doctor's reply if the patient's last message is old enough. Called whenever the thread is loaded. */
const addDoctorReplyIfDue = (clinic: Clinic, thread: Thread): Thread => {
  const lastMessage = thread.notes.at(-1);
  if (
    thread.open &&
    lastMessage?.senderid === thread.userid &&
    clinic.unixSeconds() - lastMessage.sentAt >= REPLY_DELAY_SECONDS
  ) {
    const replyText = "Thank you for your message. That is nothing to worry about; go on as we agreed.";
    // The reply is dated from the patient's message, not from the loading: a message sent at 100
    // and loaded at 500 gets a reply at 104. The last sender is then the doctor, so loading again
    // adds nothing.
    thread.notes.push({
      senderid: thread.resourceid,
      text: replyText,
      sentAt: lastMessage.sentAt + REPLY_DELAY_SECONDS,
    });
    thread.lastModifier = thread.resourceid;
  }
  return thread;
};

const getLastChangeTime = ({ notes, closedAt }: Thread) => Math.max(closedAt, notes.at(-1)?.sentAt ?? 0);

const isParticipant = (person: Person, thread: Thread) => [thread.userid, thread.resourceid].includes(person.id);

const requireThread = ({ clinic, person, path }: SignedInCall): Thread => {
  const thread = threads(clinic).get(path.id ?? "");
  if (!thread || !isParticipant(person, thread)) throw refusal("We could not find this conversation.");
  return addDoctorReplyIfDue(clinic, thread);
};

const addThreadMessage = ({ clinic, person, data }: SignedInCall, thread: Thread) => {
  if (!toText(data.note).trim()) throw refusal("Please write a message.");
  thread.notes.push({ senderid: person.id, text: toText(data.note), sentAt: clinic.unixSeconds() });
  thread.lastModifier = person.id;
};

const canStartThread = (clinic: Clinic, person: Person, resourceid: string): boolean => {
  // With a setting of 30, an appointment that ended 10 days ago qualifies, but one that ended 31
  // days ago or is still running does not.
  const earliest =
    clinic.wallSeconds() - toInteger(clinic.settings.talkToDoctorResourceMaxDaysNumOfAvailability) * DAY_SECONDS;
  return [...appointments(clinic).values()].some(
    (appointment) =>
      appointment.userid === person.id &&
      appointment.resourceid === resourceid &&
      isNotCancelled(appointment) &&
      appointment.end <= clinic.wallSeconds() &&
      appointment.end >= earliest,
  );
};

export const talkToDoctorEndpoints: Endpoint[] = [
  rest("GET", "talkToDoctor/issues", "signedIn", {}, ({ clinic, person }) =>
    okList(
      [...threads(clinic).values()]
        .filter((thread) => isParticipant(person, thread))
        .map((thread) => addDoctorReplyIfDue(clinic, thread))
        .map((thread) => ({
          id: thread.id,
          resourceid: thread.resourceid,
          subject: thread.subject,
          status: thread.open ? 1 : 0,
          created: formatDateAndTime(clinic, thread.notes[0]?.sentAt ?? 0),
          updated: formatDateAndTime(clinic, getLastChangeTime(thread)),
          updated_timestamp: getLastChangeTime(thread),
          user_name: `${people(clinic).get(thread.userid)?.fname} ${people(clinic).get(thread.userid)?.lname}`,
          additional_info: { last_modifierid: thread.lastModifier },
        })),
    ),
  ),

  rest("POST", "talkToDoctor/issues", "signedIn", { accepts: "resourceid subject note" }, (call) => {
    const { clinic, data, person } = call;
    const resourceid = toText(data.resourceid);
    if (!toText(data.subject).trim()) throw refusal("Please write what it is about.");
    if (!canStartThread(clinic, person, resourceid)) throw refusal("You can write to a doctor after an appointment.");
    const id = clinic.newId();
    const subject = toText(data.subject);
    const thread = { id, userid: person.id, resourceid, subject, open: true, closedAt: 0, lastModifier: "", notes: [] };
    // Must come before the thread is stored: an empty message throws here, and no thread without
    // messages stays behind.
    addThreadMessage(call, thread);
    threads(clinic).set(id, thread);
    return ok(id);
  }),

  rest("GET", "talkToDoctor/issues/:id", "signedIn", {}, (call) => {
    const { id, open, resourceid, notes } = requireThread(call);
    const doctor = catalogue(call.clinic).doctors.find((doctor) => doctor.resourceid === resourceid);
    return ok({
      id,
      status: open ? 1 : 0,
      resource_name: doctor?.resourceName ?? "",
      notes: notes.map(({ senderid, text, sentAt }) => ({
        senderid,
        text,
        created: formatDateAndTime(call.clinic, sentAt),
      })),
    });
  }),

  rest("PUT", "talkToDoctor/issues/:id", "signedIn", { accepts: "note" }, (call) => {
    // Adds a reply that is already due before the new message, which keeps the notes in order of
    // time. A message sent within the delay postpones the reply instead, because only the last one
    // is checked.
    const thread = requireThread(call);
    if (!thread.open) throw refusal("This conversation is closed.");
    addThreadMessage(call, thread);
    return ok();
  }),

  rest("PUT", "talkToDoctor/issues/:id/_close", "signedIn", { accepts: "resourceid" }, (call) => {
    const thread = requireThread(call);
    // A reply that was due has already been added by requireThread; once open is false, none
    // follows.
    Object.assign(thread, { open: false, closedAt: call.clinic.unixSeconds(), lastModifier: call.person.id });
    return ok();
  }),
];
