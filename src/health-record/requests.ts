import { entriesOf, type Id, itemsOf, type ListReturn, type ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Outcome } from "../core/page/outcome.ts";
import { explainException } from "../core/requests/answer-check.ts";
import type { RequestData } from "../core/requests/request-types.ts";
import { certain, NO_ANSWER } from "../core/requests/requests.ts";
import { t } from "../phrases/translator.ts";
import { accepted } from "../records/accepted-answer.ts";
import { withOwnPayment } from "../records/own-payment.ts";
import { isPaymentMade } from "../records/reservation-status.ts";
import { takeProviderEnd } from "../services/late-payment.ts";
import { paymentKey } from "../services/payments-under-way.ts";
import { type SharedDocument, share } from "../services/sharing.ts";
import { followAppWideRefusal } from "../shell/refusals.ts";
import { empty } from "../utilities/emptiness.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import { Pollinger } from "../utilities/poller.ts";
import { nextAccessStep, readAccess } from "./access.ts";
import type { DossierDocumentFields } from "./document.ts";
import type { EpisodeFields } from "./episode.ts";
import type { DocumentSharing } from "./sharing.ts";

const downloads = (id: Id, rest = "") => `downloads/${pathSegment(id)}${rest}`;

/** What the clinic's system does not know is missing, or null. */
const known = <Fields extends object>(record: Fields): Fields =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== null)) as Fields;

/** A file without a type is known by the end of its name. */
function readDocument(document: DossierDocumentFields): DossierDocumentFields {
  const { type, ...others } = known(document);
  return { ...others, type: type || /\.(\w+)$/.exec(others.filename ?? "")?.[1] };
}

const readEpisode = (KIV: Kiv, episode: EpisodeFields): EpisodeFields => ({
  ...known(episode),
  downloads: entriesOf(episode.downloads).map((document) => {
    const key = paymentKey("document", document.downloadid);
    takeProviderEnd(KIV, key);
    const found = readDocument(document);
    return withOwnPayment(KIV, key, found, !isPaymentMade(found));
  }),
});

const readAnswer = (answer: ResponseEnvelope<DossierDocumentFields>): ResponseEnvelope<DossierDocumentFields> =>
  answer?.return ? { ...answer, return: readDocument(answer.return) } : answer;

type EpisodesOutcome =
  | { state: "ready"; episodes: EpisodeFields[] }
  /** The platform knows no confirmed code of this session. */
  | { state: "code" }
  /** The person can try again; without a `msg` they have been led elsewhere. */
  | { state: "failed"; msg?: string };

/** The whole answer, whatever it says. `forceSync` asks the clinic's own system for new documents first. */
export const fetchEpisodesRequest = (
  KIV: Kiv,
  userid: Id,
  query: { forceSync?: 0 | 1; nocache?: 1 } = {},
  loading = false,
  background = false,
): Promise<ResponseEnvelope<ListReturn<EpisodeFields>>> =>
  KIV.ajaxRest({
    searchPath: "episodes",
    querystring: { userid, ...query },
    ajax: { options: { method: "GET" } },
    bypassCheckResponse: true,
    loading: { enabled: loading },
    background,
  });

/** What an answer about episodes means; a session that has ended leads to the sign-in from here. */
export function readEpisodes(KIV: Kiv, answer: ResponseEnvelope<ListReturn<EpisodeFields>>): EpisodesOutcome {
  if (answer.exception === "VELQUIN_DOSSIER_OTP_NOT_VERIFIED") return { state: "code" };
  if (followAppWideRefusal(KIV, answer)) return { state: "failed" };
  if (answer.result === "EXCEPTION") return { state: "failed", msg: explainException(KIV, answer) };
  if (answer.result !== "OK") return { state: "failed", msg: answer.msg };
  return { state: "ready", episodes: itemsOf(answer.return).map((episode) => readEpisode(KIV, episode)) };
}

/**
 * The episodes of an open record as they are now, for whoever looks at it again. Nothing where they cannot be had, or
 * where the record's protection would ask first.
 */
export async function rereadEpisodes(KIV: Kiv, userid: Id): Promise<EpisodeFields[] | undefined> {
  if (!KIV.isLoggedIn() || nextAccessStep(readAccess(KIV, userid))) return undefined;
  const answer = await fetchEpisodesRequest(KIV, userid, { nocache: 1 }, false, true);
  const outcome = answer.result === "OK" ? readEpisodes(KIV, answer) : undefined;
  return outcome?.state === "ready" ? outcome.episodes : undefined;
}

/** A single document. In the background nobody is told of a failure. */
export const getDownload = (
  KIV: Kiv,
  downloadid: Id,
  userid: Id,
  background = false,
): Promise<ResponseEnvelope<DossierDocumentFields>> =>
  KIV.ajaxRest<DossierDocumentFields>({
    searchPath: downloads(downloadid),
    querystring: { userid },
    ajax: { options: { method: "GET" } },
    background,
  }).then(readAnswer);

/** Asks the clinic to make a document. Rejects with a refusal. */
export const sendOnDemandDocumentRequest = async (
  KIV: Kiv,
  episodeid: Id,
  downloadid: Id,
  userid: Id,
  outcome: Outcome,
): Promise<true> => {
  const answer = await KIV.ajaxRest({
    searchPath: `episodes/${pathSegment(episodeid)}/${downloads(downloadid, "/_request")}`,
    querystring: { userid },
    ajax: { options: { method: "POST" }, data: {} },
    ...certain,
    outcome,
  });
  if (answer.exception === NO_ANSWER) {
    // The clinic may have heard it all the same.
    const known = await getDownload(KIV, downloadid, userid, true);
    if (!empty(known.return?.demanded)) return true;
  }
  await accepted(Promise.resolve(answer));
  return true;
};

const CONTENT_INTERVAL = 15_000;
const CONTENT_LIMIT = 60_000;

/**
 * Has the clinic's own system send a document's content, and waits for it. Rejects when it does not come in time;
 * `halt` ends the checks, for a page that is left.
 */
export function fetchDocumentContent(KIV: Kiv, document: DossierDocumentFields, userid: Id) {
  KIV.ajaxRest({
    searchPath: downloads(document.downloadid, "/_retrieve"),
    querystring: { userid },
    ajax: { options: { method: "POST" }, data: { episodeid: document.episodeid } },
    background: true,
  });
  const poller = Pollinger({
    pollingFunction: () => getDownload(KIV, document.downloadid, userid, true),
    stopFunction: (answer) => Boolean(answer.return?.url),
    timeout: CONTENT_INTERVAL,
    maxExecutionTime: CONTENT_LIMIT,
    stopOnWindowsChange: true,
  });
  return { content: poller.run(), halt: poller.halt };
}

/** The recipient of a shared document needs no session. Resolves with every answer, also a refusal. */
export const validateDocument = (
  KIV: Kiv,
  downloadid: Id,
  download_sharingid: Id,
  passcode = "",
): Promise<ResponseEnvelope<DossierDocumentFields>> =>
  KIV.ajaxRest<DossierDocumentFields>(
    {
      searchPath: downloads(downloadid, "/shares/_validate"),
      ajax: { options: { method: "POST" }, data: { download_sharingid, passcode } satisfies RequestData },
      bypassCheckResponse: true,
      handlesNoAnswer: true,
      loading: { enabled: true },
    },
    false,
  ).then(readAnswer);

async function searchShares(KIV: Kiv, downloadid: Id, userid: Id): Promise<DocumentSharing[] | undefined> {
  const answer = await KIV.ajaxRest<ListReturn<DocumentSharing>>({
    searchPath: downloads(downloadid, "/shares"),
    querystring: { userid },
    ajax: { options: { method: "GET" } },
    background: true,
  });
  return answer.result === "OK" ? itemsOf(answer.return) : undefined;
}

/** Nobody is told of a failure: the document itself stands on the page. */
export const fetchShares = async (KIV: Kiv, downloadid: Id, userid: Id): Promise<DocumentSharing[]> =>
  (await searchShares(KIV, downloadid, userid)) ?? [];

export interface ShareAnswer extends ResponseEnvelope {
  download_sharing_link?: string;
}

/**
 * Makes the shares of a document for as long as a form is open. When the answer to a mail is lost, the list of shares
 * says whether it went out, so that nobody is sent the same document twice.
 */
export function documentSharer(KIV: Kiv, downloadid: Id, userid: Id) {
  const search = () => searchShares(KIV, downloadid, userid);
  const before = search();
  return async (data: SharedDocument, loading: boolean, outcome: Outcome): Promise<ShareAnswer | undefined> => {
    const answer = await share.shareWithEmail(KIV, data, userid, loading, outcome);
    if (answer?.exception !== NO_ANSWER || !data.email) return answer;
    const [known, now] = await Promise.all([before, search()]);
    const mails = (shares: DocumentSharing[]) => shares.filter(({ email }) => email === data.email).length;
    if (!known || !now) return { ...answer, msg: t("Kiv Message Unknown") };
    const isSent = mails(now) > mails(known);
    return isSent ? { result: "OK", msg: t("Your request was processed successfully.") } : answer;
  };
}
