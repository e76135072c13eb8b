/*
 * Draws a text input for a date typed by hand. Each change goes through `getEditedDateText`, and
 * its result, not the raw input, is both shown and reported to the caller. The pattern's parts
 * decide that result and the greatest length.
 */
import type { ChangeEvent } from "react";
import type { UiHeight } from "../theme/theme.ts";
import { type DatePatternLetter, getDateLength, getEditedDateText } from "./typed-date.ts";
import { useField, useSyncedState } from "./use-field.tsx";
import { useInputStyles } from "./use-input-styles.ts";

interface UiDateInputProps {
  placeholder?: string;
  /** Accessible name, if the input is not inside a form field. */
  label?: string;
  /** Order of the date's parts: "d", "m" and "Y". */
  pattern?: readonly string[];
  /**
   * Text as shown in the field, not a `Date`; without it the field starts empty.
   */
  value?: string;
  onChange?: (text: string) => void;
  error?: string;
  size?: UiHeight;
  disabled?: boolean;
}

/**
 * Narrows the caller's plain strings, so that other entries of a pattern are dropped before length
 * and text are worked out.
 */
const isDatePatternLetter = (part: string): part is DatePatternLetter => ["d", "m", "Y"].includes(part);

export function UiDateInput(props: UiDateInputProps) {
  const { placeholder = "", label, pattern = ["d", "m", "Y"], value, onChange, error, size, disabled } = props;
  const styles = useInputStyles({ size, error, disabled });
  const [text, setText] = useSyncedState(value ?? "");
  const { attributes, errorLine } = useField({ label, placeholder, error });
  const parts = pattern.filter(isDatePatternLetter);

  const change = ({ target }: ChangeEvent<HTMLInputElement>) => {
    // `text` is still the text before this edit. The third argument tells whether the caret stands
    // at the end: true for "12/0" with the caret at 4, false with it at 1.
    const newText = getEditedDateText(text, target.value, target.selectionStart === target.value.length, parts);
    setText(newText);
    onChange?.(newText);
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
          maxLength={getDateLength(parts)}
          value={text}
          onChange={change}
          {...attributes}
        />
      </div>
      {errorLine}
    </div>
  );
}
