import type { ReactNode, Ref } from "react";
import { UiIcon } from "../display/icon.tsx";
import type { UiIconName } from "../display/icons.ts";
import type { UiHeight } from "../theme/theme.ts";
import { useField, useFollowedValue } from "./field.tsx";
import { useInputStyles } from "./input-styles.ts";

interface UiTextInputProps {
  ref?: Ref<HTMLInputElement>;
  placeholder?: string;
  /** Names the input where no form field stands around it; the placeholder does otherwise. */
  label?: string;
  /** A "number" takes digits only. Neither it nor a "code" keeps the blanks with which it is printed. */
  type?: "text" | "number" | "code";
  /** What the browser or the phone may fill in, such as "one-time-code". */
  autoComplete?: string;
  icon?: UiIconName;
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

/** What a phone offers to type with, by what is asked for. */
const keyboards: Record<string, "numeric" | "email" | undefined> = { "one-time-code": "numeric", username: "email" };

export function UiTextInput(props: UiTextInputProps) {
  const { placeholder = "Placeholder", type = "text", icon, size, error, disabled, isRequired } = props;
  const styles = useInputStyles({ size, error, disabled });
  const [text, setText] = useFollowedValue(props.value ?? "");
  const { attributes, errorLine } = useField({ label: props.label, placeholder, error, isRequired });
  const limit = Number.parseInt(String(props.charsLimit), 10);

  const isText = type === "text";
  const change = (typed: string) => {
    const next = isText ? typed : typed.replace(/\s/g, "");
    if (type === "number" && /[^0-9\b]/.test(next)) return;
    if (next.length > limit) return;
    setText(next);
    props.onChange?.(next);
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
          inputMode={type === "number" ? "numeric" : keyboards[props.autoComplete ?? ""]}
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
          // The browser would cut a code before its groups are joined.
          maxLength={isText && !Number.isNaN(limit) ? limit : undefined}
          value={text}
          onChange={(event) => change(event.target.value)}
          // A code takes the place of the one before: typed behind it, it would go along, and cost an attempt.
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
