import type { ChangeEvent } from "react";
import type { UiHeight } from "../theme/theme.ts";
import { type DatePart, dateLength, editDate } from "./date-layout.ts";
import { useField, useFollowedValue } from "./field.tsx";
import { useInputStyles } from "./input-styles.ts";

interface UiDateInputProps {
  placeholder?: string;
  /** Names the input where no form field stands around it. */
  label?: string;
  /** Parts of the date in the order in which they are shown: "d", "m" and "Y". */
  pattern?: readonly string[];
  value?: string;
  onChange?: (text: string) => void;
  error?: string;
  size?: UiHeight;
  disabled?: boolean;
}

const isDatePart = (part: string): part is DatePart => ["d", "m", "Y"].includes(part);

export function UiDateInput(props: UiDateInputProps) {
  const { placeholder = "", label, pattern = ["d", "m", "Y"], value, onChange, error, size, disabled } = props;
  const styles = useInputStyles({ size, error, disabled });
  const [text, setText] = useFollowedValue(value ?? "");
  const { attributes, errorLine } = useField({ label, placeholder, error });
  const parts = pattern.filter(isDatePart);

  const change = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const next = editDate(text, target.value, target.selectionStart === target.value.length, parts);
    setText(next);
    onChange?.(next);
  };

  return (
    <div className="ui-input">
      <div className="ui-input__box" style={styles.box}>
        <input
          type="text"
          inputMode="numeric"
          autoComplete="off"
          className="ui-input__field"
          style={styles.field}
          placeholder={placeholder}
          disabled={disabled}
          maxLength={dateLength(parts)}
          value={text}
          onChange={change}
          {...attributes}
        />
      </div>
      {errorLine}
    </div>
  );
}
