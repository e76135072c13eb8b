/*
 * Renders a consent checkbox whose text can end in a link to the document being agreed to. The
 * link either calls the caller's handler or opens the document in a dialog, depending on the type.
 * Ticking the box and opening the document are separate: closing the dialog does not change the
 * checkbox state. Both the text and the document may be HTML and are sanitized before display.
 */
import { useId, useState } from "react";
import { UiText } from "../display/text.tsx";
import { joinClasses } from "../element-props.ts";
import { UiCheckbox } from "../inputs/checkbox.tsx";
import { FieldContext, FieldError, useSyncedState } from "../inputs/use-field.tsx";
import { UiDialog } from "../overlays/dialog.tsx";
import { sanitizeHtml } from "../sanitize-html.ts";
import "../actions/button.css";
import "../inputs/input.css";
import "../inputs/field-rows.css";

interface UiConsentCheckboxProps {
  /** May contain HTML. */
  text?: string;
  /** Text of the link after `text`, which opens the document. */
  placeholder?: string;
  type?: "link" | "dialog";
  /**
   * Called by the link for the type "link" only. The default type "dialog" opens the dialog
   * instead.
   */
  onClick?: () => void;
  /** The document as HTML, for the type "dialog". */
  dialogContent?: string;
  /**
   * Marks the box as faulty and appears below it. An empty text counts as no error.
   */
  error?: string;
  checked?: boolean;
  onCheck?: (checked: boolean) => void;
}

export function UiConsentCheckbox(props: UiConsentCheckboxProps) {
  const { text, placeholder, type = "dialog", onClick, dialogContent, error, onCheck } = props;
  const [checked, setChecked] = useSyncedState(props.checked ?? false);
  // Becomes true only through the link of the type "dialog", so for the type "link" the dialog
  // below stays closed.
  const [open, setOpen] = useState(false);
  // Connects the checkbox with its error message: the context passes this id on as the
  // description, and the error element carries the same id.
  const errorId = useId();

  // Computes the new value from the current render, so the state and the caller get the same one:
  // from false, both receive true.
  const toggleChecked = () => {
    setChecked(!checked);
    onCheck?.(!checked);
  };

  return (
    <div className="ui-field-row">
      <div className={joinClasses("ui-field-box ui-consent", !!error && "ui-field-box--error")}>
        <FieldContext value={{ descriptionId: error && errorId }}>
          <UiCheckbox checked={checked} onClick={toggleChecked} isTextClickable>
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized */}
            {text && <span dangerouslySetInnerHTML={sanitizeHtml(text)} />}{" "}
            {placeholder && (
              <button
                type="button"
                className="ui-inline-link"
                onClick={() => (type === "link" ? onClick?.() : setOpen(true))}
              >
                {placeholder}
              </button>
            )}
          </UiCheckbox>
        </FieldContext>
      </div>
      {error && <FieldError id={errorId}>{error}</FieldError>}
      <UiDialog open={open} label={placeholder} onClose={() => setOpen(false)}>
        {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
        {dialogContent && <UiText size="medium" isClinicText dangerouslySetInnerHTML={dialogContent} />}
      </UiDialog>
    </div>
  );
}
