/*
 * Shows a short label with an optional icon on a coloured background.
 */
import type { UiColor } from "../theme/theme.ts";
import { UiIcon } from "./icon.tsx";
import type { UiIconName } from "./icons.ts";
import "../inputs/label.css";

interface UiChipProps {
  color?: UiColor;
  data: { label: string; color?: UiColor; icon?: UiIconName };
}

export function UiChip({ color = "black", data }: UiChipProps) {
  // The two colours have separate sources: `color` sets the background, `data.color` the text.
  // With `color` "primary" and no `data.color`, the text uses `--ui-ink-white`.
  const style = { background: `var(--ui-color-${color}, #000)`, color: `var(--ui-ink-${data.color ?? "white"})` };
  return (
    <span className="ui-label ui-chip" style={style}>
      {data.icon && <UiIcon name={data.icon} size="medium" />}
      <span className="ui-chip__text">{data.label}</span>
    </span>
  );
}
