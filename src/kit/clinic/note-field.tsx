import { useId, useState } from "react";
import { t } from "../../phrases/translator.ts";
import { UiButton } from "../actions/button.tsx";
import { UiIcon } from "../display/icon.tsx";
import { UiText } from "../display/text.tsx";
import { FieldError, useFollowedValue } from "../inputs/field.tsx";
import { FieldTitle } from "../inputs/form-field.tsx";
import { UiTextArea } from "../inputs/text-area.tsx";
import { UiDialog } from "../overlays/dialog.tsx";
import "../inputs/field-rows.css";

interface UiNoteFieldProps {
  title?: string;
  /** Shown under the text area; may hold markup. */
  description?: string;
  placeholder?: string;
  value?: string;
  isRequired?: boolean;
  error?: string;
  onSubmit?: (note: string) => void;
  /** Gets the note as it is typed, for a form that must not lose it when the dialog is closed otherwise. */
  onChange?: (note: string) => void;
}

export function UiNoteField(props: UiNoteFieldProps) {
  const { title, description, placeholder, value, isRequired, error, onSubmit, onChange } = props;
  const [open, setOpen] = useState(false);
  const [pending, setPending] = useFollowedValue(value ?? "");
  const [before, setBefore] = useState(value);
  const id = useId();

  const openDialog = () => {
    setBefore(value);
    setOpen(true);
  };
  const change = (note: string) => {
    setPending(note);
    onChange?.(note);
  };
  const insert = () => {
    setOpen(false);
    onSubmit?.(pending);
  };

  return (
    <div className="ui-field-row">
      <div id={`${id}title`}>
        <FieldTitle isRequired={isRequired}>{title}</FieldTitle>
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
          <UiTextArea autoFocus placeholder={placeholder} label={title} value={pending} onChange={change} />
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
          {description && <UiText size="medium" color="text_light" dangerouslySetInnerHTML={description} />}
        </UiDialog.Content>
        <UiDialog.Footer>
          <UiButton disabled={!pending && !before} onClick={insert}>
            {t("Insert")}
          </UiButton>
        </UiDialog.Footer>
      </UiDialog>
    </div>
  );
}
