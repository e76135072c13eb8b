/*
 * Draws a read-only value in a box styled by the theme, next to a button that calls the caller's
 * handler. It holds no state, so a new value appears only when the caller passes it.
 */
import { t } from "../../translations/translator.ts";
import { useUiTheme } from "../theme/theme-context.tsx";
import "./change-field.css";

interface UiChangeFieldProps {
  /**
   * Plain text, because it also completes the button's accessible name, which tells several such
   * buttons apart.
   */
  children?: string;
  onClick?: () => void;
  disabled?: boolean;
}

/** Shows a value with a button to change it elsewhere, for example in a dialog. */
export function UiChangeField({ children = "", onClick, disabled }: UiChangeFieldProps) {
  const { input, button } = useUiTheme();
  return (
    <div
      className="ui-change-field"
      style={{ ...input.container.standard.normal, ...(disabled && input.container.disabled) }}
    >
      <span className="ui-change-field__value" style={{ color: `var(--ui-ink-${disabled ? "text_light" : "text"})` }}>
        {children}
      </span>
      <button
        type="button"
        className="ui-change-field__button"
        style={disabled ? button.disabled : undefined}
        disabled={disabled}
        aria-label={`${t("Change")} ${children}`}
        onClick={() => onClick?.()}
      >
        {t("Change")}
      </button>
    </div>
  );
}
