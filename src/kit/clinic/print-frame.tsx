/*
 * Frames an appointment for printing, with a header whose colours follow the status and the
 * content passed as children below it.
 */
import type { ReactNode } from "react";
import type { UiColor } from "../theme/theme.ts";
import "./print-frame.css";

interface UiPrintFrameProps {
  children: ReactNode;
  /**
   * Gray applies if this is omitted.
   */
  status?: "success" | "warning" | "gray";
  text?: string | null;
  note?: string | null;
}

/**
 * The names become parts of CSS variables: for "success", the background reads
 * `--ui-color-success_light` and the text `--ui-ink-success`. A new status needs an entry here and
 * in the props.
 */
const HEADER_COLORS_BY_STATUS: Record<"success" | "warning" | "gray", { background: UiColor; textColor: UiColor }> = {
  success: { background: "success_light", textColor: "success" },
  warning: { background: "warning_light", textColor: "warning" },
  gray: { background: "light_grey", textColor: "auro_metal_saurus" },
};

/** Shows an appointment below a header in the colour of its status. */
export function UiPrintFrame({ children, status = "gray", text, note }: UiPrintFrameProps) {
  const { background, textColor } = HEADER_COLORS_BY_STATUS[status];
  return (
    <div className="ui-print-frame" data-e2eid="reservation-print-page">
      <div
        className="ui-print-frame__header"
        style={{ background: `var(--ui-color-${background})`, color: `var(--ui-ink-${textColor})` }}
      >
        <span>{text}</span>
        <span>{note}</span>
      </div>
      {children}
    </div>
  );
}
