import { ok, refusal } from "../kernel/answers.ts";
import { type Clinic, perClinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { text } from "../kernel/fields.ts";
import { namedAppointment } from "./reservations.ts";

interface Note {
  observationid: string;
  resid: string;
  body: string;
  /** Unix seconds. */
  created: number;
}

const notes: (clinic: Clinic) => Map<string, Note> = perClinic(() => new Map());

const onWire = ({ resid: _, ...note }: Note) => note;

/** Notes belong to an appointment and to its patient: a request that mixes up two patients is refused. */
const visitOf = (call: SignedInCall) => {
  const { data } = call;
  const visit = namedAppointment({ ...call, path: { id: text(data.resid) } });
  if (text(data.memberid) !== visit.userid) throw refusal("This appointment is another patient's.");
  return visit;
};

const namedNote = (call: SignedInCall): Note => {
  const note = notes(call.clinic).get(call.path.id ?? "");
  if (!note) throw refusal("This note is no longer there.");
  namedAppointment({ ...call, path: { id: note.resid } });
  return note;
};

/** What doctors write down about an appointment. */
export const observations: Endpoint[] = [
  rest("GET", "observations", "backOffice", { accepts: "resid memberid" }, (call) => {
    const { resid } = visitOf(call);
    return ok({ results: [...notes(call.clinic).values()].filter((note) => note.resid === resid).map(onWire) });
  }),

  rest("POST", "observations", "backOffice", { accepts: "resid memberid body" }, (call) => {
    const { clinic, data } = call;
    const { resid } = visitOf(call);
    const note = { observationid: clinic.newId(), resid, body: text(data.body), created: clinic.unix() };
    notes(clinic).set(note.observationid, note);
    return ok(onWire(note));
  }),

  rest("PUT", "observations/:id", "backOffice", { accepts: "body" }, (call) => {
    const note = namedNote(call);
    note.body = text(call.data.body);
    return ok(onWire(note));
  }),

  rest("DELETE", "observations/:id", "backOffice", {}, (call) => {
    const { observationid } = namedNote(call);
    notes(call.clinic).delete(observationid);
    return ok({ observationid });
  }),
];
