/*
 * Renders a row of content with an optional icon, as a real button if there is a click handler and
 * as a plain `div` marked `complete` otherwise.
 */
import type { ReactNode } from "react";
import { UiIcon } from "../display/icon.tsx";
import type { UiIconName } from "../display/icons.ts";
import { joinClasses } from "../element-props.ts";
import "./button.css";

interface UiActionRowProps {
  children: ReactNode;
  icon?: UiIconName;
  onClick?: () => void;
  e2eid?: string;
}

export function UiActionRow({ children, icon, onClick, e2eid }: UiActionRowProps) {
  // The button props spread below depend on the same condition, so a `div` gets neither `type` nor
  // a handler.
  const RowTag = onClick ? "button" : "div";
  return (
    <RowTag
      {...(onClick && { type: "button", onClick: () => onClick() })}
      className={joinClasses("ui-action-row", !onClick && "complete")}
      data-e2eid={e2eid}
    >
      {icon && <UiIcon name={icon} size="large" />}
      <span className="ui-action-row__text">{children}</span>
    </RowTag>
  );
}
