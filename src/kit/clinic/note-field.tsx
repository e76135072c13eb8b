/*
 * Renders a button that shows a form's note and opens a dialog to edit it. Typed text goes into a
 * draft, which is reported to onChange at each keystroke and to onSubmit by the dialog's button.
 * The note outside the dialog comes from the value prop, so it changes only when the parent passes
 * a new one.
 */
import { useId, useState } from "react";
import { t } from "../../translations/translator.ts";
import { UiButton } from "../actions/button.tsx";
import { UiIcon } from "../display/icon.tsx";
import { UiText } from "../display/text.tsx";
import { FormFieldTitle } from "../inputs/form-field.tsx";
import { UiTextArea } from "../inputs/text-area.tsx";
import { FieldError, useSyncedState } from "../inputs/use-field.tsx";
import { UiDialog } from "../overlays/dialog.tsx";
import "../inputs/field-rows.css";

interface UiNoteFieldProps {
  title?: string;
  /** Shown below the text area. May contain HTML. */
  description?: string;
  placeholder?: string;
  value?: string;
  isRequired?: boolean;
  error?: string;
  onSubmit?: (note: string) => void;
  /**
   * Called at each keystroke, so that the form can save a draft even if the user closes the dialog without submitting.
   */
  onChange?: (note: string) => void;
}

export function UiNoteField(props: UiNoteFieldProps) {
  const { title, description, placeholder, value, isRequired, error, onSubmit, onChange } = props;
  const [open, setOpen] = useState(false);
  const [draft, setDraft] = useSyncedState(value ?? "");
  // The note as it was when the dialog opened. It lets the user delete a note: if "Asthma" is
  // cleared, the draft is "", but the button stays enabled and submits "". The value prop could
  // not tell this, because a parent that stores each keystroke has already made it "" too.
  const [previousNote, setPreviousNote] = useState(value);
  const id = useId();

  const openDialog = () => {
    // Taken again at each opening, because useState keeps only the value of the first render.
    setPreviousNote(value);
    setOpen(true);
  };
  const updateDraft = (note: string) => {
    setDraft(note);
    onChange?.(note);
  };
  const submitNote = () => {
    setOpen(false);
    onSubmit?.(draft);
  };

  return (
    <div className="ui-field-row">
      <div id={`${id}title`}>
        <FormFieldTitle isRequired={isRequired}>{title}</FormFieldTitle>
      </div>
      <button
        type="button"
        className="ui-note"
        aria-haspopup="dialog"
        aria-labelledby={`${id}title ${id}text`}
        aria-describedby={error && `${id}error`}
        onClick={openDialog}
      >
        <span id={`${id}text`} className="ui-note__text">
          <span className="ui-note__prompt">{t("Note Placeholder")}</span>
          {value && <span className="ui-note__value">{value}</span>}
        </span>
        <UiIcon name="ChevronRightSolid" color="text_light" size="medium" />
      </button>
      {error && <FieldError id={`${id}error`}>{error}</FieldError>}
      <UiDialog open={open} title={title} onClose={() => setOpen(false)}>
        <UiDialog.Content>
          <UiTextArea autoFocus placeholder={placeholder} label={title} value={draft} onChange={updateDraft} />
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
          {description && <UiText size="medium" color="text_light" dangerouslySetInnerHTML={description} />}
        </UiDialog.Content>
        <UiDialog.Footer>
          <UiButton disabled={!draft && !previousNote} onClick={submitNote}>
            {t("Insert")}
          </UiButton>
        </UiDialog.Footer>
      </UiDialog>
    </div>
  );
}
