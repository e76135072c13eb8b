/*
 * Groups episodes by tag and tells whether an episode has a new document. An episode with several
 * tags is in several groups, and if no episode has a tag the result is empty, however many
 * untagged ones there are.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { isNewDossierDocument } from "../../../health-record/document.ts";
import { type EpisodeFields, splitTags } from "../../../health-record/episode.ts";

export interface EpisodeTagGroup {
  /** As the platform writes it, picture included. */
  tag: string;
  episodes: EpisodeFields[];
}

/** Each tag's episodes, and behind them all that have no tag. */
export function groupByTags(episodes: EpisodeFields[]): EpisodeTagGroup[] {
  // Without a prototype, a tag such as "constructor" finds no inherited member here, so `??=`
  // creates an array for it as for other tags.
  const groups: Record<string, EpisodeFields[]> = Object.create(null);
  const untagged: EpisodeFields[] = [];
  for (const episode of episodes) {
    const tags = splitTags(episode.tags);
    if (tags.length === 0) untagged.push(episode);
    for (const tag of tags) {
      groups[tag] ??= [];
      groups[tag].push(episode);
    }
  }
  return Object.entries(groups).map(([tag, tagged]) => ({ tag, episodes: [...tagged, ...untagged] }));
}

export const hasNewDocument = (KIV: Kiv, { downloads = [] }: EpisodeFields): boolean =>
  downloads.some((document) => isNewDossierDocument(KIV, document));
