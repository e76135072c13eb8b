import { useEffect, useRef, useState } from "react";
import { constants } from "../../../../core/constants.ts";
import { createNoteHtml } from "../../../../kit/clinic/create-note-html.ts";
import { UiButton, UiDialog, UiIcon, UiNotice, useKiv } from "../../../../kit/index.ts";
import { ContentDialog } from "../../../../shell/components/index.ts";
import { t } from "../../../../translations/translator.ts";
import { getPatientAndAppointmentTime } from "../appointment-patient.ts";
import { useReservation } from "../context.ts";
import type { ResourceNote } from "../note.ts";
import { NoteCopyButton } from "./note-copy-button.tsx";
import type { NoteDraftStorage } from "./note-drafts.ts";
import { getNoteTitle } from "./note-icons-and-titles.ts";

interface ResourceNoteDialogProps {
  open: boolean;
  /** The opened note. Undefined for a new note. */
  note?: ResourceNote;
  /** The latest version of the opened note. A colleague may have changed it meanwhile. */
  currentNote?: ResourceNote;
  drafts: NoteDraftStorage;
  /** Why the last attempt to save failed. */
  failureText?: string;
  /**
   * Called with the shown note when the user starts to edit. The editor keeps this text even if a colleague changes the
   * note.
   */
  onEdit: (note: ResourceNote) => void;
  onSave: (text: string) => Promise<void>;
  onDelete: () => void;
  onClose: () => void;
  onExited: () => void;
}

export function ResourceNoteDialog(props: ResourceNoteDialogProps) {
  const { open, note, drafts, onClose } = props;
  const shownNote = props.currentNote ?? note;
  const KIV = useKiv();
  const reservation = useReservation();
  const [isViewing, setViewing] = useState(true);
  const [isCopied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  // Opens a note in the editor if it has an unsaved draft.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed text of the same note must not switch to the editor
  useEffect(() => {
    if (open) setViewing(drafts.load(note) === undefined);
  }, [open, note?.id, drafts]);

  const showCopiedNotice = () => {
    setCopied(true);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setCopied(false), 2000);
  };
  // Only the doctor's notes can be edited. Notes from the booking cannot.
  const canEdit = shownNote?.owner === constants.NOTE_OWNER_RESOURCE;
  const isEditing = !shownNote || (canEdit && !isViewing);
  return (
    <ContentDialog
      KIV={KIV}
      open={open}
      title={getNoteTitle(note)}
      showCloseButton
      disableBackdropClick
      fullScreen={KIV.config.isMobile()}
      onClose={onClose}
      onExited={props.onExited}
    >
      <p className="qv-agenda-visit__whom">{getPatientAndAppointmentTime(KIV, reservation)}</p>
      <div role="status">{isCopied && <UiNotice type="success">{t("KIV Note Copied")}</UiNotice>}</div>
      {isEditing ? (
        <DoctorNoteEditor key={note?.id ?? "new"} {...props} onCopied={showCopiedNotice} />
      ) : (
        <>
          <div
            id="note"
            className="qv-agenda-visit__note-body"
            // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized
            dangerouslySetInnerHTML={{ __html: createNoteHtml(shownNote.body) }}
          />
          <div className="qv-agenda-visit__note-tools">
            <span className="qv-agenda-visit__hint">{shownNote.createDate}</span>
            <NoteCopyButton
              copiedElementSelector="#note"
              disabled={!shownNote.body.trim()}
              onCopied={showCopiedNotice}
            />
            {canEdit && (
              <>
                <button
                  type="button"
                  className="ui-square-button"
                  aria-label={t("KIV Edit Note")}
                  onClick={() => {
                    props.onEdit(shownNote);
                    setViewing(false);
                  }}
                >
                  <UiIcon name="PenSolid" size="medium" />
                </button>
                <button
                  type="button"
                  className="ui-square-button"
                  aria-label={t("KIV Delete Note Dialog Title")}
                  onClick={props.onDelete}
                >
                  <UiIcon name="TrashCanLight" color="danger" size="medium" />
                </button>
              </>
            )}
          </div>
        </>
      )}
    </ContentDialog>
  );
}

/** Edits a note. The text is saved as a draft on the device until the clinic has saved it. */
function DoctorNoteEditor({
  note,
  drafts,
  failureText,
  onSave,
  onCopied,
}: ResourceNoteDialogProps & { onCopied: () => void }) {
  const KIV = useKiv();
  const [text, setText] = useState(() => drafts.load(note) ?? note?.body ?? "");
  const [isSaving, setSaving] = useState(false);
  const textAreaRef = useRef<HTMLTextAreaElement>(null);
  // Places the cursor at the end of the text.
  useEffect(() => {
    const { current: textAreaElement } = textAreaRef;
    if (!textAreaElement) return;
    textAreaElement.focus();
    textAreaElement.setSelectionRange(textAreaElement.value.length, textAreaElement.value.length);
    textAreaElement.scrollTop = textAreaElement.scrollHeight;
  }, []);

  const changeText = (newText: string) => {
    setText(newText);
    drafts.save(newText, note);
  };
  const save = async () => {
    setSaving(true);
    await onSave(text);
    setSaving(false);
  };
  return (
    <>
      <textarea
        ref={textAreaRef}
        id="newNote"
        className="ui-text-area qv-agenda-visit__note-field"
        aria-label={t("KIV Note Dialog Title")}
        value={text}
        onChange={({ target }) => changeText(target.value)}
      />
      <div role="alert">{failureText && <UiNotice type="danger">{failureText}</UiNotice>}</div>
      <UiDialog.Footer>
        <NoteCopyButton copiedElementSelector="#newNote" disabled={!text.trim()} onCopied={onCopied} />
        <UiButton width={KIV.config.isMobile() ? "100%" : undefined} loading={isSaving} onClick={() => void save()}>
          {t("KIV Save Note")}
        </UiButton>
      </UiDialog.Footer>
    </>
  );
}
