/*
 * Renders an icon-only button that takes its colours from CSS variables.
 */
import { UiIcon } from "../display/icon.tsx";
import type { UiIconName } from "../display/icons.ts";
import type { UiColor, UiIconSize } from "../theme/theme.ts";
import "./button.css";

interface UiRoundIconButtonProps {
  /** Accessible name for screen readers, because the button shows only an icon. */
  label: string;
  color?: UiColor;
  icon: UiIconName;
  iconColor?: UiColor;
  iconSize?: UiIconSize;
  onClick?: () => void;
}

export function UiRoundIconButton(props: UiRoundIconButtonProps) {
  const { label, color = "primary", icon, iconColor, iconSize, onClick } = props;
  // Each colour needs two variables: `primary` uses `--ui-color-primary` for the background and
  // `--ui-on-primary` for what is drawn on it. `iconColor` is passed to the icon separately.
  const style = { background: `var(--ui-color-${color})`, color: `var(--ui-on-${color})` };
  return (
    <button type="button" className="ui-round-button" style={style} aria-label={label} onClick={() => onClick?.()}>
      <UiIcon name={icon} color={iconColor} size={iconSize} />
    </button>
  );
}
