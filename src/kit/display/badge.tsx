import type { ReactNode } from "react";
import { getTextColor } from "../theme/contrast.ts";
import { useUiTheme } from "../theme/theme-context.tsx";
import "../inputs/label.css";

/** Short text on a background. Any CSS colour is possible, because clinics choose colours for their tags. */
export function UiBadge({ color, children }: { color?: string; children: ReactNode }) {
  const { colors } = useUiTheme();
  const isHexColor = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.test(color ?? "");
  const textColor = color && isHexColor ? getTextColor(color, colors.text) : colors.white;
  return (
    <span className="ui-label ui-badge" style={{ background: color || colors.black, color: textColor }}>
      {children}
    </span>
  );
}
