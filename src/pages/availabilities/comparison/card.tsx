/*
 * Lays out an insurance offer as a section with a tag, a heading, a list of rows and one button.
 * ComparisonCard puts its children into a ul, so they should be ComparisonRow elements, which
 * render as li.
 */
import type { ReactNode } from "react";
import { UiIcon, type UiIconName } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import "./comparison.css";

interface ComparisonCardProps {
  heading: ReactNode;
  children: ReactNode;
  action: string;
  /**
   * Test id of the button; e2eid below marks the whole section.
   */
  actionHook: string;
  onAction: () => void;
  e2eid: string;
}

/** An offer above the list: what it is about, its details and where it leads. */
export const ComparisonCard = ({ heading, children, action, actionHook, onAction, e2eid }: ComparisonCardProps) => (
  <section className="qv-comparison" data-e2eid={e2eid} aria-label={t("Kiv Might Interested")}>
    <span className="qv-comparison__tag">{t("Kiv Might Interested")}</span>
    <p className="qv-comparison__heading">{heading}</p>
    <ul className="qv-comparison__rows">{children}</ul>
    <button type="button" className="qv-comparison__action" onClick={onAction} data-e2eid={actionHook}>
      {action}
      <UiIcon name="ArrowRightLight" size="medium" />
    </button>
  </section>
);

interface ComparisonRowProps {
  icon: UiIconName;
  /** Speaks for the other insurance. */
  isBetter?: boolean;
  children: ReactNode;
  /**
   * Without a value, React leaves the data-e2eid attribute out of the li.
   */
  e2eid?: string;
}

/**
 * Rows are neutral by default: only isBetter adds the modifier class.
 */
export const ComparisonRow = ({ icon, isBetter = false, children, e2eid }: ComparisonRowProps) => (
  <li className={isBetter ? "qv-comparison__row qv-comparison__row--better" : "qv-comparison__row"} data-e2eid={e2eid}>
    <UiIcon name={icon} size="ml" />
    <div>{children}</div>
  </li>
);
