/*
 * Turns health episodes and their documents into the records that the endpoints return. An
 * episode's record contains a record for each of its documents, built by the same method that
 * serves single documents. Whether a document can be opened depends on its state and its bill,
 * while its `url` depends on the file transfer. Both are worked out from the current data and
 * clock on each call, so no job has to update a document when a transfer ends.
 */
import {
  documentCategoryTextKeys,
  episodeCategoryTextKeys,
  type HealthDocument,
  type HealthEpisode,
  healthEpisodes,
} from "../demo/health-records.ts";
import type { Clinic } from "../kernel/clinic.ts";
import type { Fields } from "../kernel/fields.ts";
import { defineRecordVariation } from "../kernel/response-variants.ts";
import { DAY_SECONDS, formatTime, getDateNameFields, toWallSeconds } from "../kernel/time.ts";
import { documentBills } from "../providers/bills.ts";

const MAX_PROCESSING_HOURS = 48;

/**
 * Also returns the episode, because a document's record takes its `episodeid`, `userid` and
 * category rule from there. Gives undefined for an unknown id.
 */
export const findHealthDocument = (clinic: Clinic, downloadid: string) => {
  for (const episode of healthEpisodes(clinic)) {
    const document = episode.documents.find((document) => document.downloadid === downloadid);
    if (document) return { episode, document };
  }
  return undefined;
};

/**
 * Returns whether the clinic's own system has sent the file to the platform. Always true for files without
 * `fetchSeconds`, which need no transfer.
 */
export const isFileOnPlatform = (clinic: Clinic, { fetchSeconds, fetchStarted }: HealthDocument): boolean =>
  fetchSeconds === undefined || (fetchStarted !== undefined && fetchStarted + fetchSeconds <= clinic.unixSeconds());

/**
 * Only the payment statuses 2 and 5 count as paid. A document without a bill gives `NaN`, which is
 * not in the list, so it counts as unpaid.
 */
const isDocumentPaid = (clinic: Clinic, { downloadid }: HealthDocument) =>
  [2, 5].includes(Number(documentBills(clinic).get(downloadid)?.payment_status));

/**
 * A document in any other state, such as `onRequest` or `expired`, stays closed whatever its bill
 * says.
 */
export const canOpenDocument = (clinic: Clinic, document: HealthDocument): boolean =>
  document.state === "ready" || (document.state === "toPay" && isDocumentPaid(clinic, document));

/**
 * Ages are counted back from the clinic's present day, so with an age of 3 a document seen on 10
 * June is dated 7 June.
 */
const formatDateDaysAgo = (clinic: Clinic, days: number) => clinic.date(clinic.wallSeconds() - days * DAY_SECONDS);

/**
 * One list serves both kinds of record: `tags` and `duration` occur only in episodes, `filename`
 * and `url` only in documents.
 */
const varyHealthFieldForms = defineRecordVariation({
  flags: "",
  optional:
    "category category_description tags name areaTitle price duration downloads type filename url date demanded payment_status payment_info",
});

/**
 * `url` and `is_downloadable` are independent: a ready document has an empty `url` until its file
 * has arrived. With `fetchStarted` 1000 and `fetchSeconds` 20, the `url` appears at second 1020.
 */
export const createDocumentRecord = (clinic: Clinic, episode: HealthEpisode, document: HealthDocument): Fields => {
  // Other states get no bill, which leaves `payment_required` at 0 and the price empty.
  const bill = document.state === "toPay" ? documentBills(clinic).get(document.downloadid) : undefined;
  const { demanded } = document;
  // `demanded` is in Unix seconds, hence the factor 1000 for `Date`. It becomes the clinic's local
  // time before it is formatted, and stays undefined if nobody has asked for the document.
  const requestedWall = demanded && toWallSeconds(new Date(demanded * 1000), String(clinic.settings.timeZone));
  return varyHealthFieldForms(document.downloadid, {
    downloadid: document.downloadid,
    episodeid: episode.episodeid,
    userid: episode.userid,
    type: episode.hasNoCategory ? "" : document.type,
    filename: document.filename,
    url: isFileOnPlatform(clinic, document) ? `content/${document.downloadid}` : "",
    category: episode.hasNoCategory ? "" : String(document.category),
    category_description: episode.hasNoCategory ? "" : documentCategoryTextKeys[document.category],
    description: { title: document.title, notes: document.notes },
    created: formatDateDaysAgo(clinic, document.ageInDays),
    date: null,
    downloads: String(document.downloads),
    expired: document.state === "expired" ? 1 : 0,
    is_downloadable: canOpenDocument(clinic, document) ? 1 : 0,
    ondemand: document.state === "onRequest" ? 1 : 0,
    demanded: requestedWall ? `${clinic.date(requestedWall)} ${formatTime(requestedWall)}` : "",
    max_processing_hours: MAX_PROCESSING_HOURS,
    payment_required: bill ? 1 : 0,
    price: bill?.price ?? "",
    payment_status: bill?.payment_status ?? null,
    payment_info: bill?.payment_timestamp
      ? JSON.stringify({ [`PAY-${bill.id}`]: { timestamp: bill.payment_timestamp } })
      : "",
  });
};

export const createEpisodeRecord = (clinic: Clinic, episode: HealthEpisode, lang: string): Fields => {
  const start = clinic.wallSeconds() - episode.ageInDays * DAY_SECONDS;
  const dateNameFields = getDateNameFields(start, lang);
  // Wall seconds hold local time as if it were UTC, so the day must be read with `getUTCDate`.
  // `getDate` would shift it by the server's time zone.
  const day = new Date(start * 1000).getUTCDate();
  const { title, typologyTitle, activityTitle, resourceName, areaTitle, price, duration, notes } = episode;
  // `start`, `end` and `created` share one day, as an episode knows only its age. `downloads` is
  // an empty text, not an empty list, if there are no documents.
  return varyHealthFieldForms(episode.episodeid, {
    episodeid: episode.episodeid,
    start: clinic.date(start),
    start_year: String(dateNameFields.start_date_year),
    start_day_month_year: `${day} ${dateNameFields.start_date_month} ${dateNameFields.start_date_year}`,
    start_day_month_abbr: `${day} ${dateNameFields.start_date_month_abbr}`,
    end: clinic.date(start),
    created: clinic.date(start),
    category: episode.hasNoCategory ? "" : String(episode.category),
    category_description: episode.hasNoCategory ? "" : episodeCategoryTextKeys[episode.category],
    tags: episode.tags.join(", "),
    description: { title, typologyTitle, activityTitle, resourceName, areaTitle, price, duration, notes },
    name: resourceName,
    areaTitle,
    price,
    duration,
    downloads: episode.documents.length
      ? episode.documents.map((document) => createDocumentRecord(clinic, episode, document))
      : "",
  });
};
