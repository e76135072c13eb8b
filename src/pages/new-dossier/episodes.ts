import { getDayParts, parseInstanceDate } from "../../core/formats/date-helpers.ts";
import type { Kiv } from "../../core/kiv.ts";
import { type DossierDocumentFields, firstDocumentName } from "../../health-record/document.ts";
import { type EpisodeFields, sortEpisodes, splitTags } from "../../health-record/episode.ts";
import { empty } from "../../utilities/emptiness.ts";
import { serviceName } from "../../utilities/service-name.ts";

/** What happened on one occasion, ready to be shown; texts that the platform left out are empty. */
export interface Episode extends Pick<EpisodeFields, "episodeid" | "created" | "category" | "category_description"> {
  /** The day that stands for the episode, in the clinic's format. */
  start: string;
  start_day_month_year: string;
  title: string;
  typologyTitle: string;
  activityTitle: string;
  resourceName: string;
  tags: string[];
  downloads: DossierDocumentFields[];
}

/** An episode that says no day of its own takes that of its first document. */
function startOf(KIV: Kiv, { start, end, downloads = [], created }: EpisodeFields): string {
  const dates = downloads.flatMap(({ date }) => (date && !empty(date) ? [date] : []));
  const time = (date: string) => parseInstanceDate(KIV, date).getTime();
  const [earliest] = dates.sort((one, other) => time(one) - time(other));
  return [start, end, earliest, created].find((date) => !empty(date)) ?? "";
}

function longDay(KIV: Kiv, date: string): string {
  if (!date) return "";
  const { dayNum, monthAbbr, year } = getDayParts(KIV, date);
  return `${dayNum} ${monthAbbr} ${year}`;
}

const textOf = (value: unknown) => (empty(value) ? "" : String(value));

function readEpisode(KIV: Kiv, episode: EpisodeFields): Episode {
  const { episodeid, created, category, category_description, description, downloads } = episode;
  const start = startOf(KIV, episode);
  return {
    episodeid,
    created,
    category,
    category_description,
    start,
    start_day_month_year: textOf(episode.start_day_month_year) || longDay(KIV, start),
    title: textOf(description?.title),
    typologyTitle: textOf(description?.typologyTitle),
    activityTitle: textOf(description?.activityTitle),
    resourceName: textOf(description?.resourceName),
    tags: splitTags(episode.tags),
    downloads: downloads ?? [],
  };
}

/** Newest first. */
export const readEpisodes = (KIV: Kiv, episodes: EpisodeFields[]): Episode[] =>
  sortEpisodes(
    KIV,
    episodes.map((episode) => readEpisode(KIV, episode)),
  );

/** Empty where the clinic names no field. */
export const serviceTitle = (episode: Episode): string => (episode.typologyTitle ? serviceName(episode) : "");

const E_MAIL = "4";

export const episodeTitle = (episode: Episode): string =>
  (String(episode.category) === E_MAIL ? episode.resourceName : serviceTitle(episode) || episode.title) ||
  firstDocumentName(episode.downloads);

/** What belongs to no tag is found under each. */
export const hasTag = ({ tags }: Episode, tag: string): boolean => tags.length === 0 || tags.includes(tag);
