import { getDayParts, parseInstanceDate } from "../../core/formats/date-helpers.ts";
import type { Kiv } from "../../core/kiv.ts";
import { type DossierDocumentFields, getFirstDocumentName } from "../../health-record/document.ts";
import { type EpisodeFields, sortEpisodes, splitTags } from "../../health-record/episode.ts";
import { empty } from "../../utilities/emptiness.ts";
import { getServiceName } from "../../utilities/service-name.ts";

/** An episode of the record, such as an appointment or a result, prepared for display. Missing texts are empty. */
export interface Episode extends Pick<EpisodeFields, "episodeid" | "created" | "category" | "category_description"> {
  /** Date of the episode in the clinic's format. */
  start: string;
  start_day_month_year: string;
  title: string;
  typologyTitle: string;
  activityTitle: string;
  resourceName: string;
  tags: string[];
  downloads: DossierDocumentFields[];
}

/** Returns the episode's start or end, otherwise the date of its earliest document or its creation. */
function getEpisodeDate(KIV: Kiv, { start, end, downloads = [], created }: EpisodeFields): string {
  const dates = downloads.flatMap(({ date }) => (date && !empty(date) ? [date] : []));
  const toMilliseconds = (date: string) => parseInstanceDate(KIV, date).getTime();
  const [earliest] = dates.sort((first, second) => toMilliseconds(first) - toMilliseconds(second));
  return [start, end, earliest, created].find((date) => !empty(date)) ?? "";
}

function formatDateWithMonthName(KIV: Kiv, date: string): string {
  if (!date) return "";
  const { dayNum, monthAbbr, year } = getDayParts(KIV, date);
  return `${dayNum} ${monthAbbr} ${year}`;
}

const toText = (value: unknown) => (empty(value) ? "" : String(value));

function toEpisode(KIV: Kiv, episode: EpisodeFields): Episode {
  const { episodeid, created, category, category_description, description, downloads } = episode;
  const start = getEpisodeDate(KIV, episode);
  return {
    episodeid,
    created,
    category,
    category_description,
    start,
    start_day_month_year: toText(episode.start_day_month_year) || formatDateWithMonthName(KIV, start),
    title: toText(description?.title),
    typologyTitle: toText(description?.typologyTitle),
    activityTitle: toText(description?.activityTitle),
    resourceName: toText(description?.resourceName),
    tags: splitTags(episode.tags),
    downloads: downloads ?? [],
  };
}

/** Prepares the platform's episodes for display, newest first. */
export const toSortedEpisodes = (KIV: Kiv, episodes: EpisodeFields[]): Episode[] =>
  sortEpisodes(
    KIV,
    episodes.map((episode) => toEpisode(KIV, episode)),
  );

/** Returns the medical field and the service. Returns an empty text if the episode has no medical field. */
export const getServiceTitle = (episode: Episode): string => (episode.typologyTitle ? getServiceName(episode) : "");

const EMAIL_CATEGORY = "4";

export const getEpisodeTitle = (episode: Episode): string =>
  (String(episode.category) === EMAIL_CATEGORY ? episode.resourceName : getServiceTitle(episode) || episode.title) ||
  getFirstDocumentName(episode.downloads);

/** An episode without tags belongs to every tag. */
export const isListedUnderTag = ({ tags }: Episode, tag: string): boolean => tags.length === 0 || tags.includes(tag);
