/*
 * Shows the notes of one visit as a list and lets the user write, change and delete them through
 * two dialogs. The list and its loading state come from the store, the server calls from the
 * summary operations, and texts not yet saved from a draft storage made for this reservation id.
 * Saving is asynchronous and the user may close the dialog or turn to another note meanwhile, so
 * the note that is open now is kept in a ref beside the React state. A draft is dropped here after
 * a successful save or deletion and stays after a failure.
 */
import { useEffect, useMemo, useRef, useState } from "react";
import { useStore } from "react-redux";
import { constants } from "../../../../core/constants.ts";
import { pendingChanges } from "../../../../core/page/pending-changes.ts";
import { UiButton, UiDivider, UiIcon, useKiv } from "../../../../kit/index.ts";
import { SvgSpinner } from "../../../../shell/components/index.ts";
import { getDoctorAppointmentRoute } from "../../../../staff/ongoing-appointment.ts";
import { t } from "../../../../translations/translator.ts";
import { getPatientAndAppointmentTime } from "../appointment-patient.ts";
import { useSummaryOperations } from "../context.ts";
import { getNotePlainText, isSameText, type ResourceNote } from "../note.ts";
import { getNoteChangeSubject } from "../note-changes.ts";
import { type SummaryState, useSummaryState } from "../store.ts";
import { DeleteNoteDialog } from "./delete-note-dialog.tsx";
import { createNoteDraftStorage } from "./note-drafts.ts";
import { getNoteTitle, NOTE_ICON_CLASSES } from "./note-icons-and-titles.ts";
import { ResourceNoteDialog } from "./resource-note-dialog.tsx";

export function ResourceNotesSection() {
  const KIV = useKiv();
  const { addResourceNote, updateResourceNote, deleteResourceNote, getResourceNotes } = useSummaryOperations();
  const resid = useSummaryState((state) => state.reservationid);
  const { loader, data, hasLoadFailed } = useSummaryState((state) => state.resourceNotes);
  const { getState } = useStore<SummaryState>();
  // The reservation is read from the store when the storage calls the function, not when the
  // storage is made, so data that arrives later is seen without a new storage.
  const drafts = useMemo(
    () => createNoteDraftStorage(KIV, resid, () => getPatientAndAppointmentTime(KIV, getState().reservation.data)),
    [KIV, resid, getState],
  );
  const [isOpen, setOpen] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  // Undefined stands for a new note. The value outlives the closing of the dialog and is cleared
  // in onExited, so the dialog keeps its content while it disappears.
  const [selected, setSelected] = useState<ResourceNote>();
  const [hasFailed, setHasFailed] = useState(false);
  // Undefined means that no note is open, null that a new one is, and a note that this saved one
  // is. It is a ref because save reads it after an await, when the state it captured may be out of
  // date.
  const openedNote = useRef<ResourceNote | null>(undefined);

  // A missing note becomes null, because undefined in the ref already means closed.
  const openNote = (note?: ResourceNote) => {
    openedNote.current = note ?? null;
    setSelected(note);
    setHasFailed(false);
    setOpen(true);
  };
  // The ref changes at once, so a save that ends before the next render already sees the dialog as
  // closed.
  const closeNote = () => {
    openedNote.current = undefined;
    setOpen(false);
  };

  // Opens the unsaved note if the sign-out has warned the user about it, and the user has chosen to continue writing.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the notes have been loaded
  useEffect(() => {
    // Waits for the list, since the draft of a saved note is looked up through its note. A value
    // that belongs to another visit stays in memory.
    if (loader || hasLoadFailed || KIV.localStorage.memory.get("noteToOpen") !== getDoctorAppointmentRoute(resid))
      return;
    // Removed before anything opens, so that a later reload of the list does not open the dialog a
    // second time.
    KIV.localStorage.memory.unset("noteToOpen");
    // The draft of a new note goes first, and the saved notes are searched only without one.
    // Undefined therefore means either the new note or no match, which the next check tells apart.
    const note =
      drafts.load() === undefined ? data.find((savedNote) => drafts.load(savedNote) !== undefined) : undefined;
    if (drafts.load(note) !== undefined) openNote(note);
  }, [loader, hasLoadFailed]);

  /**
   * Saves the text of the open note. If this fails after the user has closed the dialog, opens the note again, unless
   * the user has opened another note.
   */
  const save = async (text: string) => {
    const note = selected;
    setHasFailed(false);
    const isSaved = await (note
      ? updateResourceNote({ ...note, body: text }, drafts.before(note))
      : addResourceNote(text));
    // Deletes the draft, unless the user has typed more while the note was being saved.
    if (isSaved && (drafts.load(note) ?? text) === text) drafts.delete(note);
    // The ref has to be compared with undefined first: a new note has no id and neither has a
    // closed dialog, so the ids alone would match in both cases.
    const isStillOpen = openedNote.current !== undefined && openedNote.current?.id === note?.id;
    if (isSaved && isStillOpen) closeNote();
    else if (!isSaved && openedNote.current === undefined) openNote(note);
    // Has to follow openNote, which resets the failure; set before it, the message would be
    // missing from the reopened dialog.
    setHasFailed(!isSaved);
  };
  // Closes the dialog when a refresh shows that the clinic has saved the text after all.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when the notes have been refreshed
  useEffect(() => {
    // Without hasFailed, a note that was merely opened and has no draft would be closed by the
    // next refresh.
    if (hasFailed && isOpen && drafts.load(selected) === undefined) closeNote();
  }, [data]);

  // Closes both dialogs without waiting for the answer. The note is still available after
  // closeNote, because selected keeps the value of this render, and its draft goes only if the
  // deletion succeeds.
  const deleteNote = () => {
    setDeleting(false);
    closeNote();
    if (!selected) return;
    deleteResourceNote(selected.id).then((isDeleted) => isDeleted && drafts.delete(selected));
  };

  // The unknown outcome is checked first, as the list cannot settle it. Then the list decides: if
  // the user started from "A" and it still says "A", the text is reported as kept; if it says "B",
  // the message quotes "B". A new note has no entry there and counts as kept.
  const getFailureText = () => {
    if (pendingChanges.get(getNoteChangeSubject(resid, selected?.id))?.state === "unknown")
      return t("KIV Note Unknown");
    const currentNote = data.find(({ id }) => id === selected?.id);
    if (!currentNote || isSameText(currentNote.body, drafts.before(selected))) return t("KIV Note Kept");
    return t("KIV Note Changed Meanwhile", [getNotePlainText(currentNote.body)]);
  };

  // Read anew at every render, so the button offers to continue as soon as a render finds a draft.
  const newNoteDraft = drafts.load();
  return (
    <section className="qv-agenda-visit__box" data-e2eid="resource-notes">
      {loader ? (
        <SvgSpinner />
      ) : (
        <>
          <h2 className="qv-agenda-visit__title">{t("KIV Note Section Title")}</h2>
          <p className="qv-agenda-visit__hint">{t("KIV Note Section Description")}</p>
          <UiDivider />
          {data.map((note) => (
            <ResourceNoteRow
              key={note.id}
              note={note}
              hasDraft={drafts.load(note) !== undefined}
              onClick={() => openNote(note)}
            />
          ))}
          {hasLoadFailed ? (
            <div className="qv-agenda-visit__buttons">
              <p>{t("KIV Notes Missing")}</p>
              <UiButton type="light" onClick={() => void getResourceNotes()}>
                {t("Retry")}
              </UiButton>
            </div>
          ) : (
            <button type="button" className="qv-file-upload qv-js-open-dialog-resource-note" onClick={() => openNote()}>
              <UiIcon name="PlusSolid" size="medium" />
              <span>{newNoteDraft === undefined ? t("KIV Add Note") : t("KIV Continue Note")}</span>
            </button>
          )}
        </>
      )}
      <ResourceNoteDialog
        open={isOpen}
        note={selected}
        currentNote={data.find(({ id }) => id === selected?.id)}
        drafts={drafts}
        failureText={hasFailed ? getFailureText() : undefined}
        onEdit={setSelected}
        onSave={save}
        onDelete={() => setDeleting(true)}
        onClose={closeNote}
        onExited={() => openedNote.current === undefined && setSelected(undefined)}
      />
      <DeleteNoteDialog open={isDeleting} onDelete={deleteNote} onCancel={() => setDeleting(false)} />
    </section>
  );
}

interface ResourceNoteRowProps {
  note: ResourceNote;
  hasDraft: boolean;
  onClick: () => void;
}

/**
 * A doctor's note is titled with its own text, or with a fixed phrase if that is empty; other
 * notes get their title from getNoteTitle.
 */
function ResourceNoteRow({ note, hasDraft, onClick }: ResourceNoteRowProps) {
  const isByDoctor = note.owner === constants.NOTE_OWNER_RESOURCE;
  return (
    <button type="button" className="qv-agenda-visit__note" onClick={onClick}>
      <span className={NOTE_ICON_CLASSES[note.owner]} aria-hidden="true" />
      <span className="qv-agenda-visit__note-text">
        <span className="qv-agenda-visit__note-title">
          {isByDoctor ? getNotePlainText(note.body) || t("KIV Note Empty") : getNoteTitle(note)}
        </span>
        <span className="qv-agenda-visit__hint">
          {`${note.createDate}${hasDraft ? ` · ${t("KIV Note Unsaved")}` : ""}`}
        </span>
      </span>
      <UiIcon name="ChevronRightSolid" color="manatee" size="medium" />
    </button>
  );
}
