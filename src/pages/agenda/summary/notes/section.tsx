/*
 * Lists the notes of a visit and runs the dialogs in which they are written, changed and deleted.
 * Notes and loading flags are read from the store, changes go through the operations, and every
 * text that is not yet saved lives in the drafts, which both the rows and the dialog consult.
 * Since an answer may arrive after the user has moved on, the outcome of a save is judged by a ref
 * that tells what is open at that moment. A failed save keeps its draft, so the text can be sent
 * again.
 */
import { useEffect, useMemo, useRef, useState } from "react";
import { useStore } from "react-redux";
import { constants } from "../../../../core/constants.ts";
import { openChanges } from "../../../../core/page/open-changes.ts";
import { UiButton, UiDivider, UiIcon, useKiv } from "../../../../kit/index.ts";
import { t } from "../../../../phrases/translator.ts";
import { SvgSpinner } from "../../../../shell/components/index.ts";
import { summaryRoute } from "../../../../staff/visit-under-way.ts";
import { useOperations } from "../context.ts";
import { noteText, type ResourceNote, sameText } from "../note.ts";
import { noteMatter } from "../note-changes.ts";
import { visitInWindow } from "../patient.ts";
import { type SummaryState, useSummary } from "../store.ts";
import { DeleteNoteQuestion } from "./delete-question.tsx";
import { ResourceNoteDialog } from "./dialog.tsx";
import { noteDrafts } from "./drafts.ts";
import { noteIcons, noteTitle } from "./look.ts";

export function ResourceNotesSection() {
  const KIV = useKiv();
  const { addResourceNote, updateResourceNote, deleteResourceNote, getResourceNotes } = useOperations();
  const resid = useSummary((state) => state.reservationid);
  const { loader, data, isMissing } = useSummary((state) => state.resourceNotes);
  const { getState } = useStore<SummaryState>();
  // A new drafts object is made only when the visit or KIV changes. The visit itself is fetched
  // through getState at the time of the call, so it need not be loaded yet when this runs.
  const drafts = useMemo(
    () => noteDrafts(KIV, resid, () => visitInWindow(KIV, getState().reservation.data)),
    [KIV, resid, getState],
  );
  const [isOpen, setOpen] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  // Closing leaves this value alone; onExited clears it once the dialog has gone, unless a note
  // has been opened again by then.
  const [selected, setSelected] = useState<ResourceNote>();
  const [hasFailed, setFailed] = useState(false);
  // Three states: undefined for nothing open, null for a new note, a note for a saved one. State
  // would not do, as save goes on after an await with the values of an older render.
  const opened = useRef<ResourceNote | null>(undefined);

  const open = (note?: ResourceNote) => {
    opened.current = note ?? null;
    setSelected(note);
    // Otherwise the message about a failed note would still be there when the next one is opened.
    setFailed(false);
    setOpen(true);
  };
  const close = () => {
    opened.current = undefined;
    setOpen(false);
  };

  // The user was asked at the sign-out, and wants to go on with the unsaved note.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once the notes are known
  useEffect(() => {
    // While the list is loading or missing, the request to open a note stays in memory, and the
    // effect looks again when either flag changes.
    if (loader || isMissing || KIV.localStorage.memory.get("noteToOpen") !== summaryRoute(resid)) return;
    KIV.localStorage.memory.unset("noteToOpen");
    // Only one note can be opened, and a new one wins over a changed one. If there is no draft at
    // all, note is undefined too, hence the second reading of the drafts below.
    const note = drafts.read() === undefined ? data.find((one) => drafts.read(one) !== undefined) : undefined;
    if (drafts.read(note) !== undefined) open(note);
  }, [loader, isMissing]);

  /** Whoever has turned to another note meanwhile keeps it; the text that failed waits beside its row. */
  const save = async (text: string) => {
    // The note as it was when the save began; the rest of the function compares it with what is
    // open later.
    const note = selected;
    setFailed(false);
    const isSaved = await (note
      ? updateResourceNote({ ...note, body: text }, drafts.before(note))
      : addResourceNote(text));
    // What was typed while the note was on its way is not saved yet.
    if (isSaved && (drafts.read(note) ?? text) === text) drafts.forget(note);
    // Example: a new note is being saved and the user closes the dialog. The ref is undefined, and
    // so are both ids, so only the first condition keeps this from counting as open.
    const isStillOpen = opened.current !== undefined && opened.current?.id === note?.id;
    // Success closes the dialog only over the same note, and failure opens it only over nothing.
    if (isSaved && isStillOpen) close();
    else if (!isSaved && opened.current === undefined) open(note);
    // Stands last because open clears the flag.
    setFailed(!isSaved);
  };
  // The text that could not be saved has turned out to be at the clinic.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only news of the notes count
  useEffect(() => {
    // A draft that is gone after a failed save means that nothing is left to send. All three
    // conditions count: a note just opened for reading has no draft either and must stay open.
    if (hasFailed && isOpen && drafts.read(selected) === undefined) close();
  }, [data]);

  // The draft is forgotten only after a successful deletion, so a refused one costs the user no
  // text. Without a selected note, which is the case for a new one, nothing is sent.
  const remove = () => {
    setDeleting(false);
    close();
    if (!selected) return;
    deleteResourceNote(selected.id).then((isDeleted) => isDeleted && drafts.forget(selected));
  };

  // The order matters: an unknown outcome comes before any comparison with the list. After that, a
  // note that still reads as it did before the user's change, or is not in the list, gives the
  // plain message, and one that reads differently is quoted in its present wording.
  const failureText = () => {
    if (openChanges.get(noteMatter(resid, selected?.id))?.state === "unknown") return t("KIV Note Unknown");
    const now = data.find(({ id }) => id === selected?.id);
    if (!now || sameText(now.body, drafts.before(selected))) return t("KIV Note Kept");
    return t("KIV Note Changed Meanwhile", [noteText(now.body)]);
  };

  const unsaved = drafts.read();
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
              isUnsaved={drafts.read(note) !== undefined}
              onClick={() => open(note)}
            />
          ))}
          {isMissing ? (
            <div className="qv-agenda-visit__buttons">
              <p>{t("KIV Notes Missing")}</p>
              <UiButton type="light" onClick={() => void getResourceNotes()}>
                {t("Retry")}
              </UiButton>
            </div>
          ) : (
            <button type="button" className="qv-file-upload qv-js-open-dialog-resource-note" onClick={() => open()}>
              <UiIcon name="PlusSolid" size="medium" />
              {unsaved === undefined ? t("KIV Add Note") : t("KIV Continue Note")}
            </button>
          )}
        </>
      )}
      <ResourceNoteDialog
        open={isOpen}
        note={selected}
        now={data.find(({ id }) => id === selected?.id)}
        drafts={drafts}
        failure={hasFailed ? failureText() : undefined}
        onEdit={setSelected}
        onSave={save}
        onDelete={() => setDeleting(true)}
        onClose={close}
        onExited={() => opened.current === undefined && setSelected(undefined)}
      />
      <DeleteNoteQuestion open={isDeleting} onDelete={remove} onKeep={() => setDeleting(false)} />
    </section>
  );
}

interface ResourceNoteRowProps {
  note: ResourceNote;
  /** Somebody has begun to change it. */
  isUnsaved: boolean;
  onClick: () => void;
}

/**
 * The doctor's own words serve as the title, with a phrase in place of an empty text; for other
 * owners noteTitle supplies it.
 */
function ResourceNoteRow({ note, isUnsaved, onClick }: ResourceNoteRowProps) {
  const isDoctors = note.owner === constants.NOTE_OWNER_RESOURCE;
  return (
    <button type="button" className="qv-agenda-visit__note" onClick={onClick}>
      <span className={noteIcons[note.owner]} aria-hidden="true" />
      <span className="qv-agenda-visit__note-text">
        <span className="qv-agenda-visit__note-title">
          {isDoctors ? noteText(note.body) || t("KIV Note Empty") : noteTitle(note)}
        </span>
        <span className="qv-agenda-visit__hint">
          {note.createDate}
          {isUnsaved && ` · ${t("KIV Note Unsaved")}`}
        </span>
      </span>
      <UiIcon name="ChevronRightSolid" color="manatee" size="medium" />
    </button>
  );
}
