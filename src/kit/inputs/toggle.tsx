/*
 * Renders a switch as a checkbox inside its own label element, so a click on the texts operates it
 * as well. It has no state: a click only calls `onClick`, and the look changes when the caller
 * passes a new `enabled`.
 */
import { UiIcon } from "../display/icon.tsx";
import { UiText } from "../display/text.tsx";
import { joinClasses } from "../element-props.ts";
import type { UiGap } from "../theme/theme.ts";
import "./toggle.css";

interface UiToggleProps {
  enabled?: boolean;
  /** Called on a click. The caller then changes `enabled`. */
  onClick?: () => void;
  /**
   * Visible text that also names the switch; `aria-label` is then ignored.
   */
  label?: string;
  /**
   * Shown only together with `label`.
   */
  subLabel?: string;
  /**
   * The small size has smaller texts and no check mark in the knob when the switch is on.
   */
  size?: "small" | "medium";
  gap?: UiGap;
  /** Accessible name of a switch without text. */
  "aria-label"?: string;
}

export function UiToggle(props: UiToggleProps) {
  const { enabled = false, onClick, label, subLabel, size = "medium", gap = "small" } = props;
  const textSize = size === "small" ? "small" : "medium";
  return (
    <label
      className={joinClasses("ui-toggle", `ui-toggle--${size}`, !!subLabel && "ui-toggle--two-lines")}
      style={{ gap: `var(--ui-gap-${gap})` }}
    >
      <input
        type="checkbox"
        role="switch"
        className="ui-toggle__input"
        checked={enabled}
        aria-checked={enabled}
        onChange={() => onClick?.()}
        aria-label={label ? undefined : props["aria-label"]}
      />
      <span className="ui-toggle__track">
        <span className="ui-toggle__knob">
          {enabled && size === "medium" && <UiIcon name="CheckSolid" color="primary" size="micro" />}
        </span>
      </span>
      {label && (
        <span className="ui-toggle__texts">
          <UiText size={textSize}>{label}</UiText>
          {subLabel && (
            <UiText size={textSize} color="text_light">
              {subLabel}
            </UiText>
          )}
        </span>
      )}
    </label>
  );
}
