import type { ReactNode } from "react";
import { UiIcon, type UiIconName } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import "./comparison.css";

interface ComparisonCardProps {
  heading: ReactNode;
  children: ReactNode;
  actionText: string;
  actionTestId: string;
  onAction: () => void;
  e2eid: string;
}

/** Shows the offer of another insurance above the slot list, with its details and a button. */
export const ComparisonCard = ({
  heading,
  children,
  actionText,
  actionTestId,
  onAction,
  e2eid,
}: ComparisonCardProps) => (
  <section className="qv-comparison" data-e2eid={e2eid} aria-label={t("Kiv Might Interested")}>
    <span className="qv-comparison__tag">{t("Kiv Might Interested")}</span>
    <p className="qv-comparison__heading">{heading}</p>
    <ul className="qv-comparison__rows">{children}</ul>
    <button type="button" className="qv-comparison__action" onClick={onAction} data-e2eid={actionTestId}>
      {actionText}
      <UiIcon name="ArrowRightLight" size="medium" />
    </button>
  </section>
);

interface ComparisonRowProps {
  icon: UiIconName;
  /** True if the other insurance is better in this detail, for example cheaper. */
  isBetter?: boolean;
  children: ReactNode;
  e2eid?: string;
}

export const ComparisonRow = ({ icon, isBetter = false, children, e2eid }: ComparisonRowProps) => (
  <li className={isBetter ? "qv-comparison__row qv-comparison__row--better" : "qv-comparison__row"} data-e2eid={e2eid}>
    <UiIcon name={icon} size="ml" />
    <div>{children}</div>
  </li>
);
