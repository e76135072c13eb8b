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
  onChange?: (text: string) => void;
}

export function UiTextArea({ ref, placeholder, label, value, disabled, onChange }: UiTextAreaProps) {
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
      maxLength={LIMIT}
      value={text}
      onChange={(event) => change(event.target.value)}
      {...attributes}
    />
  );
}
