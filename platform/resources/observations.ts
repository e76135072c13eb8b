/*
 * Keeps the notes on appointments in one map per clinic and serves them to the back office.
 * Listing and adding start from the `resid` and `memberid` in the request data, while editing and
 * deleting start from a note's id and reach the appointment through that note. Either way,
 * `requireAppointment` runs before the handler reads out or changes a note.
 */
import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { requireAppointment } from "./reservations.ts";

interface Note {
  observationid: string;
  resid: string;
  body: string;
  /** Unix seconds. */
  created: number;
}

const notes: (clinic: Clinic) => Map<string, Note> = defineClinicState(() => new Map());

/**
 * Drops `resid` from the response by destructuring it away; the stored note keeps it.
 */
const toNoteRecord = ({ resid: _, ...note }: Note) => note;

/**
 * Returns the appointment whose `resid` is in the request. Throws a refusal if the request names another patient than
 * the appointment.
 */
const requirePatientAppointment = (call: SignedInCall) => {
  const { data } = call;
  // `requireAppointment` takes the id from `path`, so the `resid` from the request data is put
  // there in a copy of the call.
  const appointment = requireAppointment({ ...call, path: { id: toText(data.resid) } });
  if (toText(data.memberid) !== appointment.userid) throw refusal("This appointment is another patient's.");
  return appointment;
};

const requireNote = (call: SignedInCall): Note => {
  const note = notes(call.clinic).get(call.path.id ?? "");
  if (!note) throw refusal("This note is no longer there.");
  // The result is not needed. The call is here because a throw from it stops the edit or deletion.
  requireAppointment({ ...call, path: { id: note.resid } });
  return note;
};

/** Endpoints for the notes that doctors write about an appointment. */
export const observationEndpoints: Endpoint[] = [
  rest("GET", "observations", "backOffice", { accepts: "resid memberid" }, (call) => {
    const { resid } = requirePatientAppointment(call);
    return ok({ results: [...notes(call.clinic).values()].filter((note) => note.resid === resid).map(toNoteRecord) });
  }),

  rest("POST", "observations", "backOffice", { accepts: "resid memberid body" }, (call) => {
    const { clinic, data } = call;
    const { resid } = requirePatientAppointment(call);
    const note = { observationid: clinic.newId(), resid, body: toText(data.body), created: clinic.unixSeconds() };
    notes(clinic).set(note.observationid, note);
    return ok(toNoteRecord(note));
  }),

  rest("PUT", "observations/:id", "backOffice", { accepts: "body" }, (call) => {
    const note = requireNote(call);
    // `note` is the object in the map itself, so this assignment saves the edit, and `created`
    // keeps the first time.
    note.body = toText(call.data.body);
    return ok(toNoteRecord(note));
  }),

  rest("DELETE", "observations/:id", "backOffice", {}, (call) => {
    const { observationid } = requireNote(call);
    notes(call.clinic).delete(observationid);
    return ok({ observationid });
  }),
];
