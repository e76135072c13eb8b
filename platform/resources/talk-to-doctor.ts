import { catalogue } from "../demo/catalogue.ts";
import { type Person, people } from "../demo/people.ts";
import { found, ok, refusal } from "../kernel/answers.ts";
import { type Clinic, perClinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { text, whole } from "../kernel/fields.ts";
import { DAY, timeText } from "../kernel/time.ts";
import { stands } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";

interface Note {
  senderid: string;
  text: string;
  /** Unix seconds. */
  at: number;
}

interface Thread {
  id: string;
  userid: string;
  resourceid: string;
  subject: string;
  open: boolean;
  closedAt: number;
  lastModifier: string;
  notes: Note[];
}

const threads = perClinic(() => new Map<string, Thread>());

/** Seconds until the doctor of the demo answers. */
const answerDelay = 4;

const moment = (clinic: Clinic, at: number) => {
  const wall = clinic.wall() - (clinic.unix() - at);
  return `${clinic.date(wall)} ${timeText(wall)}`;
};

/** The doctor writes back a few seconds after the patient, and is read at the next look at the thread. */
const withAnswer = (clinic: Clinic, thread: Thread): Thread => {
  const last = thread.notes.at(-1);
  if (thread.open && last?.senderid === thread.userid && clinic.unix() - last.at >= answerDelay) {
    const answer = "Thank you for your message. That is nothing to worry about; go on as we agreed.";
    thread.notes.push({ senderid: thread.resourceid, text: answer, at: last.at + answerDelay });
    thread.lastModifier = thread.resourceid;
  }
  return thread;
};

const changedAt = ({ notes, closedAt }: Thread) => Math.max(closedAt, notes.at(-1)?.at ?? 0);

const isOwn = (person: Person, thread: Thread) => [thread.userid, thread.resourceid].includes(person.id);

const namedThread = ({ clinic, person, path }: SignedInCall): Thread => {
  const thread = threads(clinic).get(path.id ?? "");
  if (!thread || !isOwn(person, thread)) throw refusal("We could not find this conversation.");
  return withAnswer(clinic, thread);
};

const writeNote = ({ clinic, person, data }: SignedInCall, thread: Thread) => {
  if (!text(data.note).trim()) throw refusal("Please write a message.");
  thread.notes.push({ senderid: person.id, text: text(data.note), at: clinic.unix() });
  thread.lastModifier = person.id;
};

const mayBegin = (clinic: Clinic, person: Person, resourceid: string): boolean => {
  const earliest = clinic.wall() - whole(clinic.settings.talkToDoctorResourceMaxDaysNumOfAvailability) * DAY;
  return [...appointments(clinic).values()].some(
    (one) =>
      one.userid === person.id &&
      one.resourceid === resourceid &&
      stands(one) &&
      one.end <= clinic.wall() &&
      one.end >= earliest,
  );
};

export const talkToDoctor: Endpoint[] = [
  rest("GET", "talkToDoctor/issues", "signedIn", {}, ({ clinic, person }) =>
    found(
      [...threads(clinic).values()]
        .filter((thread) => isOwn(person, thread))
        .map((thread) => withAnswer(clinic, thread))
        .map((thread) => ({
          id: thread.id,
          resourceid: thread.resourceid,
          subject: thread.subject,
          status: thread.open ? 1 : 0,
          created: moment(clinic, thread.notes[0]?.at ?? 0),
          updated: moment(clinic, changedAt(thread)),
          updated_timestamp: changedAt(thread),
          user_name: `${people(clinic).get(thread.userid)?.fname} ${people(clinic).get(thread.userid)?.lname}`,
          additional_info: { last_modifierid: thread.lastModifier },
        })),
    ),
  ),

  rest("POST", "talkToDoctor/issues", "signedIn", { accepts: "resourceid subject note" }, (call) => {
    const { clinic, data, person } = call;
    const resourceid = text(data.resourceid);
    if (!text(data.subject).trim()) throw refusal("Please write what it is about.");
    if (!mayBegin(clinic, person, resourceid)) throw refusal("You can write to a doctor after an appointment.");
    const id = clinic.newId();
    const subject = text(data.subject);
    const thread = { id, userid: person.id, resourceid, subject, open: true, closedAt: 0, lastModifier: "", notes: [] };
    writeNote(call, thread);
    threads(clinic).set(id, thread);
    return ok(id);
  }),

  rest("GET", "talkToDoctor/issues/:id", "signedIn", {}, (call) => {
    const { id, open, resourceid, notes } = namedThread(call);
    const doctor = catalogue(call.clinic).doctors.find((one) => one.resourceid === resourceid);
    return ok({
      id,
      status: open ? 1 : 0,
      resource_name: doctor?.resourceName ?? "",
      notes: notes.map(({ senderid, text, at }) => ({ senderid, text, created: moment(call.clinic, at) })),
    });
  }),

  rest("PUT", "talkToDoctor/issues/:id", "signedIn", { accepts: "note" }, (call) => {
    const thread = namedThread(call);
    if (!thread.open) throw refusal("This conversation is closed.");
    writeNote(call, thread);
    return ok();
  }),

  rest("PUT", "talkToDoctor/issues/:id/_close", "signedIn", { accepts: "resourceid" }, (call) => {
    const thread = namedThread(call);
    Object.assign(thread, { open: false, closedAt: call.clinic.unix(), lastModifier: call.person.id });
    return ok();
  }),
];
