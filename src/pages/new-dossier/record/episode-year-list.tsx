import { faFolderOpen } from "@fortawesome/free-solid-svg-icons";
import { memo, useDeferredValue, useMemo } from "react";
import type { Id } from "../../../core/envelope.ts";
import { formatDayMonth } from "../../../core/formats/date-helpers.ts";
import { isNewDossierDocument } from "../../../health-record/document.ts";
import { groupEpisodesByYear, readTag } from "../../../health-record/episode.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { StateCard, WayBack } from "../../../shell/components/index.ts";
import { openFromList, useKeptPlace } from "../../../shell/list-place.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { canBeOpened } from "../document/states.ts";
import { episodeIcon, episodeIcons } from "../episode/icons.ts";
import { type Episode, episodeTitle, hasTag } from "../episodes.ts";
import { Drawings, FetchFailure, Row } from "../frame.tsx";
import { useDossier } from "../store.ts";
import type { EpisodesInView } from "../use-episodes.ts";
import { ManualUpdateBlock } from "./manual-update.tsx";

interface EpisodeYearListProps extends EpisodesInView {
  /** Empty for the whole record. */
  tagId: string;
  onLeaveTag(): void;
}

/** As many as any screen holds. The others follow while the person reads these. */
const FIRST = 30;

export function EpisodeYearList({ episodes, isLoading, failure, fetchAgain, tagId, onLeaveTag }: EpisodeYearListProps) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  const chosen = useMemo(
    () => (tagId ? episodes.filter((episode) => hasTag(episode, tagId)) : [...episodes]),
    [episodes, tagId],
  );
  const shown = useDeferredValue(chosen, chosen.slice(0, FIRST));
  const years = useMemo(() => groupEpisodesByYear(KIV, shown), [KIV, shown]);
  const { label, image } = readTag(tagId);

  useKeptPlace(KIV, !isLoading && shown === chosen, true);

  if (isLoading) return <UiSpinner />;
  if (failure !== undefined) return <FetchFailure reason={failure} onRetry={fetchAgain} />;
  return (
    <>
      <Drawings icons={episodeIcons} />
      <ManualUpdateBlock />
      {tagId && (
        <div>
          <WayBack onClick={onLeaveTag}>{t("Back")}</WayBack>
          <h2 className="qv-health__tag">{image ? <img src={image} alt={label} /> : label}</h2>
        </div>
      )}
      {chosen.length === 0 && (
        <StateCard icon={faFolderOpen} title={t("Empty Dossier Title")} text={t("Empty Dossier Message")} />
      )}
      {years.map(({ year, episodes: ofYear }) => (
        <section key={year} aria-label={year || undefined}>
          {year && <h2 className="qv-health__year">{year}</h2>}
          <ul className="qv-health-list">
            {ofYear.map((episode) => (
              <EpisodeRow key={episode.episodeid} episode={episode} tagId={tagId} userid={userid} />
            ))}
          </ul>
        </section>
      ))}
    </>
  );
}

interface EpisodeRowProps {
  episode: Episode;
  tagId: string;
  userid: Id | null;
}

const EpisodeRow = memo(function EpisodeRow({ episode, tagId, userid }: EpisodeRowProps) {
  const KIV = useKiv();
  const { created, start, category_description, downloads } = episode;
  const head = [
    !empty(created) && start && formatDayMonth(KIV, start),
    category_description && t(category_description),
  ];
  const [only, ...others] = downloads;

  // Whoever opens an episode with a single document wants that document.
  const redirectToCorrectPage = () => {
    if (only && others.length === 0 && canBeOpened(only)) {
      KIV.trigger("new-dossier:showDocument", userid, tagId, only.downloadid);
    } else {
      KIV.trigger("new-dossier:showEpisode", userid, tagId, episode.episodeid);
    }
  };
  return (
    <Row
      icon={episodeIcon(episode)}
      head={head.filter(Boolean).join(" · ")}
      title={episodeTitle(episode)}
      isNew={downloads.some((document) => isNewDossierDocument(KIV, document))}
      onClick={() => openFromList(KIV, redirectToCorrectPage)}
      e2eid={`episode-${episode.episodeid}`}
    />
  );
});
