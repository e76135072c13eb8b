import type { Id } from "../core/envelope.ts";
import { humanDateToDateObj } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import { empty } from "../utilities/emptiness.ts";
import type { DossierDocumentFields } from "./document.ts";

/** An episode as the platform sends it; dates are days in the clinic's format. */
export interface EpisodeFields {
  episodeid: Id;
  start?: string;
  start_year?: string;
  start_day_month_year?: string;
  start_day_month_abbr?: string;
  end?: string;
  created?: string;
  /** 0 appointment, 1 result, 2 result of another kind, 3 clinic, 4 e-mail, 5 video. */
  category?: string | number;
  /** Phrase key. */
  category_description?: string;
  /** Separated by commas; see `readTag`. */
  tags?: string | null;
  description?: Partial<
    Record<
      "title" | "typologyTitle" | "activityTitle" | "resourceName" | "areaTitle" | "price" | "duration" | "notes",
      string
    >
  > | null;
  name?: string;
  areaTitle?: string;
  price?: string;
  duration?: string;
  downloads?: DossierDocumentFields[];
}

/** The tags of an episode as they stand in routes. */
export const splitTags = (tags: string | null | undefined): string[] =>
  (tags ?? "")
    .split(",")
    .map((tag) => tag.trim())
    .filter(Boolean);

/** "Label__address" gives a tag a picture. */
export function readTag(tag: string): { label: string; image?: string } {
  const [label = "", ...image] = tag.split("__");
  return image.length > 0 ? { label, image: image.join("__") } : { label };
}

export interface EpisodeYearGroup<Episode> {
  /** Empty for the episodes that have no date. */
  year: string;
  episodes: Episode[];
}

function startTime(KIV: Kiv, start: string | undefined): number {
  const time = empty(start) ? Number.NaN : humanDateToDateObj(KIV, start).getTime();
  return Number.isNaN(time) ? Number.NEGATIVE_INFINITY : time;
}

/** Newest first; episodes of one day keep their order, those without a date come last. */
export function sortEpisodes<Episode extends Pick<EpisodeFields, "start">>(KIV: Kiv, episodes: Episode[]): Episode[] {
  return episodes
    .map((episode) => ({ episode, time: startTime(KIV, episode.start) }))
    .sort((one, other) => (one.time === other.time ? 0 : other.time - one.time))
    .map(({ episode }) => episode);
}

export function groupEpisodesByYear<Episode extends Pick<EpisodeFields, "start">>(
  KIV: Kiv,
  episodes: Episode[],
): EpisodeYearGroup<Episode>[] {
  const years = new Map<string, Episode[]>();
  for (const episode of sortEpisodes(KIV, episodes)) {
    const time = startTime(KIV, episode.start);
    const year = Number.isFinite(time) ? String(new Date(time).getFullYear()) : "";
    const group = years.get(year);
    if (group) group.push(episode);
    else years.set(year, [episode]);
  }
  return [...years].map(([year, group]) => ({ year, episodes: group }));
}
