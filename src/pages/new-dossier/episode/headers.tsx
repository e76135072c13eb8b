/*
 * Builds the headers of the episode and document pages from one shared layout: a kind, a title,
 * the owner of the record and a day. The two public headers choose these texts with fallbacks, so
 * incomplete data still gives a heading. The label and title helpers for documents are also used
 * by the list rows and the viewer.
 */
import { faCalendar, faUser, type IconDefinition } from "@fortawesome/free-regular-svg-icons";
import { getDayParts } from "../../../core/formats/date-helpers.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { getFullName } from "../../../records/user-fields.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type Episode, getEpisodeTitle, getServiceTitle } from "../episodes.ts";
import { getRecordOwner, useDossier } from "../store.ts";
import { getEpisodeIcon } from "./episode-icons.ts";

interface HeaderProps {
  icon?: IconDefinition;
  kind: string;
  title: string;
  day: string;
}

/** Shows whose health record this is, because the pages of two children may look alike. */
export function RecordOwnerName() {
  const person = useDossier(getRecordOwner);
  // Renders nothing while the store has no owner to name.
  if (!person) return null;
  return (
    <p className="qv-health-header__line">
      <UiIcon name={faUser} /> {getFullName(person)}
    </p>
  );
}

const Header = ({ icon, kind, title, day }: HeaderProps) => (
  <header className="qv-health-header">
    {icon && <UiIcon name={icon} size="xxl" color="primary" />}
    <div>
      <p className="qv-health__text">{kind}</p>
      <h1>{title || kind}</h1>
      <RecordOwnerName />
      {day && (
        <p className="qv-health-header__line">
          <UiIcon name={faCalendar} /> {day}
        </p>
      )}
    </div>
  </header>
);

/**
 * The title is tried in order: service, episode title, then `getEpisodeTitle`. That last step is
 * skipped when there is a category description, because `Header` then uses the kind as the title.
 */
export const EpisodeHeader = ({ episode }: { episode: Episode }) => (
  <Header
    icon={getEpisodeIcon(episode)}
    kind={episode.category_description ? t(episode.category_description) : ""}
    title={getServiceTitle(episode) || episode.title || (episode.category_description ? "" : getEpisodeTitle(episode))}
    day={episode.start_day_month_year}
  />
);

export const getDocumentCategoryLabel = ({ category_description }: DossierDocumentFields): string =>
  t(category_description || "KIV Generic Document");

/**
 * Returns "" when neither is set, so callers can add their own fallback with `||`.
 */
export const getDocumentTitle = ({ description, filename }: DossierDocumentFields): string =>
  description?.title || filename || "";

export function DocumentHeader({ document, episode }: { document: DossierDocumentFields; episode: Episode }) {
  const KIV = useKiv();
  const date = empty(document.date) ? document.created : document.date;
  // Without a date all parts are empty and the day line disappears. `Number` drops a leading zero,
  // so "05" becomes 5, while "" becomes 0 and is then filtered out.
  const { dayNum, month, year } = date ? getDayParts(KIV, date) : { dayNum: "", month: "", year: "" };
  return (
    <Header
      kind={getDocumentCategoryLabel(document)}
      title={getDocumentTitle(document) || getServiceTitle(episode)}
      day={[Number(dayNum) || "", month, year].filter(Boolean).join(" ")}
    />
  );
}
