import { ok, refusal } from "../kernel/answers.ts";
import { type Clinic, perClinic } from "../kernel/clinic.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { flag, text } from "../kernel/fields.ts";
import { DAY, momentOf, startOfDay, timeText } from "../kernel/time.ts";
import { namedDocument } from "./health-record.ts";
import { documentRecord, findHealthDocument, isOpenable } from "./health-store.ts";

interface Share {
  download_sharingid: string;
  downloadid: string;
  /** In the recipient's link; it opens the file once the share has been validated. */
  token: string;
  email: string;
  passcode: string;
  onetime: boolean;
  created: number;
  expiration: number | null;
  last_access: number | null;
  wrongPasscodes: number;
}

const most = 3;

const demoShare = (clinic: Clinic, id: string, more: Partial<Share> = {}): Share => ({
  download_sharingid: id,
  downloadid: "9201",
  token: `demo-share-${id}`,
  email: "doctor@elsewhere.example",
  passcode: "",
  onetime: false,
  created: clinic.unix() - 2 * DAY,
  expiration: null,
  last_access: null,
  wrongPasscodes: 0,
  ...more,
});

const shares = perClinic((clinic): Share[] => [
  demoShare(clinic, "7001", { email: "" }),
  demoShare(clinic, "7002", { passcode: "4821" }),
  demoShare(clinic, "7003", { email: "aunt@elsewhere.example", expiration: clinic.unix() - DAY }),
]);

const isOver = (clinic: Clinic, { expiration, onetime, last_access, wrongPasscodes }: Share) =>
  wrongPasscodes >= most || (onetime && last_access !== null) || (expiration !== null && expiration <= clinic.unix());

/** The document that a recipient's token opens: only after the share was validated, and until it ends. */
export const sharedDocument = (clinic: Clinic, token: string) => {
  const share = shares(clinic).find((one) => one.token === token);
  if (!share?.last_access) return undefined;
  const hasEnded = share.expiration !== null && share.expiration <= clinic.unix();
  return hasEnded ? undefined : findHealthDocument(clinic, share.downloadid);
};

const recipientAddress = (clinic: Clinic, { downloadid, download_sharingid, passcode, token }: Share) =>
  `http://${clinic.host}/kiv/index.php?dbName=${clinic.dbName}&token=${token}#dossier/sharedDocuments/${downloadid}/${passcode ? "dsp" : "shares"}/${download_sharingid}`;

export const healthShares: Endpoint[] = [
  rest("GET", "downloads/:id/shares", "signedIn", { accepts: "userid" }, (call) => {
    const { clinic } = call;
    const { downloadid } = namedDocument(call).document;
    const own = shares(clinic).filter((share) => share.downloadid === downloadid);
    return ok({
      results: own.map((share) => {
        const wall = clinic.wall() - (clinic.unix() - share.created);
        return {
          email: share.email,
          onetime: share.onetime ? 1 : 0,
          last_access: share.last_access,
          expiration_timestamp: share.expiration,
          created_timestamp: share.created,
          created: `${clinic.date(wall)} ${timeText(wall)}`,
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
      const { document } = namedDocument(call);
      const [passcode, email, until] = [data.passcode, data.email, data.expiration].map((field) => text(field).trim());
      if (!isOpenable(clinic, document)) throw refusal("This document cannot be shared.");
      if (passcode && !/^(\d{4}|\d{6})$/.test(passcode)) throw refusal("The passcode needs 4 or 6 digits.");
      const isLink = flag(data.return_link);
      if (!isLink && !/^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(email ?? "")) throw refusal("Please check the email address.");
      const lastDay = until ? clinic.parseDate(until) : undefined;
      if (until && (lastDay === undefined || lastDay < startOfDay(clinic.wall()))) {
        throw refusal("Please choose a day to come.");
      }
      const share = demoShare(clinic, clinic.newId(), {
        downloadid: document.downloadid,
        token: clinic.newSecret(),
        email: isLink ? "" : email,
        passcode,
        onetime: flag(data.onetime),
        created: clinic.unix(),
        expiration: lastDay === undefined ? null : momentOf(lastDay + DAY, text(clinic.settings.timeZone)) - 1,
      });
      shares(clinic).push(share);
      return isLink
        ? ok(undefined, { msg: "Your link is ready.", download_sharing_link: recipientAddress(clinic, share) })
        : ok(undefined, { msg: `We have sent the document to ${email}.` });
    },
  ),

  rest(
    "POST",
    "downloads/:id/shares/_validate",
    "unchecked",
    { accepts: "download_sharingid passcode" },
    ({ clinic, data, path }) => {
      const share = shares(clinic).find(
        (one) => one.download_sharingid === text(data.download_sharingid) && one.downloadid === path.id,
      );
      const known = share && findHealthDocument(clinic, share.downloadid);
      if (!known) throw refusal("We could not find this document. Please ask for a new link.");
      if (isOver(clinic, share)) {
        throw refusal(
          "This link has expired. Please ask the person who sent it for a new one.",
          "VELQUIN_DOWNLOAD_SHARING_EXPIRED",
        );
      }
      if (share.passcode && text(data.passcode) !== share.passcode) {
        share.wrongPasscodes += 1;
        throw share.wrongPasscodes < most
          ? refusal("This passcode is not right.")
          : refusal("The passcode was wrong too often. Please ask for a new link.", "VELQUIN_DOWNLOAD_SHARING_EXPIRED");
      }
      share.last_access = clinic.unix();
      const { episode, document } = known;
      const record = documentRecord(clinic, episode, document);
      return ok({ ...record, url: `content/${document.downloadid}`, is_downloadable: 1 });
    },
  ),
];
