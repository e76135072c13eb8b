/*
 * Renders HTML form controls for buttons, radio choices, text entry and a click target that looks
 * like an input. Handlers are optional, and callers get the new text or nothing instead of the DOM
 * event. The two text fields hold their text in component state and share the helpers that turn
 * props into a container class and input attributes. The radio button keeps no state, so its
 * caller must pass a new `checked` after a change.
 */
import { type ReactNode, useState } from "react";
import { normalizeCode } from "../../utilities/text.ts";
import { joinClasses } from "../element-props.ts";
import { useSyncedState } from "../inputs/use-field.tsx";
import "./classic-inputs.css";

interface SimpleButtonProps {
  text: string;
  onClick?: () => void;
  _class?: string;
  disabled?: boolean;
  e2eid?: string;
}

export const SimpleButton = ({ text, onClick, _class = "", disabled, e2eid }: SimpleButtonProps) => (
  <button
    type="button"
    className={joinClasses("qv-button", _class)}
    disabled={disabled}
    onClick={() => onClick?.()}
    data-e2eid={e2eid || undefined}
  >
    {text}
  </button>
);

interface RadioButtonProps {
  checked?: boolean;
  onChange?: () => void;
  content: ReactNode;
  /** CSS class of an icon that replaces the round mark. */
  icon?: string;
}

export const RadioButton = ({ checked = false, onChange, content, icon = "" }: RadioButtonProps) => (
  <div className="qv-radiobutton">
    <label className={joinClasses("qv-radiobutton-label", checked && "is-checked")}>
      {content}
      <input type="radio" className="qv-radiobutton-input" checked={checked} onChange={() => onChange?.()} />
      <span className={joinClasses("qv-radiobutton-icon", icon || "qv-checkmark")} />
    </label>
  </div>
);

interface TextFieldProps {
  placeholder?: string;
  /** Accessible name, if it differs from the placeholder. */
  label?: string;
  onChange?: (text: string) => void;
  required?: boolean;
  disabled?: boolean;
  error?: boolean;
  _value?: string;
}

interface NumericTextFieldProps extends TextFieldProps {
  onlyNumbers?: boolean;
  /**
   * Highest allowed length, which may be a number in a string. Without it the length is not
   * limited.
   */
  charsLimit?: number | string;
}

const getContainerClass = ({ required, error }: TextFieldProps, ...more: string[]) =>
  joinClasses(
    "qv-input-container",
    ...more,
    required && "qv-input-container--required",
    error && "qv-input--validation-error",
  );

/**
 * The label falls back to the placeholder, so that a field with only a placeholder still has an
 * accessible name. `|| undefined` makes React leave out the ARIA attributes whose flag is false.
 */
const getInputAttributes = ({
  placeholder,
  label = placeholder,
  required,
  error,
  disabled = false,
}: TextFieldProps) => ({
  placeholder,
  disabled,
  "aria-label": label,
  "aria-required": required || undefined,
  "aria-invalid": error || undefined,
});

export function NumericTextField(props: NumericTextFieldProps) {
  const { onChange, onlyNumbers, charsLimit, _value = "" } = props;
  const [text, setText] = useSyncedState(_value);
  // Checks the whole new text, not just the last character, then either stores and reports it or
  // drops it. After an early return the state is unchanged, so React puts the previous text back
  // into the input.
  const changeText = (typed: string) => {
    const newText = onlyNumbers ? normalizeCode(typed) : typed;
    // The limit counts the normalized text if `onlyNumbers` is set. With "4", a fifth character is
    // refused. Without a limit, parsing "undefined" gives NaN, the comparison is false and the
    // text passes.
    if (newText.length > Number.parseInt(String(charsLimit), 10)) return;
    // The pattern also matches empty text, so the field can be cleared.
    if (onlyNumbers && !/^[0-9]*$/.test(newText)) return;
    setText(newText);
    onChange?.(newText);
  };
  return (
    <div className={getContainerClass(props)}>
      <input
        type="text"
        inputMode={onlyNumbers ? "numeric" : undefined}
        className="qv-input"
        value={text}
        onChange={(event) => changeText(event.target.value)}
        {...getInputAttributes(props)}
      />
    </div>
  );
}

export function TextField(props: TextFieldProps) {
  // `_value` is read on the first render only. A later change of the prop does not replace what
  // was typed.
  const [text, setText] = useState(props._value ?? "");
  const change = (newText: string) => {
    setText(newText);
    props.onChange?.(newText);
  };
  return (
    <div className={getContainerClass(props, "qv-textarea-container")}>
      <textarea
        className="form-control"
        value={text}
        onChange={(event) => change(event.target.value)}
        {...getInputAttributes(props)}
      />
    </div>
  );
}

interface ClickableInputFieldProps {
  onClick?: () => void;
  _value?: string | null;
  placeholder?: string;
  disabled?: boolean;
  readOnly?: boolean;
}

/** A field that opens something when it is clicked, such as a calendar. With `readOnly`, users cannot type into it. */
export function ClickableInputField(props: ClickableInputFieldProps) {
  const { onClick, _value = null, placeholder, disabled = false, readOnly = false } = props;
  // A read-only field is controlled and follows `_value`. An editable one takes `_value` as its
  // start text, and the browser then keeps what is typed, because no change handler here stores
  // it.
  const value = readOnly ? { value: _value ?? "" } : { defaultValue: _value ?? "" };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the input inside can be focused and used with the keyboard
    <div
      className={joinClasses("qv-input-container-icon", disabled && "qv-inputlike-disabled")}
      onClick={() => onClick?.()}
      onKeyDown={(event) => {
        // The key press bubbles up from the input, so Enter does the same as a click for keyboard
        // users.
        if (event.key === "Enter" && !disabled) onClick?.();
      }}
    >
      <input
        type="text"
        className={joinClasses("qv-input", disabled && "qv-bg-gray-lighter")}
        placeholder={placeholder}
        aria-label={placeholder}
        disabled={disabled}
        readOnly={readOnly}
        {...value}
      />
      <span className="qv-input__icon-right qv-icon-calendar-alt qv-main-color" aria-hidden="true" />
    </div>
  );
}
