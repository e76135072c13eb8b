import type { Ref } from "react";
import { useField, useSyncedState } from "./use-field.tsx";
import "./input.css";

const MAX_LENGTH = 1000;

interface UiTextAreaProps {
  ref?: Ref<HTMLTextAreaElement>;
  placeholder?: string;
  /** Accessible name, if the text area is not inside a form field. The default is the placeholder. */
  label?: string;
  value?: string;
  disabled?: boolean;
  /** Focuses the text area when its dialog opens. */
  autoFocus?: boolean;
  onChange?: (text: string) => void;
}

export function UiTextArea({ ref, placeholder, label, value, disabled, autoFocus, onChange }: UiTextAreaProps) {
  const [text, setText] = useSyncedState(value ?? "");
  const { attributes } = useField({ label, placeholder });
  const change = (newText: string) => {
    if (newText.length > MAX_LENGTH) return;
    setText(newText);
    onChange?.(newText);
  };
  return (
    <textarea
      ref={ref}
      className="ui-text-area"
      placeholder={placeholder}
      disabled={disabled}
      // biome-ignore lint/a11y/noAutofocus: otherwise the dialog would focus its first button
      autoFocus={autoFocus}
      // Places the cursor at the end of an existing text.
      onFocus={({ target }) => autoFocus && target.setSelectionRange(target.value.length, target.value.length)}
      maxLength={MAX_LENGTH}
      value={text}
      onChange={(event) => change(event.target.value)}
      {...attributes}
    />
  );
}
