/*
 * Draws a separating line, or two lines with a caption between them.
 */
import type { ReactNode } from "react";
import "./divider.css";

interface UiDividerProps {
  type?: "horizontal" | "vertical";
  /** Text in the middle of a horizontal line. */
  children?: ReactNode;
}

export function UiDivider({ type = "horizontal", children }: UiDividerProps) {
  // An empty string or 0 also counts as no caption. With a caption, `type` has no effect, because
  // both lines are horizontal.
  if (!children) return <div className={`ui-divider ui-divider--${type}`} />;
  return (
    <div className="ui-divider-row">
      <div className="ui-divider ui-divider--horizontal" />
      <span className="ui-divider-row__caption">{children}</span>
      <div className="ui-divider ui-divider--horizontal" />
    </div>
  );
}
