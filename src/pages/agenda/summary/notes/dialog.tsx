/*
 * Shows one note of a visit in a dialog, either to read or to edit. `ResourceNoteDialog` picks
 * between the two from the note's owner, the drafts and its own `isViewing`. The editor is mounted
 * afresh for each note id and starts from the draft, or else from the note's text. Each change
 * goes into the drafts, so closing the dialog does not lose it and the next opening leads back to
 * the editor. Saving, deleting and closing are left to the parent.
 */
import { useEffect, useRef, useState } from "react";
import { constants } from "../../../../core/constants.ts";
import { noteMarkup } from "../../../../kit/clinic/note-markup.ts";
import { UiButton, UiDialog, UiIcon, UiNotice, useKiv } from "../../../../kit/index.ts";
import { t } from "../../../../phrases/translator.ts";
import { ContentDialog } from "../../../../shell/components/index.ts";
import { useReservation } from "../context.ts";
import type { ResourceNote } from "../note.ts";
import { visitInWindow } from "../patient.ts";
import { NoteCopyButton } from "./copy-button.tsx";
import type { NoteDrafts } from "./drafts.ts";
import { noteTitle } from "./look.ts";

interface ResourceNoteDialogProps {
  open: boolean;
  /** None for a new one. */
  note?: ResourceNote;
  /** The same as it stands in the list, which others may have changed since it was opened. */
  now?: ResourceNote;
  /**
   * Has to stay the same object between renders. The effect that chooses between reading and
   * editing depends on it, so a new object would send a note without a draft back to reading just
   * after the edit button was pressed.
   */
  drafts: NoteDrafts;
  /** Why the last try to save did not succeed. */
  failure?: string;
  /** From here on it stays as the person has read it. */
  onEdit: (note: ResourceNote) => void;
  onSave: (text: string) => Promise<void>;
  onDelete: () => void;
  onClose: () => void;
  onExited: () => void;
}

export function ResourceNoteDialog(props: ResourceNoteDialogProps) {
  const { open, note, drafts, onClose } = props;
  // Stays undefined only for a new note, which is how the code below knows that there is nothing
  // to read.
  const read = props.now ?? note;
  const KIV = useKiv();
  const reservation = useReservation();
  const [isViewing, setViewing] = useState(true);
  const [isCopied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  // A note with changes that are not saved opens with them.
  // biome-ignore lint/correctness/useExhaustiveDependencies: other words make no other note of it
  useEffect(() => {
    // Compares with `undefined` because an empty draft counts too: whoever has erased the whole
    // text comes back to an empty editor.
    if (open) setViewing(drafts.read(note) === undefined);
  }, [open, note?.id, drafts]);

  const copied = () => {
    setCopied(true);
    // Without this, a second copy 1.5 seconds after the first would lose its notice after half a
    // second, when the first timer ends.
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setCopied(false), 2000);
  };
  // What was written at the booking stays as it is.
  const mayChange = read?.owner === constants.NOTE_OWNER_RESOURCE;
  // A new note is always edited and one from the booking never, even if `isViewing` is false. Only
  // the doctor's own notes follow the switch.
  const isEditing = !read || (mayChange && !isViewing);
  return (
    <ContentDialog
      KIV={KIV}
      open={open}
      title={noteTitle(note)}
      showCloseButton
      disableBackdropClick
      fullScreen={KIV.config.isMobile()}
      onClose={onClose}
      onExited={props.onExited}
    >
      <p className="qv-agenda-visit__whom">{visitInWindow(KIV, reservation)}</p>
      <div role="status">{isCopied && <UiNotice type="success">{t("KIV Note Copied")}</UiNotice>}</div>
      {isEditing ? (
        <NoteEditor key={note?.id ?? "new"} {...props} onCopied={copied} />
      ) : (
        <>
          <div
            id="note"
            className="qv-agenda-visit__note-body"
            // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned markup
            dangerouslySetInnerHTML={{ __html: noteMarkup(read.body) }}
          />
          <div className="qv-agenda-visit__note-tools">
            <span className="qv-agenda-visit__hint">{read.createDate}</span>
            <NoteCopyButton target="#note" disabled={!read.body.trim()} onCopied={copied} />
            {mayChange && (
              <>
                <button
                  type="button"
                  className="ui-square-button"
                  aria-label={t("KIV Edit Note")}
                  onClick={() => {
                    // The editor takes its text from `note`, not from `read`, so the parent has to
                    // learn which version was on the screen before the editor mounts.
                    props.onEdit(read);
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

/** What is typed is kept on the device until the clinic has it. */
function NoteEditor({ note, drafts, failure, onSave, onCopied }: ResourceNoteDialogProps & { onCopied: () => void }) {
  const KIV = useKiv();
  // The draft wins over the stored text. This runs once per mount, so a later change of `note`
  // with the same id does not overwrite what is being typed.
  const [text, setText] = useState(() => drafts.read(note) ?? note?.body ?? "");
  const [isSaving, setSaving] = useState(false);
  const field = useRef<HTMLTextAreaElement>(null);
  // Whoever goes on with a note writes at its end.
  useEffect(() => {
    const { current: editor } = field;
    if (!editor) return;
    editor.focus();
    editor.setSelectionRange(editor.value.length, editor.value.length);
    editor.scrollTop = editor.scrollHeight;
  }, []);

  const change = (typed: string) => {
    setText(typed);
    // Typing back to the stored text removes the draft: with a body of "abc", "abcd" is kept and a
    // return to "abc" forgets it.
    drafts.keep(typed, note);
  };
  const save = async () => {
    setSaving(true);
    // `onSave` is expected to resolve after a failure as well and to report it through `failure`,
    // since a rejection would skip the next line and leave the button loading.
    await onSave(text);
    setSaving(false);
  };
  return (
    <>
      <textarea
        ref={field}
        id="newNote"
        className="ui-text-area qv-agenda-visit__note-field"
        aria-label={t("KIV Note Dialog Title")}
        value={text}
        onChange={({ target }) => change(target.value)}
      />
      <div role="alert">{failure && <UiNotice type="danger">{failure}</UiNotice>}</div>
      <UiDialog.Footer>
        <NoteCopyButton target="#newNote" disabled={!text.trim()} onCopied={onCopied} />
        <UiButton width={KIV.config.isMobile() ? "100%" : undefined} loading={isSaving} onClick={() => void save()}>
          {t("KIV Save Note")}
        </UiButton>
      </UiDialog.Footer>
    </>
  );
}
