import type { ReactNode } from "react";
import { UiIcon } from "../display/icon.tsx";
import { classes } from "../elements.ts";

interface UiBackButtonProps {
  children?: ReactNode;
  onClick?: () => void;
  /** For a clinic's own styles. */
  className?: string;
}

export const UiBackButton = ({ children, onClick, className }: UiBackButtonProps) => (
  <button type="button" className={classes("ui-back-button", className)} onClick={() => onClick?.()}>
    <UiIcon name="ArrowLeftLight" size="medium" color="primary" />
    {children}
  </button>
);
