import type { ReactNode } from "react";
import { UiIcon, UiText } from "../../kit/index.ts";

interface EmptyStateCardProps {
  icon: Parameters<typeof UiIcon>[0]["name"];
  title?: string;
  /** May contain HTML from the clinic. */
  text?: string;
  /** Makes the title the page's main heading. */
  isPage?: boolean;
  e2eid?: string;
  /** Buttons or links for the next step. */
  children?: ReactNode;
}

/**
 * Replaces missing content with a message, for example in an empty list. Templates use the class `qv-state` for the
 * same look.
 */
export const EmptyStateCard = ({ icon, title, text, isPage, e2eid, children }: EmptyStateCardProps) => {
  const Title = isPage ? "h1" : "h2";
  return (
    <section className="qv-card qv-state" role="status" data-e2eid={e2eid}>
      <UiIcon name={icon} size="xxxl" />
      {title && <Title>{title}</Title>}
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
      {text && <UiText dangerouslySetInnerHTML={text} />}
      {children}
    </section>
  );
};
