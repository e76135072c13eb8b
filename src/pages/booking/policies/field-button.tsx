import { type ReactNode, useContext, useId } from "react";
import { FieldContext, FieldError } from "../../../kit/inputs/use-field.tsx";

interface FieldButtonProps {
  value: string;
  placeholder: string;
  /** The text or icon that says what a click does. */
  actionLabel: ReactNode;
  onClick: () => void;
  disabled?: boolean;
  error?: string;
  /** Set this if the button expands something below it. Otherwise it opens a dialog. */
  isExpanded?: boolean;
}

/**
 * A button that looks like a form field and shows its value. Clicking opens a dialog or calendar for choosing the
 * value.
 */
export function FieldButton(props: FieldButtonProps) {
  const { value, placeholder, actionLabel, onClick, disabled, error, isExpanded } = props;
  const { labelId, descriptionId } = useContext(FieldContext);
  const id = useId();
  const descriptionIds = [error && `${id}error`, descriptionId].filter(Boolean).join(" ");
  return (
    <div className="ui-field-row">
      <button
        type="button"
        className={`ui-field-box${error ? " ui-field-box--error" : ""}`}
        aria-labelledby={[labelId, `${id}text`, `${id}prompt`].filter(Boolean).join(" ")}
        aria-describedby={descriptionIds || undefined}
        aria-haspopup={isExpanded === undefined ? "dialog" : undefined}
        aria-expanded={isExpanded}
        disabled={disabled}
        onClick={onClick}
      >
        <span id={`${id}text`} className={`ui-select__chosen${value ? "" : " ui-select__chosen--none"}`}>
          {value || placeholder}
        </span>{" "}
        <span id={`${id}prompt`} className="ui-select__prompt">
          {actionLabel}
        </span>
      </button>
      {error && <FieldError id={`${id}error`}>{error}</FieldError>}
    </div>
  );
}
