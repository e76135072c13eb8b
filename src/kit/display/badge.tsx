import type { ReactNode } from "react";
import { textOn } from "../theme/contrast.ts";
import { useUiTheme } from "../theme/theme-context.tsx";
import "../inputs/label.css";

/** A word on a coloured ground. The colour is a value, as clinics give one to each of their tags. */
export function UiBadge({ color, children }: { color?: string; children: ReactNode }) {
  const { colors } = useUiTheme();
  const plain = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.test(color ?? "");
  const ink = color && plain ? textOn(color, colors.text) : colors.white;
  return (
    <span className="ui-label ui-badge" style={{ background: color || colors.black, color: ink }}>
      {children}
    </span>
  );
}
