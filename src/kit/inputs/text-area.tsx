import type { Ref } from "react";
import { useField, useFollowedValue } from "./field.tsx";
import "./input.css";

const LIMIT = 1000;

interface UiTextAreaProps {
  ref?: Ref<HTMLTextAreaElement>;
  placeholder?: string;
  /** Names the input where no form field stands around it; the placeholder does otherwise. */
  label?: string;
  value?: string;
  disabled?: boolean;
  /** For a dialog that is opened to write in. */
  autoFocus?: boolean;
  onChange?: (text: string) => void;
}

export function UiTextArea({ ref, placeholder, label, value, disabled, autoFocus, onChange }: UiTextAreaProps) {
  const [text, setText] = useFollowedValue(value ?? "");
  const { attributes } = useField({ label, placeholder });
  const change = (next: string) => {
    if (next.length > LIMIT) return;
    setText(next);
    onChange?.(next);
  };
  return (
    <textarea
      ref={ref}
      className="ui-text-area"
      placeholder={placeholder}
      disabled={disabled}
      // biome-ignore lint/a11y/noAutofocus: the dialog would take the focus otherwise
      autoFocus={autoFocus}
      // Whoever opens it again goes on writing.
      onFocus={({ target }) => autoFocus && target.setSelectionRange(target.value.length, target.value.length)}
      maxLength={LIMIT}
      value={text}
      onChange={(event) => change(event.target.value)}
      {...attributes}
    />
  );
}
