/*
 * Renders a button with a left arrow before its content; the handler is called without the click
 * event, and without a handler a click does nothing.
 */
import type { ReactNode } from "react";
import { UiIcon } from "../display/icon.tsx";
import { joinClasses } from "../element-props.ts";

interface UiBackButtonProps {
  children?: ReactNode;
  onClick?: () => void;
  className?: string;
}

export const UiBackButton = ({ children, onClick, className }: UiBackButtonProps) => (
  <button type="button" className={joinClasses("ui-back-button", className)} onClick={() => onClick?.()}>
    <UiIcon name="ArrowLeftLight" size="medium" color="primary" />
    {children}
  </button>
);
