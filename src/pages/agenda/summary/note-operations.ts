import { constants } from "../../../core/constants.ts";
import { type Id, itemsOf, type ResponseEnvelope } from "../../../core/envelope.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { lateRequestsArrive, untilAnswered } from "../../../utilities/pending.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { bookingNote, noteText, type Observation, type ResourceNote, resourceNote, sameText } from "./note.ts";
import { noteDrafts } from "./notes/drafts.ts";
import type { SummaryContext } from "./operations.ts";
import { changeNote, createNote, fetchNotes, removeNote } from "./requests.ts";

/** Each change answers whether it was made. The person has been told why not, and what was written must stay. */
export interface NoteOperations {
  /** A silent refresh leaves the list on the page until the new one is there. */
  getResourceNotes(silent?: boolean): Promise<void>;
  addResourceNote(text: string): Promise<boolean>;
  /** `before` is what the person has seen there: what somebody else has written since is not replaced unseen. */
  updateResourceNote(note: ResourceNote, before?: string): Promise<boolean>;
  deleteResourceNote(id: Id): Promise<boolean>;
}

const withoutAnswer = () => undefined;

export function noteOperations({ KIV, store, set, tell, begin, isLeft }: SummaryContext): NoteOperations {
  /** A list that was asked for before a change must not undo it on the page. */
  let latest = 0;
  /** New notes that were sent and not confirmed: even an error may come from a platform that has stored the note. */
  const unsure = new Set<string>();
  /** What was written elsewhere and has been told, by the note. */
  const told = new Map<string, string>();
  const { getState, dispatch } = store;
  const resid = getState().reservationid;

  const readNotes = async (): Promise<Observation[] | undefined> => {
    const answer = await fetchNotes(KIV, resid, getState().memberid, true).catch(withoutAnswer);
    return answer?.result === "OK" ? itemsOf(answer.return) : undefined;
  };

  const getResourceNotes = async (silent = false) => {
    if (silent && getState().resourceNotes.loader) return;
    const turn = ++latest;
    if (!silent) set("NOTES_LOADER", true);
    const answer = await fetchNotes(KIV, resid, getState().memberid, silent).catch(withoutAnswer);
    if (turn === latest && answer?.result === "OK") {
      const own = itemsOf(answer.return).map((note) => resourceNote(KIV, note));
      noteDrafts(KIV, resid).forgetStored(own);
      dispatch({ type: "SET_RESOURCE_NOTE", state: [...bookingNote(KIV, getState().reservation.data, resid), ...own] });
    } else if (turn === latest && !silent) {
      set("NOTES_MISSING", true);
      if (answer) tell("danger", answer.msg);
    }
    if (!silent) set("NOTES_LOADER", false);
  };

  /** Sends a change; `found` recognises it among the notes that the clinic has, should the answer be lost. */
  const change = async <Value>(
    request: (outcome: Outcome) => Promise<ResponseEnvelope<Value>>,
    found: (notes: Observation[]) => Value | undefined,
  ): Promise<Value | "unknown" | undefined> => {
    const outcome = begin();
    set("NOTES_LOADER", true);
    try {
      const answer = await request(outcome).catch(withoutAnswer);
      latest++;
      if (answer?.result === "OK" && answer.return) {
        // On the page the note itself shows it.
        if (!outcome.isHere()) outcome.tell({ type: "success", msg: t("KIV Note Stored") });
        return answer.return;
      }
      if (!answer) return undefined;
      if (answer.exception !== NO_ANSWER) {
        outcome.tell({ type: "danger", msg: answer.msg });
        return undefined;
      }
      await lateRequestsArrive();
      const notes = await untilAnswered(readNotes);
      const made = notes && found(notes);
      if (!made) outcome.tell({ type: "warning", msg: notes ? t("KIV Note Not Saved") : t("KIV Note Unknown") });
      return made ?? (notes ? undefined : "unknown");
    } finally {
      set("NOTES_LOADER", false);
    }
  };

  const newlyWritten = (text: string) => {
    const known = new Set(getState().resourceNotes.data.map(({ id }) => String(id)));
    return (notes: Observation[]) =>
      notes.find(({ observationid, body }) => !known.has(String(observationid)) && sameText(body, text));
  };

  /** True once for each text that the person does not know yet; the open editor shows it. */
  const isChangedUnseen = async (id: Id, known: string[]): Promise<boolean> => {
    const outcome = begin();
    const stored = (await readNotes())?.find(({ observationid }) => String(observationid) === String(id));
    if (!stored || [...known, told.get(String(id)) ?? ""].some((text) => sameText(text, stored.body))) return false;
    told.set(String(id), stored.body);
    dispatch({ type: "UPDATE_NOTE", state: resourceNote(KIV, stored) });
    const msg = t("KIV Note Changed Meanwhile", [escapeMarkup(noteText(stored.body))]);
    if (isLeft()) outcome.tell({ type: "warning", msg });
    return true;
  };

  return {
    getResourceNotes,

    async addResourceNote(text) {
      const found = newlyWritten(text);
      // The first try may have reached the clinic after all; a second one would write the note twice.
      const arrived = unsure.has(text) ? await readNotes() : undefined;
      const note =
        (arrived && found(arrived)) ??
        (await change((outcome) => createNote(KIV, resid, getState().memberid, text, outcome), found));
      if (!note || note === "unknown") {
        unsure.add(text);
        return false;
      }
      unsure.delete(text);
      dispatch({ type: "ADD_NOTE", state: resourceNote(KIV, note) });
      return true;
    },

    async updateResourceNote({ id, body }, before) {
      if (before !== undefined && (await isChangedUnseen(id, [before, body]))) return false;
      const isIt = ({ observationid, body: stored }: Observation) =>
        String(observationid) === String(id) && sameText(stored, body);
      const note = await change(
        (outcome) => changeNote(KIV, id, body, outcome),
        (notes) => notes.find(isIt),
      );
      if (!note || note === "unknown") return false;
      dispatch({ type: "UPDATE_NOTE", state: resourceNote(KIV, note) });
      return true;
    },

    async deleteResourceNote(id) {
      const isThere = ({ observationid }: Observation) => String(observationid) === String(id);
      const removed = await change(
        (outcome) => removeNote(KIV, id, outcome),
        (notes) => (notes.some(isThere) ? undefined : { observationid: id }),
      );
      if (!removed || removed === "unknown") return false;
      dispatch({ type: "DELETE_NOTE", state: removed.observationid });
      return true;
    },
  };
}

export const isOwnNote = ({ owner }: ResourceNote): boolean => owner === constants.NOTE_OWNER_RESOURCE;
