import { type ReactNode, useContext, useId } from "react";
import { FieldContext, FieldError } from "../../../kit/inputs/field.tsx";

interface FieldButtonProps {
  value: string;
  placeholder: string;
  /** What a click does, or an icon for it. */
  prompt: ReactNode;
  onClick: () => void;
  disabled?: boolean;
  error?: string;
  /** For a field that opens something below itself; a dialog otherwise. */
  isExpanded?: boolean;
}

/** Looks like the fields around it, and is filled in by what it opens. */
export function FieldButton(props: FieldButtonProps) {
  const { value, placeholder, prompt, onClick, disabled, error, isExpanded } = props;
  const { labelId, descriptionId } = useContext(FieldContext);
  const id = useId();
  const described = [error && `${id}error`, descriptionId].filter(Boolean).join(" ");
  return (
    <div className="ui-field-row">
      <button
        type="button"
        className={`ui-field-box${error ? " ui-field-box--error" : ""}`}
        aria-labelledby={[labelId, `${id}text`, `${id}prompt`].filter(Boolean).join(" ")}
        aria-describedby={described || undefined}
        aria-haspopup={isExpanded === undefined ? "dialog" : undefined}
        aria-expanded={isExpanded}
        disabled={disabled}
        onClick={onClick}
      >
        <span id={`${id}text`} className={`ui-select__chosen${value ? "" : " ui-select__chosen--none"}`}>
          {value || placeholder}
        </span>{" "}
        <span id={`${id}prompt`} className="ui-select__prompt">
          {prompt}
        </span>
      </button>
      {error && <FieldError id={`${id}error`}>{error}</FieldError>}
    </div>
  );
}
