import type { ReactNode } from "react";
import { UiIcon, UiText } from "../../kit/index.ts";

interface StateCardProps {
  icon: Parameters<typeof UiIcon>[0]["name"];
  title?: string;
  /** Clinics word it with markup of their own. */
  text?: string;
  /** Nothing else on the page has a heading. */
  isPage?: boolean;
  e2eid?: string;
  /** What to do next. */
  children?: ReactNode;
}

/** Says how things stand where there is nothing to show. Templates write the same with the class `qv-state`. */
export const StateCard = ({ icon, title, text, isPage, e2eid, children }: StateCardProps) => {
  const Title = isPage ? "h1" : "h2";
  return (
    <section className="qv-card qv-state" role="status" data-e2eid={e2eid}>
      <UiIcon name={icon} size="xxxl" />
      {title && <Title>{title}</Title>}
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
      {text && <UiText dangerouslySetInnerHTML={text} />}
      {children}
    </section>
  );
};
