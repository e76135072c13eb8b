/*
 * Renders episodes grouped by year, either all of them or those under one tag. The list is
 * filtered first, then passed through a deferred value so that a long record appears quickly, and
 * only then grouped. Each row decides on click whether to open its episode or go straight to the
 * single document in it. Opening goes through openFromList, the counterpart of the hook here that
 * restores the list position.
 */
import { faFolderOpen } from "@fortawesome/free-solid-svg-icons";
import { memo, useDeferredValue, useMemo } from "react";
import { formatDayMonth } from "../../../core/formats/date-helpers.ts";
import type { Id } from "../../../core/platform-data.ts";
import { isNewDossierDocument } from "../../../health-record/document.ts";
import { groupEpisodesByYear, parseTag } from "../../../health-record/episode.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { EmptyStateCard, PageBackButton } from "../../../shell/components/index.ts";
import { openFromList, useRestoredListPosition } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { canOpenDocumentPage } from "../document/document-state.ts";
import { episodeIcons, getEpisodeIcon } from "../episode/episode-icons.ts";
import { type Episode, getEpisodeTitle, isListedUnderTag } from "../episodes.ts";
import { FetchErrorCard, IconSpriteDefinitions, ListRow } from "../page-components.tsx";
import { useDossier } from "../store.ts";
import type { EpisodesState } from "../use-episodes.ts";
import { ManualUpdateBlock } from "./manual-update.tsx";

interface EpisodeYearListProps extends EpisodesState {
  /** The tag whose episodes are shown. Empty if all episodes are shown. */
  tagId: string;
  /**
   * Runs when the back button above the tag heading is clicked; that button is rendered only when
   * tagId is not empty.
   */
  onLeaveTag(): void;
}

/** Enough episodes to fill any screen. The others are rendered afterwards. */
const FIRST_EPISODE_COUNT = 30;

export function EpisodeYearList({
  episodes,
  isLoading,
  errorMessage,
  fetchAgain,
  tagId,
  onLeaveTag,
}: EpisodeYearListProps) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  // The memo keeps the array's identity stable between renders. Both the deferred value and the
  // comparison with shownEpisodes below depend on that; a new array on each render would cause
  // needless background renders.
  const filteredEpisodes = useMemo(
    () => (tagId ? episodes.filter((episode) => isListedUnderTag(episode, tagId)) : [...episodes]),
    [episodes, tagId],
  );
  // When the component mounts, React renders the short slice first and the full list in a
  // background render. With 200 episodes that means 30 rows, then 200. On later changes the
  // previous list stays visible until the new one is ready, which is why the empty state checks
  // filteredEpisodes instead.
  const shownEpisodes = useDeferredValue(filteredEpisodes, filteredEpisodes.slice(0, FIRST_EPISODE_COUNT));
  const years = useMemo(() => groupEpisodesByYear(KIV, shownEpisodes), [KIV, shownEpisodes]);
  const { label, image } = parseTag(tagId);

  // The position can be restored only once all rows exist. The two arrays are the same object only
  // after the deferred render has caught up; even a list of 5 episodes differs at mount, because
  // slice returns a new array.
  useRestoredListPosition(KIV, !isLoading && shownEpisodes === filteredEpisodes, true);

  // The early returns stand below the hooks, since React needs the same hooks in the same order on
  // each render. Loading takes precedence over an error.
  if (isLoading) return <UiSpinner />;
  // Compares with undefined, so an empty error message still shows the error card.
  if (errorMessage !== undefined) return <FetchErrorCard reason={errorMessage} onRetry={fetchAgain} />;
  return (
    <>
      <IconSpriteDefinitions icons={episodeIcons} />
      <ManualUpdateBlock />
      {tagId && (
        <div>
          <PageBackButton onClick={onLeaveTag}>{t("Back")}</PageBackButton>
          <h2 className="qv-health__tag">{image ? <img src={image} alt={label} /> : label}</h2>
        </div>
      )}
      {filteredEpisodes.length === 0 && (
        <EmptyStateCard icon={faFolderOpen} title={t("Empty Dossier Title")} text={t("Empty Dossier Message")} />
      )}
      {years.map(({ year, episodes: yearEpisodes }) => (
        <section key={year} aria-label={year || undefined}>
          {year && <h2 className="qv-health__year">{year}</h2>}
          <ul className="qv-health-list">
            {yearEpisodes.map((episode) => (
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

/**
 * The memo lets rows that are already on screen skip rendering when the deferred list adds the
 * rest, as long as their props are unchanged.
 */
const EpisodeRow = memo(function EpisodeRow({ episode, tagId, userid }: EpisodeRowProps) {
  const KIV = useKiv();
  const { created, start, category_description, downloads } = episode;
  // Either part can be missing and is filtered out before joining, so the dot appears only between
  // two parts: "12 March" and "Laboratory" give "12 March · Laboratory", while a category alone
  // stands without a dot.
  const head = [
    !empty(created) && start && formatDayMonth(KIV, start),
    category_description && t(category_description),
  ];
  const [firstDocument, ...otherDocuments] = downloads;

  // Opens the document directly if the episode has only one.
  const openEpisodeOrDocument = () => {
    // An episode with no documents leaves firstDocument undefined and so opens the episode page,
    // as does one with several documents or with a single document that cannot have its own page.
    if (firstDocument && otherDocuments.length === 0 && canOpenDocumentPage(firstDocument)) {
      KIV.trigger("new-dossier:showDocument", userid, tagId, firstDocument.downloadid);
    } else {
      KIV.trigger("new-dossier:showEpisode", userid, tagId, episode.episodeid);
    }
  };
  return (
    <ListRow
      icon={getEpisodeIcon(episode)}
      head={head.filter(Boolean).join(" · ")}
      title={getEpisodeTitle(episode)}
      isNew={downloads.some((document) => isNewDossierDocument(KIV, document))}
      onClick={() => openFromList(KIV, openEpisodeOrDocument)}
      e2eid={`episode-${episode.episodeid}`}
    />
  );
});
