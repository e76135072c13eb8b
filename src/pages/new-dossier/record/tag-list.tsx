/*
 * Lists each tag found in the episodes once, with a mark if it holds something new, and opens that
 * tag's timeline on click.
 */
import { hasNewDossierDocuments } from "../../../health-record/document.ts";
import { parseTag } from "../../../health-record/episode.ts";
import { useKiv } from "../../../kit/index.ts";
import { openFromList, useRestoredListPosition } from "../../../shell/list-position.ts";
import type { Episode } from "../episodes.ts";
import { ListRow } from "../page-components.tsx";
import { useDossier } from "../store.ts";

export function TagList({ episodes }: { episodes: readonly Episode[] }) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  useRestoredListPosition(KIV);
  // Collects the tags in an object, because its keys put numeric tags first and in ascending order.
  const tags: Record<string, boolean> = {};
  // A tag counts as new as soon as one of its episodes has new documents. If the first episode
  // under a tag has none and the second does, the value goes from false to true, and later
  // episodes cannot set it back.
  for (const episode of episodes) {
    const isNew = hasNewDossierDocuments(KIV, episode);
    for (const tag of episode.tags) tags[tag] = tags[tag] || isNew;
  }
  return (
    <ul className="qv-health-list">
      {Object.entries(tags).map(([tag, isNew]) => (
        <ListRow
          key={tag}
          title={parseTag(tag).label}
          isNew={isNew}
          onClick={() => openFromList(KIV, () => KIV.trigger("new-dossier:showTagsTimeline", userid, tag))}
        />
      ))}
    </ul>
  );
}
