/*
 * Composes download addresses from the configured access point "token", the instance's common
 * fields and the caller's own fields. The fields come either from a record, which is changed in
 * the process, or from a token that is requested for a document's id.
 */
import { requireApp } from "../core/app-argument.ts";
import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { TokenService } from "../core/requests/token-service.ts";
import { encodeFormData } from "../utilities/query.ts";

type DownloadQuery = Record<string, unknown>;

const MISSING_APP = 'The "KIV" parameter is missing.';

/**
 * The caller's fields are spread last and therefore win over `dbName` and `mobile`.
 */
const downloadQuery = (KIV: Kiv, query: DownloadQuery): DownloadQuery => ({
  dbName: KIV.getDbName(),
  mobile: KIV.config.isMobile() ? 1 : 0,
  ...query,
});

function accessPointAddress(KIV: Kiv, name: "download_file" | "download_document", query: DownloadQuery): string {
  const address = `${KIV.config.getAccessPointConfig("token")?.[name]}&${encodeFormData(query)}`;
  return KIV.isFromKEZ111() ? `${address}&auth_mode=${KIV.constants.AUTH_MODE_KEZ111}` : address;
}

/** The record keeps what was asked for as its `querystring`. */
function addressWithToken(KIV: Kiv, name: "download_file" | "download_document", record: DownloadQuery): string {
  requireApp(KIV, MISSING_APP);
  // Takes out the `querystring` of a previous call, so that calling twice with one record gives
  // the same query and not a nested one.
  const { querystring: _earlier, ...own } = record;
  const query = downloadQuery(KIV, own);
  // Stores the query as an object, before encoding and without `auth_mode`.
  record.querystring = query;
  return accessPointAddress(KIV, name, query);
}

export const getDownloadFileUrl = (KIV: Kiv, record: DownloadQuery): string =>
  addressWithToken(KIV, "download_file", record);

export const getDownloadDocumentUrlWithToken = (KIV: Kiv, record: DownloadQuery): string =>
  addressWithToken(KIV, "download_document", record);

/** Undefined when the platform gives no token for the document. */
export async function getDownloadDocumentUrl(KIV: Kiv, id: Id, more: DownloadQuery = {}): Promise<string | undefined> {
  requireApp(KIV, MISSING_APP);
  const { GET_TOKEN_ENTITY_DOWNLOAD, GET_TOKEN_DOWNLOAD_YOUR_DOCUMENT } = KIV.constants;
  try {
    const { token } = await TokenService(KIV, GET_TOKEN_ENTITY_DOWNLOAD, id, GET_TOKEN_DOWNLOAD_YOUR_DOCUMENT);
    // `more` follows the token, so a `token` in it would replace the requested one.
    return accessPointAddress(KIV, "download_document", downloadQuery(KIV, { token, ...more }));
  } catch {
    return undefined;
  }
}
