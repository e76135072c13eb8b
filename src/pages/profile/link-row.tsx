import type { ReactNode } from "react";
import { UiIcon, type UiIconName } from "../../kit/index.ts";
import "./link-row.css";

interface LinkRowProps {
  icon?: UiIconName;
  children: ReactNode;
  /** What stands behind it, in short. */
  about?: string;
  onClick(): void;
  /** Something new waits behind it. */
  isMarked?: boolean;
  className?: string;
  disabled?: boolean;
  e2eid?: string;
}

/** Leads from the form to a page of its own. */
export const LinkRow = ({
  icon,
  children,
  about,
  onClick,
  isMarked,
  className = "",
  disabled,
  e2eid,
}: LinkRowProps) => (
  <button type="button" className={`qv-link-row ${className}`} onClick={onClick} disabled={disabled} data-e2eid={e2eid}>
    {icon && (
      <span className={isMarked ? "qv-link-row__icon qv-link-row__icon--marked" : "qv-link-row__icon"}>
        <UiIcon name={icon} size="medium" />
      </span>
    )}
    <span className="qv-link-row__text">
      {children}
      {/* A long e-mail address breaks behind its sign. */}
      {about && <span className="qv-link-row__about">{about.replace("@", "@\u200b")}</span>}
    </span>
    <UiIcon name="ChevronRightSolid" color="primary" size="medium" />
  </button>
);
