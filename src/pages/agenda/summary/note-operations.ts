import { type Id, itemsOf, type ResponseEnvelope } from "../../../core/envelope.ts";
import { type ChangeKind, makeChange, tellFailure } from "../../../core/page/ledger.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { bookingNote, noteText, type Observation, type ResourceNote, resourceNote, sameText } from "./note.ts";
import { changedNote, newNote, noteMatter, removedNote } from "./note-changes.ts";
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

export function noteOperations({ KIV, store, set, tell, begin, about, isLeft }: SummaryContext): NoteOperations {
  /** A list that was asked for before a change must not undo it on the page. */
  let latest = 0;
  /** What was written elsewhere and has been told, by the note. */
  const told = new Map<string, string>();
  const { getState, dispatch } = store;
  const resid = getState().reservationid;

  const readNotes = async (): Promise<Observation[] | undefined> => {
    const answer = await fetchNotes(KIV, resid, getState().memberid, true).catch(withoutAnswer);
    return answer?.result === "OK" ? itemsOf(answer.return) : undefined;
  };

  /** A refresh comes while somebody may be writing, whose draft stays where it is. */
  const getResourceNotes = async (silent = false, isWriting = silent) => {
    if (silent && getState().resourceNotes.loader) return;
    const turn = ++latest;
    if (!silent) set("NOTES_LOADER", true);
    const answer = await fetchNotes(KIV, resid, getState().memberid, silent).catch(withoutAnswer);
    if (turn === latest && answer?.result === "OK") {
      const own = itemsOf(answer.return).map((note) => resourceNote(KIV, note));
      const drafts = noteDrafts(KIV, resid);
      drafts.forgetStored(own);
      if (!isWriting) drafts.keepOfDeleted(own);
      dispatch({ type: "SET_RESOURCE_NOTE", state: [...bookingNote(KIV, getState().reservation.data, resid), ...own] });
    } else if (turn === latest && !silent) {
      set("NOTES_MISSING", true);
      // Of a missing answer the list itself says enough.
      if (answer && answer.exception !== NO_ANSWER) tell("danger", answer.msg);
    }
    if (!silent) set("NOTES_LOADER", false);
  };

  const notesOf = () => ({ resid, memberid: getState().memberid });

  /** Answers whether the clinic has the change, and the note as it is there. */
  const change = async <Data extends object>(
    kind: ChangeKind<Data, Observation>,
    id: Id | undefined,
    data: Data,
    send: (outcome: Outcome, before?: Observation) => Promise<ResponseEnvelope>,
  ): Promise<{ isMade: boolean; note?: Observation }> => {
    let isAwaited = true;
    set("NOTES_LOADER", true);
    const { state, answer, now } = await makeChange(KIV, kind, {
      matter: noteMatter(resid, id),
      about: about(),
      data,
      send,
      isShown: () => !isLeft(),
      show: tellFailure,
      // Found out about later, it takes the place of what stands in the editor, or of what is said there.
      onKnown: () => void (!isAwaited && getResourceNotes(true)),
    });
    isAwaited = false;
    latest++;
    set("NOTES_LOADER", false);
    return { isMade: state === "made", note: now ?? (answer?.return as Observation | undefined) };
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
      const known = getState().resourceNotes.data.map(({ id }) => String(id));
      const { isMade, note } = await change(
        newNote,
        undefined,
        { ...notesOf(), text, known },
        async (outcome, before) => {
          // An appointment may have several: what stands in the list already is another one.
          const isOther = before && known.includes(String(before.observationid));
          if (before && sameText(before.body, text)) return { result: "OK", return: before };
          return before && !isOther
            ? changeNote(KIV, before.observationid, text, outcome)
            : createNote(KIV, resid, getState().memberid, text, outcome);
        },
      );
      if (isMade && note) dispatch({ type: "ADD_NOTE", state: resourceNote(KIV, note) });
      return isMade;
    },

    async updateResourceNote({ id, body }, before) {
      if (before !== undefined && (await isChangedUnseen(id, [before, body]))) return false;
      const data = { ...notesOf(), id, text: body };
      const { isMade, note } = await change(changedNote, id, data, (outcome) => changeNote(KIV, id, body, outcome));
      if (isMade && note) dispatch({ type: "UPDATE_NOTE", state: resourceNote(KIV, note) });
      // It may have been deleted elsewhere.
      if (!isMade) void getResourceNotes(true, false);
      return isMade;
    },

    async deleteResourceNote(id) {
      const { isMade } = await change(removedNote, id, { ...notesOf(), id }, (outcome) => removeNote(KIV, id, outcome));
      if (isMade) dispatch({ type: "DELETE_NOTE", state: id });
      return isMade;
    },
  };
}
