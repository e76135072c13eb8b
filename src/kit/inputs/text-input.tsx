import type { ReactNode, Ref } from "react";
import { UiIcon, type UiIconSource } from "../display/icon.tsx";
import type { UiHeight } from "../theme/theme.ts";
import { useField, useSyncedState } from "./use-field.tsx";
import { useInputStyles } from "./use-input-styles.ts";

interface UiTextInputProps {
  ref?: Ref<HTMLInputElement>;
  placeholder?: string;
  /** Accessible name, if the input is not inside a form field. The default is the placeholder. */
  label?: string;
  /** "number" accepts only digits. "number" and "code" remove spaces, for example from a copied card number. */
  type?: "text" | "number" | "code";
  /** The HTML attribute: what the browser may fill in, such as "one-time-code". */
  autoComplete?: string;
  icon?: UiIconSource;
  onChange?: (text: string) => void;
  keySubmit?: (text: string) => void;
  size?: UiHeight;
  charsLimit?: string | number;
  error?: ReactNode;
  disabled?: boolean;
  value?: string;
  isRequired?: boolean;
  e2eid?: string;
}

/** On-screen keyboards for inputs with these values of `autoComplete`. */
const AUTOCOMPLETE_KEYBOARD_TYPES: Record<string, "numeric" | "email" | undefined> = {
  "one-time-code": "numeric",
  username: "email",
};

export function UiTextInput(props: UiTextInputProps) {
  const { placeholder = "Placeholder", type = "text", icon, size, error, disabled, isRequired } = props;
  const styles = useInputStyles({ size, error, disabled });
  const [text, setText] = useSyncedState(props.value ?? "");
  const { attributes, errorLine } = useField({ label: props.label, placeholder, error, isRequired });
  const maxLength = Number.parseInt(String(props.charsLimit), 10);

  const isText = type === "text";
  const change = (typed: string) => {
    const newText = isText ? typed : typed.replace(/\s/g, "");
    if (type === "number" && /[^0-9\b]/.test(newText)) return;
    if (newText.length > maxLength) return;
    setText(newText);
    props.onChange?.(newText);
  };

  return (
    <div className="ui-input">
      <div className="ui-input__box" style={{ ...styles.box, gap: "2px" }}>
        {icon && (
          <span className="ui-input__icon">
            <UiIcon name={icon} color="primary" size="medium" />
          </span>
        )}
        <input
          ref={props.ref}
          type="text"
          inputMode={type === "number" ? "numeric" : AUTOCOMPLETE_KEYBOARD_TYPES[props.autoComplete ?? ""]}
          autoComplete={props.autoComplete}
          autoCapitalize={props.autoComplete === "username" ? "none" : undefined}
          className="ui-input__field"
          style={{
            ...styles.field,
            ...(icon && { paddingLeft: 0 }),
            ...(isRequired && { paddingRight: 0 }),
          }}
          placeholder={placeholder}
          disabled={disabled}
          // Sets no `maxLength` for numbers and codes, because a copied code may contain spaces, which are removed
          // later.
          maxLength={isText && !Number.isNaN(maxLength) ? maxLength : undefined}
          value={text}
          onChange={(event) => change(event.target.value)}
          // Selects the previous verification code on a click, so that the next code replaces it. Otherwise the next
          // code would be added to the previous one, and the attempt would fail.
          onClick={(event) => props.autoComplete === "one-time-code" && event.currentTarget.select()}
          onKeyUp={(event) => event.key === "Enter" && props.keySubmit?.(event.currentTarget.value)}
          data-e2eid={props.e2eid}
          {...attributes}
        />
        {isRequired && (
          <span className="ui-input__required" aria-hidden="true">
            *
          </span>
        )}
      </div>
      {errorLine}
    </div>
  );
}
