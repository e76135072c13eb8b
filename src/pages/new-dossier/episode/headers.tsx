import { faCalendar, faUser, type IconDefinition } from "@fortawesome/free-regular-svg-icons";
import { getDayParts } from "../../../core/formats/date-helpers.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { fullName } from "../../../records/user-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type Episode, episodeTitle, serviceTitle } from "../episodes.ts";
import { currentUser, useDossier } from "../store.ts";
import { episodeIcon } from "./icons.ts";

interface HeaderProps {
  icon?: IconDefinition;
  kind: string;
  title: string;
  day: string;
}

/** Two children's pages may look alike. */
export function RecordOwner() {
  const person = useDossier(currentUser);
  if (!person) return null;
  return (
    <p className="qv-health-header__line">
      <UiIcon name={faUser} /> {fullName(person)}
    </p>
  );
}

const Header = ({ icon, kind, title, day }: HeaderProps) => (
  <header className="qv-health-header">
    {icon && <UiIcon name={icon} size="xxl" color="primary" />}
    <div>
      <p className="qv-health__text">{kind}</p>
      <h1>{title || kind}</h1>
      <RecordOwner />
      {day && (
        <p className="qv-health-header__line">
          <UiIcon name={faCalendar} /> {day}
        </p>
      )}
    </div>
  </header>
);

export const EpisodeHeader = ({ episode }: { episode: Episode }) => (
  <Header
    icon={episodeIcon(episode)}
    kind={episode.category_description ? t(episode.category_description) : ""}
    title={serviceTitle(episode) || episode.title || (episode.category_description ? "" : episodeTitle(episode))}
    day={episode.start_day_month_year}
  />
);

export const documentKind = ({ category_description }: DossierDocumentFields): string =>
  t(category_description || "KIV Generic Document");

export const documentName = ({ description, filename }: DossierDocumentFields): string =>
  description?.title || filename || "";

export function DocumentHeader({ document, episode }: { document: DossierDocumentFields; episode: Episode }) {
  const KIV = useKiv();
  const date = empty(document.date) ? document.created : document.date;
  const { dayNum, month, year } = date ? getDayParts(KIV, date) : { dayNum: "", month: "", year: "" };
  return (
    <Header
      kind={documentKind(document)}
      title={documentName(document) || serviceTitle(episode)}
      day={[Number(dayNum) || "", month, year].filter(Boolean).join(" ")}
    />
  );
}
