import { hasNewDossierDocuments } from "../../../health-record/document.ts";
import { readTag } from "../../../health-record/episode.ts";
import { useKiv } from "../../../kit/index.ts";
import { openFromList, useKeptPlace } from "../../../shell/list-place.ts";
import type { Episode } from "../episodes.ts";
import { Row } from "../frame.tsx";
import { useDossier } from "../store.ts";

export function TagList({ episodes }: { episodes: readonly Episode[] }) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  useKeptPlace(KIV);
  // As keys of a record, so that tags that are numbers come first and in their order.
  const tags: Record<string, boolean> = {};
  for (const episode of episodes) {
    const isNew = hasNewDossierDocuments(KIV, episode);
    for (const tag of episode.tags) tags[tag] = tags[tag] || isNew;
  }
  return (
    <ul className="qv-health-list">
      {Object.entries(tags).map(([tag, isNew]) => (
        <Row
          key={tag}
          title={readTag(tag).label}
          isNew={isNew}
          onClick={() => openFromList(KIV, () => KIV.trigger("new-dossier:showTagsTimeline", userid, tag))}
        />
      ))}
    </ul>
  );
}
