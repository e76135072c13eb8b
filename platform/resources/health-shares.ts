/*
 * Lets a user share one health document with somebody who has no account. Creating a share stores
 * it in the clinic's state with an id and a token. The recipient's app then validates the id, with
 * the passcode if there is one, which sets `last_access`. Only after that does the token release
 * the file, and a one-time share releases it once. Expiry is checked both at validation and at the
 * download.
 */
import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { isFlagOn, toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { DAY_SECONDS, formatTime, getStartOfDay, toUnixSeconds } from "../kernel/time.ts";
import { canOpenDocument, createDocumentRecord, findHealthDocument } from "./episode-record.ts";
import { requireHealthDocument } from "./health-record.ts";

interface DocumentShare {
  /**
   * Used to validate the share, while `token` fetches the file. The link contains both.
   */
  download_sharingid: string;
  downloadid: string;
  /**
   * Token in the recipient's link. It opens the file only after the app has validated the share, with the passcode if
   * the share has one.
   */
  token: string;
  /**
   * Empty if the user asked for a link instead of an email.
   */
  email: string;
  /**
   * Empty if the share needs no passcode.
   */
  passcode: string;
  onetime: boolean;
  created: number;
  /**
   * Unix seconds from which the share is expired, or null if it does not expire.
   */
  expiration: number | null;
  /**
   * Unix seconds of the last successful validation. While it is null, the token opens nothing.
   */
  last_access: number | null;
  /** Whether the recipient has received the file. A one-time share then sends it no more. */
  isFileSent: boolean;
  /**
   * Counts over the whole life of the share. A right passcode does not set it back to 0.
   */
  wrongPasscodes: number;
}

const MAX_WRONG_PASSCODES = 3;

/**
 * The defaults describe a demo share that was made two days ago. `otherFields` is spread last, so
 * a real share replaces the document, token and time.
 */
const createDocumentShare = (clinic: Clinic, id: string, otherFields: Partial<DocumentShare> = {}): DocumentShare => ({
  download_sharingid: id,
  downloadid: "9201",
  token: `demo-share-${id}`,
  email: "doctor@elsewhere.example",
  passcode: "",
  onetime: false,
  created: clinic.unixSeconds() - 2 * DAY_SECONDS,
  expiration: null,
  last_access: null,
  isFileSent: false,
  wrongPasscodes: 0,
  ...otherFields,
});

/**
 * Covers the main cases: a plain link, a passcode, a share that expired yesterday and a one-time
 * share.
 */
const shares = defineClinicState((clinic): DocumentShare[] => [
  createDocumentShare(clinic, "7001", { email: "" }),
  createDocumentShare(clinic, "7002", { passcode: "4821" }),
  createDocumentShare(clinic, "7003", {
    email: "aunt@elsewhere.example",
    expiration: clinic.unixSeconds() - DAY_SECONDS,
  }),
  createDocumentShare(clinic, "7004", { downloadid: "9205", onetime: true }),
]);

/**
 * Decides whether a share may be validated. A one-time share is used up by its first validation,
 * so the download cannot use this check: `last_access` is already set by then, and the file would
 * never be sent. It looks at `isFileSent` instead.
 */
const isShareInvalid = (clinic: Clinic, { expiration, onetime, last_access, wrongPasscodes }: DocumentShare) =>
  wrongPasscodes >= MAX_WRONG_PASSCODES ||
  (onetime && last_access !== null) ||
  (expiration !== null && expiration <= clinic.unixSeconds());

/**
 * Returns the shared document whose file is sent for the token in the recipient's link. Returns undefined until the app
 * has validated the share, after the share has expired, and if a one-time share has already sent the file.
 */
export const takeSharedDocument = (clinic: Clinic, token: string) => {
  const share = shares(clinic).find((share) => share.token === token);
  if (!share?.last_access) return undefined;
  // Checked again because the share can expire between validation and download.
  const isExpired = share.expiration !== null && share.expiration <= clinic.unixSeconds();
  if (isExpired || (share.onetime && share.isFileSent)) return undefined;
  share.isFileSent = true;
  return findHealthDocument(clinic, share.downloadid);
};

/**
 * The path contains `dsp` for a share with a passcode and `shares` for one without, so the app can
 * tell them apart before it validates.
 */
const createDocumentShareUrl = (clinic: Clinic, { downloadid, download_sharingid, passcode, token }: DocumentShare) =>
  `http://${clinic.host}/kiv/index.php?dbName=${clinic.dbName}&token=${token}#dossier/sharedDocuments/${downloadid}/${passcode ? "dsp" : "shares"}/${download_sharingid}`;

export const healthShareEndpoints: Endpoint[] = [
  rest("GET", "downloads/:id/shares", "signedIn", { accepts: "userid" }, (call) => {
    const { clinic } = call;
    const { downloadid } = requireHealthDocument(call).document;
    const documentShares = shares(clinic).filter((share) => share.downloadid === downloadid);
    return ok({
      results: documentShares.map((share) => {
        // Moves the stored Unix time to local time by its age: a share made 7200 seconds ago is
        // shown two hours before the clinic's present local time.
        const createdWall = clinic.wallSeconds() - (clinic.unixSeconds() - share.created);
        return {
          email: share.email,
          onetime: share.onetime ? 1 : 0,
          last_access: share.last_access,
          expiration_timestamp: share.expiration,
          created_timestamp: share.created,
          created: `${clinic.date(createdWall)} ${formatTime(createdWall)}`,
          passcode_attempts: share.wrongPasscodes,
        };
      }),
    });
  }),

  rest(
    "POST",
    "downloads/:id/shares",
    "signedIn",
    { query: "userid", accepts: "id passcode onetime expiration email note return_link" },
    (call) => {
      const { clinic, data } = call;
      const { document } = requireHealthDocument(call);
      const [passcode, email, expirationText] = [data.passcode, data.email, data.expiration].map((field) =>
        toText(field).trim(),
      );
      if (!canOpenDocument(clinic, document)) throw refusal("This document cannot be shared.");
      // An empty passcode passes and means that none is needed. Five digits are refused.
      if (passcode && !/^(\d{4}|\d{6})$/.test(passcode)) throw refusal("The passcode needs 4 or 6 digits.");
      const isLink = isFlagOn(data.return_link);
      if (!isLink && !/^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(email ?? "")) throw refusal("Please check the email address.");
      const lastDay = expirationText ? clinic.parseDate(expirationText) : undefined;
      // Today is still allowed, because the share lasts until the end of the chosen day.
      if (expirationText && (lastDay === undefined || lastDay < getStartOfDay(clinic.wallSeconds()))) {
        throw refusal("Please choose a day to come.");
      }
      // The expiry is the last second of the chosen day in the clinic's time zone. For 10 June at
      // UTC+2, the next local midnight is 22:00 UTC on 10 June, and one second less gives 21:59:59
      // UTC.
      const share = createDocumentShare(clinic, clinic.newId(), {
        downloadid: document.downloadid,
        token: clinic.newSecret(),
        email: isLink ? "" : email,
        passcode,
        onetime: isFlagOn(data.onetime),
        created: clinic.unixSeconds(),
        expiration:
          lastDay === undefined ? null : toUnixSeconds(lastDay + DAY_SECONDS, toText(clinic.settings.timeZone)) - 1,
      });
      shares(clinic).push(share);
      return isLink
        ? ok(undefined, { msg: "Your link is ready.", download_sharing_link: createDocumentShareUrl(clinic, share) })
        : ok(undefined, { msg: `We have sent the document to ${email}.` });
    },
  ),

  rest(
    "POST",
    "downloads/:id/shares/_validate",
    "unchecked",
    { accepts: "download_sharingid passcode" },
    ({ clinic, data, path }) => {
      // The share's id must belong to the document in the path, so an id cannot be used with
      // another document.
      const share = shares(clinic).find(
        (share) => share.download_sharingid === toText(data.download_sharingid) && share.downloadid === path.id,
      );
      const match = share && findHealthDocument(clinic, share.downloadid);
      if (!match) throw refusal("We could not find this document. Please ask for a new link.");
      // Comes before the passcode check, so that after three wrong passcodes even the right one is
      // refused.
      if (isShareInvalid(clinic, share)) {
        throw refusal(
          "This link has expired. Please ask the person who sent it for a new one.",
          "VELQUIN_DOWNLOAD_SHARING_EXPIRED",
        );
      }
      if (share.passcode && toText(data.passcode) !== share.passcode) {
        share.wrongPasscodes += 1;
        // The first two wrong passcodes allow another try. The third reaches the limit and is
        // answered with the code for an expired share.
        throw share.wrongPasscodes < MAX_WRONG_PASSCODES
          ? refusal("This passcode is not right.")
          : refusal("The passcode was wrong too often. Please ask for a new link.", "VELQUIN_DOWNLOAD_SHARING_EXPIRED");
      }
      // Set only after all checks, because this releases the file for the token and uses up a
      // one-time share.
      share.last_access = clinic.unixSeconds();
      const { episode, document } = match;
      const record = createDocumentRecord(clinic, episode, document);
      // These two fields follow the record and so replace its own values, such as a `url` that is
      // still empty.
      return ok({ ...record, url: `content/${document.downloadid}`, is_downloadable: 1 });
    },
  ),
];
