import { humanDateToDateObj } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { empty } from "../utilities/emptiness.ts";
import type { DossierDocumentFields } from "./document.ts";

/** An episode as the platform sends it. Dates are in the clinic's format. */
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
  /** Translation key of the category's name. */
  category_description?: string;
  /** Separated by commas, see `parseTag`. */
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

/** Splits the platform's text into tags, without the blanks around them. */
export const splitTags = (tags: string | null | undefined): string[] =>
  (tags ?? "")
    .split(",")
    .map((tag) => tag.trim())
    .filter(Boolean);

/** Parses a tag. "Label__url" is a tag with an image. */
export function parseTag(tag: string): { label: string; image?: string } {
  const [label = "", ...image] = tag.split("__");
  return image.length > 0 ? { label, image: image.join("__") } : { label };
}

export interface EpisodeYearGroup<Episode> {
  /** Empty for the group of episodes without a date. */
  year: string;
  episodes: Episode[];
}

function getEpisodeStartMs(KIV: Kiv, start: string | undefined): number {
  const time = empty(start) ? Number.NaN : humanDateToDateObj(KIV, start).getTime();
  return Number.isNaN(time) ? Number.NEGATIVE_INFINITY : time;
}

/** Sorts episodes by date, the newest first. Episodes without a date come last. */
export function sortEpisodes<Episode extends Pick<EpisodeFields, "start">>(KIV: Kiv, episodes: Episode[]): Episode[] {
  return episodes
    .map((episode) => ({ episode, time: getEpisodeStartMs(KIV, episode.start) }))
    .sort((firstEntry, secondEntry) => (firstEntry.time === secondEntry.time ? 0 : secondEntry.time - firstEntry.time))
    .map(({ episode }) => episode);
}

export function groupEpisodesByYear<Episode extends Pick<EpisodeFields, "start">>(
  KIV: Kiv,
  episodes: Episode[],
): EpisodeYearGroup<Episode>[] {
  const years = new Map<string, Episode[]>();
  for (const episode of sortEpisodes(KIV, episodes)) {
    const time = getEpisodeStartMs(KIV, episode.start);
    const year = Number.isFinite(time) ? String(new Date(time).getFullYear()) : "";
    const group = years.get(year);
    if (group) group.push(episode);
    else years.set(year, [episode]);
  }
  return [...years].map(([year, group]) => ({ year, episodes: group }));
}
