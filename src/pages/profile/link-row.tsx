/*
 * Renders a button as a row with an optional icon, a text, an optional description and a chevron
 * at the end.
 */
import type { ReactNode } from "react";
import { UiIcon, type UiIconSource } from "../../kit/index.ts";
import "./link-row.css";

interface LinkRowProps {
  /**
   * Without an icon `hasNews` shows nothing, because the mark is a class of the icon's wrapper.
   */
  icon?: UiIconSource;
  children: ReactNode;
  /**
   * Only the first "@" gets a place to wrap, and an empty description renders no element.
   */
  description?: string;
  onClick(): void;
  /** Whether to mark the icon, because the linked page has something new. */
  hasNews?: boolean;
  className?: string;
  disabled?: boolean;
  e2eid?: string;
}

export const LinkRow = ({
  icon,
  children,
  description,
  onClick,
  hasNews,
  className = "",
  disabled,
  e2eid,
}: LinkRowProps) => (
  <button type="button" className={`qv-link-row ${className}`} onClick={onClick} disabled={disabled} data-e2eid={e2eid}>
    {icon && (
      <span className={hasNews ? "qv-link-row__icon qv-link-row__icon--marked" : "qv-link-row__icon"}>
        <UiIcon name={icon} size="medium" />
      </span>
    )}
    <span className="qv-link-row__text">
      {children}
      {/* Lets a long email address wrap after the @. */}
      {description && <span className="qv-link-row__about">{description.replace("@", "@\u200b")}</span>}
    </span>
    <UiIcon name="ChevronRightSolid" color="primary" size="medium" />
  </button>
);
