import type { IconDefinition } from "@fortawesome/free-solid-svg-icons";
import type { ReactNode } from "react";
import { safeMarkup } from "../../kit/markup.ts";
import { t } from "../../phrases/translator.ts";
import { FailedCard } from "../../shell/components/index.ts";
import "./dossier.css";

export const Page = ({ children }: { children: ReactNode }) => <div className="qv-health">{children}</div>;

export const Card = ({ children }: { children: ReactNode }) => <section className="qv-card">{children}</section>;

/** A text of the translations, which clinics word with markup of their own. */
export const Markup = ({ text }: { text: string }) => (
  // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned markup
  <div className="qv-health__text" dangerouslySetInnerHTML={safeMarkup(text)} />
);

/** Without a reason the person has been told already. */
export const FetchFailure = ({ reason, onRetry }: { reason: string; onRetry: () => void }) => (
  <FailedCard title={t("Dossier Fetch Failed")} reason={t(reason)} onRetry={onRetry} />
);

interface RowProps {
  icon?: IconDefinition;
  title: string;
  /** Above the title. */
  head?: ReactNode;
  note?: ReactNode;
  isNew?: boolean;
  /** A row that leads nowhere says so by having no arrow. */
  onClick?: () => void;
  e2eid?: string;
}

/** Drawings for the rows of a long list: read once, and shown in each row by their name. */
export const Drawings = ({ icons }: { icons: IconDefinition[] }) => (
  <svg className="qv-hide" aria-hidden="true">
    {icons.map(({ iconName, icon: [width, height, , , path] }) => (
      <symbol key={iconName} id={`health-${iconName}`} viewBox={`0 0 ${width} ${height}`} overflow="visible">
        <path d={String(path)} />
      </symbol>
    ))}
  </svg>
);

/** One line of a list: an episode, a tag or a document. */
export function Row({ icon, title, head, note, isNew, onClick, e2eid }: RowProps) {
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
