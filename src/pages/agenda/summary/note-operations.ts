import { type ChangeKind, notifyIfFailed, submitChange } from "../../../core/page/change-tracker.ts";
import type { RequestContext } from "../../../core/page/request-context.ts";
import { getResponseItems, type Id, type ResponseEnvelope } from "../../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { t } from "../../../translations/translator.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import {
  createNoteFromObservation,
  getBookingNotes,
  getNotePlainText,
  isSameText,
  type Observation,
  type ResourceNote,
} from "./note.ts";
import { editedNoteChange, getNoteChangeSubject, newNoteChange, removedNoteChange } from "./note-changes.ts";
import { createNoteDraftStorage } from "./notes/note-drafts.ts";
import { createNote, deleteNote, fetchNotes, updateNote } from "./requests.ts";
import type { SummaryDependencies } from "./summary-operations.ts";

/**
 * Functions that change a note return whether the clinic has saved the change. If not, the user has already seen the
 * reason, and the editor must keep the draft.
 */
export interface NoteOperations {
  /** Fetches the notes. A silent refresh keeps the current list until the response arrives. */
  getResourceNotes(silent?: boolean): Promise<void>;
  addResourceNote(text: string): Promise<boolean>;
  /**
   * Saves a changed note. `previousText` is the text that the user saw. If a colleague has changed the note since, the
   * first attempt saves nothing, shows the colleague's text and returns false. The next attempt overwrites that text.
   */
  updateResourceNote(note: ResourceNote, previousText?: string): Promise<boolean>;
  deleteResourceNote(id: Id): Promise<boolean>;
}

const returnUndefined = () => undefined;

export function createNoteOperations({
  KIV,
  store,
  set,
  notify,
  getRequestContext,
  getSubjectName,
  isPageLeft,
}: SummaryDependencies): NoteOperations {
  /**
   * Number of the latest request or change. Responses to earlier requests are ignored, because they would undo the
   * change on the page.
   */
  let latestRequest = 0;
  /** Texts written by colleagues that the user has already been shown. The keys are note ids. */
  const notifiedTexts = new Map<string, string>();
  const { getState, dispatch } = store;
  const resid = getState().reservationid;

  const fetchCurrentNotes = async (): Promise<Observation[] | undefined> => {
    const response = await fetchNotes(KIV, resid, getState().memberid, true).catch(returnUndefined);
    return response?.result === "OK" ? getResponseItems(response.return) : undefined;
  };

  /**
   * Fetches the notes. Deletes the drafts that the clinic has already saved. Moves the drafts of deleted notes to the
   * draft of a new note, unless the user may be typing (`isEditing`).
   */
  const getResourceNotes = async (silent = false, isEditing = silent) => {
    if (silent && getState().resourceNotes.loader) return;
    const requestNumber = ++latestRequest;
    if (!silent) set("NOTES_LOADER", true);
    const response = await fetchNotes(KIV, resid, getState().memberid, silent).catch(returnUndefined);
    if (requestNumber === latestRequest && response?.result === "OK") {
      const savedNotes = getResponseItems(response.return).map((note) => createNoteFromObservation(KIV, note));
      const drafts = createNoteDraftStorage(KIV, resid);
      drafts.deleteSaved(savedNotes);
      if (!isEditing) drafts.moveDraftsOfDeletedNotes(savedNotes);
      dispatch({
        type: "SET_RESOURCE_NOTE",
        state: [...getBookingNotes(KIV, getState().reservation.data, resid), ...savedNotes],
      });
    } else if (requestNumber === latestRequest && !silent) {
      set("NOTES_MISSING", true);
      // Shows an alert only if the platform has given a reason. The list itself shows that the notes could not be
      // loaded.
      if (response && response.exception !== NO_RESPONSE_EXCEPTION) notify("danger", response.msg);
    }
    if (!silent) set("NOTES_LOADER", false);
  };

  const getAppointmentNotes = () => ({ resid, memberid: getState().memberid });

  /** Submits a change. Returns whether the clinic has saved it, and the saved note. */
  const submitNoteChange = async <Data extends object>(
    kind: ChangeKind<Data, Observation>,
    id: Id | undefined,
    data: Data,
    send: (requestContext: RequestContext, existingNote?: Observation) => Promise<ResponseEnvelope>,
  ): Promise<{ isMade: boolean; note?: Observation }> => {
    let isSubmitting = true;
    set("NOTES_LOADER", true);
    const { state, response, currentRecord } = await submitChange(KIV, kind, {
      subject: getNoteChangeSubject(resid, id),
      subjectName: getSubjectName(),
      data,
      send,
      isShown: () => !isPageLeft(),
      show: notifyIfFailed,
      // Refreshes the list if the result arrives late, because the page may still show the old state.
      onOutcomeKnown: () => void (!isSubmitting && getResourceNotes(true)),
    });
    isSubmitting = false;
    latestRequest++;
    set("NOTES_LOADER", false);
    return { isMade: state === "made", note: currentRecord ?? (response?.return as Observation | undefined) };
  };

  /**
   * Shows a text that a colleague has written meanwhile. Returns false if there is none, or if the user has already
   * been shown this text.
   */
  const showUnseenChange = async (id: Id, knownTexts: string[]): Promise<boolean> => {
    const requestContext = getRequestContext();
    const savedNote = (await fetchCurrentNotes())?.find(({ observationid }) => String(observationid) === String(id));
    if (
      !savedNote ||
      [...knownTexts, notifiedTexts.get(String(id)) ?? ""].some((text) => isSameText(text, savedNote.body))
    )
      return false;
    notifiedTexts.set(String(id), savedNote.body);
    dispatch({ type: "UPDATE_NOTE", state: createNoteFromObservation(KIV, savedNote) });
    const msg = t("KIV Note Changed Meanwhile", [escapeHtml(getNotePlainText(savedNote.body))]);
    if (isPageLeft()) requestContext.notify({ type: "warning", msg });
    return true;
  };

  return {
    getResourceNotes,

    async addResourceNote(text) {
      const knownIds = getState().resourceNotes.data.map(({ id }) => String(id));
      const { isMade, note } = await submitNoteChange(
        newNoteChange,
        undefined,
        { ...getAppointmentNotes(), text, known: knownIds },
        async (requestContext, existingNote) => {
          // Updates the note that an earlier attempt has saved. If the list already showed that note, creates a new
          // note instead, because the user is writing another one.
          const wasKnown = existingNote && knownIds.includes(String(existingNote.observationid));
          if (existingNote && isSameText(existingNote.body, text)) return { result: "OK", return: existingNote };
          return existingNote && !wasKnown
            ? updateNote(KIV, existingNote.observationid, text, requestContext)
            : createNote(KIV, resid, getState().memberid, text, requestContext);
        },
      );
      if (isMade && note) dispatch({ type: "ADD_NOTE", state: createNoteFromObservation(KIV, note) });
      return isMade;
    },

    async updateResourceNote({ id, body }, previousText) {
      if (previousText !== undefined && (await showUnseenChange(id, [previousText, body]))) return false;
      const data = { ...getAppointmentNotes(), id, text: body };
      const { isMade, note } = await submitNoteChange(editedNoteChange, id, data, (requestContext) =>
        updateNote(KIV, id, body, requestContext),
      );
      if (isMade && note) dispatch({ type: "UPDATE_NOTE", state: createNoteFromObservation(KIV, note) });
      // Refreshes the list if the note was not saved, because a colleague may have deleted it.
      if (!isMade) void getResourceNotes(true, false);
      return isMade;
    },

    async deleteResourceNote(id) {
      const { isMade } = await submitNoteChange(
        removedNoteChange,
        id,
        { ...getAppointmentNotes(), id },
        (requestContext) => deleteNote(KIV, id, requestContext),
      );
      if (isMade) dispatch({ type: "DELETE_NOTE", state: id });
      return isMade;
    },
  };
}
