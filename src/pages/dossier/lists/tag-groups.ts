import type { Kiv } from "../../../core/kiv.ts";
import { isNewDossierDocument } from "../../../health-record/document.ts";
import { type EpisodeFields, splitTags } from "../../../health-record/episode.ts";

export interface EpisodeTagGroup {
  /** The platform's text for the tag, which may contain the URL of an image: "Heart__heart.png". */
  tag: string;
  episodes: EpisodeFields[];
}

/** Groups episodes by tag. Episodes without tags are added at the end of every group. */
export function groupByTags(episodes: EpisodeFields[]): EpisodeTagGroup[] {
  const groups: Record<string, EpisodeFields[]> = Object.create(null);
  const untaggedEpisodes: EpisodeFields[] = [];
  for (const episode of episodes) {
    const tags = splitTags(episode.tags);
    if (tags.length === 0) untaggedEpisodes.push(episode);
    for (const tag of tags) {
      groups[tag] ??= [];
      groups[tag].push(episode);
    }
  }
  return Object.entries(groups).map(([tag, taggedEpisodes]) => ({
    tag,
    episodes: [...taggedEpisodes, ...untaggedEpisodes],
  }));
}

export const hasNewDocuments = (KIV: Kiv, { downloads = [] }: EpisodeFields): boolean =>
  downloads.some((document) => isNewDossierDocument(KIV, document));
