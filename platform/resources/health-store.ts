/*
 * Turns the health episodes and documents of a clinic into the records that are sent out, and
 * decides for each document whether it can be opened. episodeRecord nests the result of
 * documentRecord for every document of the episode, and documentRecord asks hasContent, isOpenable
 * and the bills about its state. These answers are worked out anew on each call from the clinic's
 * clock and bills, so a payment or the passing of time shows in the next record without any update
 * here.
 */
import {
  documentKinds,
  episodeKinds,
  type HealthDocument,
  type HealthEpisode,
  healthRecords,
} from "../demo/health-records.ts";
import type { Clinic } from "../kernel/clinic.ts";
import type { Fields } from "../kernel/fields.ts";
import { inItsManner } from "../kernel/manner.ts";
import { DAY, dateNames, timeText, wallSeconds } from "../kernel/time.ts";
import { documents as bills } from "../providers/bills.ts";

const processingHours = 48;

/**
 * Gives back the episode along with the document, since documentRecord needs both. Only the
 * downloadid is compared, not the userid of the episode.
 */
export const findHealthDocument = (clinic: Clinic, downloadid: string) => {
  for (const episode of healthRecords(clinic)) {
    const document = episode.documents.find((one) => one.downloadid === downloadid);
    if (document) return { episode, document };
  }
  return undefined;
};

/** Whether the platform has the file by now. */
export const hasContent = (clinic: Clinic, { fetchTime, fetchedSince }: HealthDocument): boolean =>
  fetchTime === undefined || (fetchedSince !== undefined && fetchedSince + fetchTime <= clinic.unix());

/**
 * A document without a bill counts as unpaid: Number(undefined) is NaN, which is not in the list.
 * Number() also lets a status of "2" match like 2.
 */
const isPaid = (clinic: Clinic, { downloadid }: HealthDocument) =>
  [2, 5].includes(Number(bills(clinic).get(downloadid)?.payment_status));

/**
 * This is independent of hasContent. A ready document whose fetchTime has not passed yet is
 * openable, but its record still has an empty url.
 */
export const isOpenable = (clinic: Clinic, document: HealthDocument): boolean =>
  document.state === "ready" || (document.state === "toPay" && isPaid(clinic, document));

const dayAgo = (clinic: Clinic, days: number) => clinic.date(clinic.wall() - days * DAY);

const inItsRecordsManner = inItsManner({
  flags: "",
  optional:
    "category category_description tags name areaTitle price duration downloads type filename url date demanded payment_status payment_info",
});

export const documentRecord = (clinic: Clinic, episode: HealthEpisode, document: HealthDocument): Fields => {
  // Only a document in the state "toPay" gets its bill looked up. Its payment_required stays 1
  // after the payment, because it depends on the bill being there, while is_downloadable changes
  // from 0 to 1.
  const bill = document.state === "toPay" ? bills(clinic).get(document.downloadid) : undefined;
  const { demanded } = document;
  // The stored value is in Unix seconds and Date takes milliseconds, hence the factor 1000.
  // Without a value the record gets an empty text.
  const demandedAt = demanded && wallSeconds(new Date(demanded * 1000), String(clinic.settings.timeZone));
  return inItsRecordsManner(document.downloadid, {
    downloadid: document.downloadid,
    episodeid: episode.episodeid,
    userid: episode.userid,
    type: episode.isOfNoKind ? "" : document.type,
    filename: document.filename,
    url: hasContent(clinic, document) ? `content/${document.downloadid}` : "",
    category: episode.isOfNoKind ? "" : String(document.category),
    category_description: episode.isOfNoKind ? "" : documentKinds[document.category],
    description: { title: document.title, notes: document.notes },
    created: dayAgo(clinic, document.age),
    date: null,
    downloads: String(document.downloads),
    expired: document.state === "expired" ? 1 : 0,
    is_downloadable: isOpenable(clinic, document) ? 1 : 0,
    ondemand: document.state === "onRequest" ? 1 : 0,
    demanded: demandedAt ? `${clinic.date(demandedAt)} ${timeText(demandedAt)}` : "",
    max_processing_hours: processingHours,
    payment_required: bill ? 1 : 0,
    price: bill?.price ?? "",
    payment_status: bill?.payment_status ?? null,
    payment_info: bill?.payment_timestamp
      ? JSON.stringify({ [`PAY-${bill.id}`]: { timestamp: bill.payment_timestamp } })
      : "",
  });
};

export const episodeRecord = (clinic: Clinic, episode: HealthEpisode, lang: string): Fields => {
  const start = clinic.wall() - episode.age * DAY;
  const names = dateNames(start, lang);
  // Wall seconds already contain the clinic's local time, so the day is read as UTC. getDate would
  // shift it by the time zone of the server.
  const day = new Date(start * 1000).getUTCDate();
  const { title, typologyTitle, activityTitle, resourceName, areaTitle, price, duration, notes } = episode;
  return inItsRecordsManner(episode.episodeid, {
    episodeid: episode.episodeid,
    start: clinic.date(start),
    start_year: String(names.start_date_year),
    start_day_month_year: `${day} ${names.start_date_month} ${names.start_date_year}`,
    start_day_month_abbr: `${day} ${names.start_date_month_abbr}`,
    end: clinic.date(start),
    created: clinic.date(start),
    category: episode.isOfNoKind ? "" : String(episode.category),
    category_description: episode.isOfNoKind ? "" : episodeKinds[episode.category],
    tags: episode.tags.join(", "),
    description: { title, typologyTitle, activityTitle, resourceName, areaTitle, price, duration, notes },
    name: resourceName,
    areaTitle,
    price,
    duration,
    downloads: episode.documents.length
      ? episode.documents.map((document) => documentRecord(clinic, episode, document))
      : "",
  });
};
