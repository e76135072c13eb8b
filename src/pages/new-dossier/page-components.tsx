import type { IconDefinition } from "@fortawesome/free-solid-svg-icons";
import type { ReactNode } from "react";
import { sanitizeHtml } from "../../kit/sanitize-html.ts";
import { ErrorCard } from "../../shell/components/index.ts";
import { t } from "../../translations/translator.ts";
import "./dossier.css";

export const Page = ({ children }: { children: ReactNode }) => <div className="qv-health">{children}</div>;

export const Card = ({ children }: { children: ReactNode }) => <section className="qv-card">{children}</section>;

/** Shows a translation that may contain the clinic's own markup. */
export const SafeMarkup = ({ text }: { text: string }) => (
  // biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized
  <div className="qv-health__text" dangerouslySetInnerHTML={sanitizeHtml(text)} />
);

/** `reason` is empty if the user has been notified already. */
export const FetchErrorCard = ({ reason, onRetry }: { reason: string; onRetry: () => void }) => (
  <ErrorCard title={t("Dossier Fetch Failed")} reason={t(reason)} onRetry={onRetry} />
);

interface ListRowProps {
  icon?: IconDefinition;
  title: string;
  /** Shown above the title. */
  head?: ReactNode;
  note?: ReactNode;
  isNew?: boolean;
  /** Without `onClick` the row has no arrow and cannot be opened. */
  onClick?: () => void;
  e2eid?: string;
}

/** Defines icons once for a long list. Each row then only refers to them by name. */
export const IconSpriteDefinitions = ({ icons }: { icons: IconDefinition[] }) => (
  <svg className="qv-hide" aria-hidden="true">
    {icons.map(({ iconName, icon: [width, height, , , path] }) => (
      <symbol key={iconName} id={`health-${iconName}`} viewBox={`0 0 ${width} ${height}`} overflow="visible">
        <path d={String(path)} />
      </symbol>
    ))}
  </svg>
);

/** One line of a list: an episode, a tag or a document. */
export function ListRow({ icon, title, head, note, isNew, onClick, e2eid }: ListRowProps) {
  const content = (
    <>
      {icon && (
        <span className="qv-health-row__icon">
          <svg aria-hidden="true">
            <use href={`#health-${icon.iconName}`} />
          </svg>
        </span>
      )}
      <span className="qv-health-row__texts">
        {(head || isNew) && (
          <span className="qv-health-row__head">
            {head} {isNew && <span className="qv-health-row__new">{t("Dossier New Documents")}</span>}
          </span>
        )}
        <span className="qv-health-row__title">{title}</span>
        {note && <span className="qv-health-row__head">{note}</span>}
      </span>
    </>
  );
  return (
    <li id={e2eid}>
      {onClick ? (
        <button type="button" className="qv-health-row" onClick={onClick} data-e2eid={e2eid}>
          {content}
        </button>
      ) : (
        <div className="qv-health-row qv-health-row--closed" data-e2eid={e2eid}>
          {content}
        </div>
      )}
    </li>
  );
}
