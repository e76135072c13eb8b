import type { Kiv } from "../core/kiv.ts";
import type { RequestContext } from "../core/page/request-context.ts";
import {
  getNestedItems,
  getResponseItems,
  type Id,
  type ResponseEnvelope,
  type ResponseList,
} from "../core/platform-data.ts";
import type { RequestData } from "../core/requests/request-types.ts";
import { ALWAYS_SETTLE_OPTIONS, NO_RESPONSE_EXCEPTION } from "../core/requests/requests.ts";
import { getExceptionMessage } from "../core/requests/response-check.ts";
import { applyPendingPayment } from "../records/apply-pending-payment.ts";
import { isPaymentSubmittedOrReceived } from "../records/reservation-status.ts";
import { requireOkResponse } from "../records/response-result.ts";
import { savePaymentResultFromUrl } from "../services/payment-result.ts";
import { buildPaymentKey } from "../services/pending-payments.ts";
import { type DocumentShareData, share } from "../services/sharing.ts";
import { handleAppWideError } from "../shell/response-errors.ts";
import { t } from "../translations/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import { Pollinger } from "../utilities/poller.ts";
import { getHealthRecordAccessState, getNextAccessStep } from "./access.ts";
import type { DossierDocumentFields } from "./document.ts";
import type { DocumentSharing } from "./document-shares.ts";
import type { EpisodeFields } from "./episode.ts";

const getDownloadPath = (id: Id, rest = "") => `downloads/${encodePathSegment(id)}${rest}`;

/**
 * Removes null values, because the clinic's system may send an unknown value as null or leave it out. Callers then only
 * have to handle missing values.
 */
const omitNullFields = <Fields extends object>(record: Fields): Fields =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== null)) as Fields;

/** If the type is missing, uses the extension of the file name. */
function parseDocument(document: DossierDocumentFields): DossierDocumentFields {
  const { type, ...others } = omitNullFields(document);
  return { ...others, type: type || /\.(\w+)$/.exec(others.filename ?? "")?.[1] };
}

const parseEpisodeAndApplyPayments = (KIV: Kiv, episode: EpisodeFields): EpisodeFields => ({
  ...omitNullFields(episode),
  downloads: getNestedItems(episode.downloads).map((document) => {
    const key = buildPaymentKey("document", document.downloadid);
    savePaymentResultFromUrl(KIV, key);
    const parsedDocument = parseDocument(document);
    return applyPendingPayment(KIV, key, parsedDocument, !isPaymentSubmittedOrReceived(parsedDocument));
  }),
});

const parseDocumentResponse = (
  response: ResponseEnvelope<DossierDocumentFields>,
): ResponseEnvelope<DossierDocumentFields> =>
  response?.return ? { ...response, return: parseDocument(response.return) } : response;

type EpisodesResult =
  | { state: "ready"; episodes: EpisodeFields[] }
  /** The user has to confirm a one-time code first. */
  | { state: "code" }
  /** `msg` is the error message. Without `msg`, another page has opened, for example the sign-in. */
  | { state: "failed"; msg?: string };

/**
 * Resolves with every response, also with errors. `forceSync` loads new documents from the clinic's own system first.
 */
export const fetchEpisodesRequest = (
  KIV: Kiv,
  userid: Id,
  query: { forceSync?: 0 | 1; nocache?: 1 } = {},
  loading = false,
  background = false,
): Promise<ResponseEnvelope<ResponseList<EpisodeFields>>> =>
  KIV.ajaxRest({
    searchPath: "episodes",
    querystring: { userid, ...query },
    ajax: { options: { method: "GET" } },
    bypassCheckResponse: true,
    loading: { enabled: loading },
    background,
  });

/** Parses the response with a person's episodes. If the session has expired, opens the sign-in. */
export function handleEpisodesResponse(
  KIV: Kiv,
  response: ResponseEnvelope<ResponseList<EpisodeFields>>,
): EpisodesResult {
  if (response.exception === "VELQUIN_DOSSIER_OTP_NOT_VERIFIED") return { state: "code" };
  if (handleAppWideError(KIV, response)) return { state: "failed" };
  if (response.result === "EXCEPTION") return { state: "failed", msg: getExceptionMessage(KIV, response) };
  if (response.result !== "OK") return { state: "failed", msg: response.msg };
  return {
    state: "ready",
    episodes: getResponseItems(response.return).map((episode) => parseEpisodeAndApplyPayments(KIV, episode)),
  };
}

/**
 * Fetches the current episodes of a record, without error messages. Returns undefined after an error, or if the record
 * is locked.
 */
export async function refetchEpisodes(KIV: Kiv, userid: Id): Promise<EpisodeFields[] | undefined> {
  if (!KIV.isLoggedIn() || getNextAccessStep(getHealthRecordAccessState(KIV, userid))) return undefined;
  const response = await fetchEpisodesRequest(KIV, userid, { nocache: 1 }, false, true);
  const outcome = response.result === "OK" ? handleEpisodesResponse(KIV, response) : undefined;
  return outcome?.state === "ready" ? outcome.episodes : undefined;
}

/** Fetches a single document. In the background, errors show no message. */
export const getDownload = (
  KIV: Kiv,
  downloadid: Id,
  userid: Id,
  background = false,
): Promise<ResponseEnvelope<DossierDocumentFields>> =>
  KIV.ajaxRest<DossierDocumentFields>({
    searchPath: getDownloadPath(downloadid),
    querystring: { userid },
    ajax: { options: { method: "GET" } },
    background,
  }).then(parseDocumentResponse);

/** Asks the clinic to create a document. Rejects if the platform refuses. */
export const sendOnDemandDocumentRequest = async (
  KIV: Kiv,
  episodeid: Id,
  downloadid: Id,
  userid: Id,
  requestContext: RequestContext,
): Promise<true> => {
  const response = await KIV.ajaxRest({
    searchPath: `episodes/${encodePathSegment(episodeid)}/${getDownloadPath(downloadid, "/_request")}`,
    querystring: { userid },
    ajax: { options: { method: "POST" }, data: {} },
    ...ALWAYS_SETTLE_OPTIONS,
    requestContext,
  });
  if (response.exception === NO_RESPONSE_EXCEPTION) {
    // Without a response, checks whether the request has arrived anyway.
    const document = await getDownload(KIV, downloadid, userid, true);
    if (!empty(document.return?.demanded)) return true;
  }
  await requireOkResponse(Promise.resolve(response));
  return true;
};

const FILE_POLL_INTERVAL_MS = 15_000;
/** Longer than four intervals, so that the last response can still arrive. */
const FILE_TIMEOUT_MS = 70_000;

/**
 * Asks the platform to load a document's file from the clinic's own system, and polls until the file has arrived.
 * `content` then resolves with the document's data, and rejects after the timeout. Call `stopFetching` when the page
 * closes.
 */
export function requestFileFromClinicSystem(KIV: Kiv, document: DossierDocumentFields, userid: Id) {
  KIV.ajaxRest({
    searchPath: getDownloadPath(document.downloadid, "/_retrieve"),
    querystring: { userid },
    ajax: { options: { method: "POST" }, data: { episodeid: document.episodeid } },
    background: true,
  });
  const poller = Pollinger({
    pollingFunction: () => getDownload(KIV, document.downloadid, userid, true),
    stopFunction: (response) => Boolean(response.return?.url),
    timeout: FILE_POLL_INTERVAL_MS,
    maxExecutionTime: FILE_TIMEOUT_MS,
    stopOnWindowsChange: true,
  });
  return { content: poller.run(), stopFetching: poller.halt };
}

/**
 * Checks the link of a shared document and its passcode, and returns the document to the recipient, who needs no
 * session. Resolves with every response, also with errors.
 */
export const validateDocument = (
  KIV: Kiv,
  downloadid: Id,
  download_sharingid: Id,
  passcode = "",
): Promise<ResponseEnvelope<DossierDocumentFields>> =>
  KIV.ajaxRest<DossierDocumentFields>(
    {
      searchPath: getDownloadPath(downloadid, "/shares/_validate"),
      ajax: { options: { method: "POST" }, data: { download_sharingid, passcode } satisfies RequestData },
      bypassCheckResponse: true,
      handlesNoResponse: true,
      loading: { enabled: true },
    },
    false,
  ).then(parseDocumentResponse);

async function fetchSharesOrUndefined(KIV: Kiv, downloadid: Id, userid: Id): Promise<DocumentSharing[] | undefined> {
  const response = await KIV.ajaxRest<ResponseList<DocumentSharing>>({
    searchPath: getDownloadPath(downloadid, "/shares"),
    querystring: { userid },
    ajax: { options: { method: "GET" } },
    background: true,
  });
  return response.result === "OK" ? getResponseItems(response.return) : undefined;
}

/** Returns an empty list after an error, without a message, because the document itself is still shown. */
export const fetchShares = async (KIV: Kiv, downloadid: Id, userid: Id): Promise<DocumentSharing[]> =>
  (await fetchSharesOrUndefined(KIV, downloadid, userid)) ?? [];

export interface ShareResponse extends ResponseEnvelope {
  download_sharing_link?: string;
}

/**
 * Creates a function that shares a document, for use while a form is open. If the response to an email is lost, the
 * list of shares shows whether it was sent, so that the recipient does not get the same document twice.
 */
export function createDocumentSharer(KIV: Kiv, downloadid: Id, userid: Id) {
  const fetchCurrentShares = () => fetchSharesOrUndefined(KIV, downloadid, userid);
  const previousSharesRequest = fetchCurrentShares();
  return async (
    data: DocumentShareData,
    loading: boolean,
    requestContext: RequestContext,
  ): Promise<ShareResponse | undefined> => {
    const response = await share.shareWithEmail(KIV, data, userid, loading, requestContext);
    if (response?.exception !== NO_RESPONSE_EXCEPTION || !data.email) return response;
    const [previousShares, currentShares] = await Promise.all([previousSharesRequest, fetchCurrentShares()]);
    const countShares = (shares: DocumentSharing[]) => shares.filter(({ email }) => email === data.email).length;
    if (!previousShares || !currentShares) return { ...response, msg: t("Kiv Message Unknown") };
    const isSent = countShares(currentShares) > countShares(previousShares);
    return isSent ? { result: "OK", msg: t("Your request was processed successfully.") } : response;
  };
}
