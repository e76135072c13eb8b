import type { ReactNode } from "react";
import { UiIcon } from "../display/icon.tsx";
import type { UiIconName } from "../display/icons.ts";
import { classes } from "../elements.ts";
import "./button.css";

interface UiActionRowProps {
  children: ReactNode;
  icon?: UiIconName;
  onClick?: () => void;
  e2eid?: string;
}

export function UiActionRow({ children, icon, onClick, e2eid }: UiActionRowProps) {
  const Row = onClick ? "button" : "div";
  return (
    <Row
      {...(onClick && { type: "button", onClick: () => onClick() })}
      className={classes("ui-action-row", !onClick && "complete")}
      data-e2eid={e2eid}
    >
      {icon && <UiIcon name={icon} size="large" />}
      <span className="ui-action-row__text">{children}</span>
    </Row>
  );
}
