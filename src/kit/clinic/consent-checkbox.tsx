import { useId, useState } from "react";
import { UiText } from "../display/text.tsx";
import { classes } from "../elements.ts";
import { UiCheckbox } from "../inputs/checkbox.tsx";
import { FieldContext, FieldError, useFollowedValue } from "../inputs/field.tsx";
import { safeMarkup } from "../markup.ts";
import { UiDialog } from "../overlays/dialog.tsx";
import "../actions/button.css";
import "../inputs/input.css";
import "../inputs/field-rows.css";

interface UiConsentCheckboxProps {
  /** May hold markup. */
  text?: string;
  /** The words after the text that lead to the document. */
  placeholder?: string;
  type?: "link" | "dialog";
  onClick?: () => void;
  /** The document, with markup. */
  dialogContent?: string;
  error?: string;
  checked?: boolean;
  onCheck?: (checked: boolean) => void;
}

export function UiConsentCheckbox(props: UiConsentCheckboxProps) {
  const { text, placeholder, type = "dialog", onClick, dialogContent, error, onCheck } = props;
  const [checked, setChecked] = useFollowedValue(props.checked ?? false);
  const [open, setOpen] = useState(false);
  const errorId = useId();

  const check = () => {
    setChecked(!checked);
    onCheck?.(!checked);
  };

  return (
    <div className="ui-field-row">
      <div className={classes("ui-field-box ui-consent", !!error && "ui-field-box--error")}>
        <FieldContext value={{ descriptionId: error && errorId }}>
          <UiCheckbox checked={checked} onClick={check} ticksByText>
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned markup */}
            {text && <span dangerouslySetInnerHTML={safeMarkup(text)} />}{" "}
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
        {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
        {dialogContent && <UiText size="medium" dangerouslySetInnerHTML={dialogContent} />}
      </UiDialog>
    </div>
  );
}
