import type { ReactNode } from "react";
import type { UiColor } from "../theme/theme.ts";
import "./print-frame.css";

interface UiPrintFrameProps {
  children: ReactNode;
  status?: "success" | "warning" | "gray";
  text?: string | null;
  note?: string | null;
}

const looks: Record<"success" | "warning" | "gray", { ground: UiColor; ink: UiColor }> = {
  success: { ground: "success_light", ink: "success" },
  warning: { ground: "warning_light", ink: "warning" },
  gray: { ground: "light_grey", ink: "auro_metal_saurus" },
};

/** An appointment under a header in the colour of its state. */
export function UiPrintFrame({ children, status = "gray", text, note }: UiPrintFrameProps) {
  const { ground, ink } = looks[status];
  return (
    <div className="ui-print-frame" data-e2eid="reservation-print-page">
      <div
        className="ui-print-frame__header"
        style={{ background: `var(--ui-color-${ground})`, color: `var(--ui-ink-${ink})` }}
      >
        <span>{text}</span>
        <span>{note}</span>
      </div>
      {children}
    </div>
  );
}
