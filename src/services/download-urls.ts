/*
 * Builds the URLs under which files and documents are downloaded. Two functions take the query
 * from a record, and `getDownloadDocumentUrl` first requests a token for a document's id. All of
 * them add the instance's common fields and join the result to the URL configured for the access
 * point "token".
 */
import { assertApp } from "../core/assert-app.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { TokenService } from "../core/requests/token-service.ts";
import { encodePlatformQuery } from "../utilities/query.ts";

type DownloadQuery = Record<string, unknown>;

const MISSING_KIV_TEXT = 'The "KIV" parameter is missing.';

/**
 * `query` comes last, so a `dbName` or `mobile` in it replaces the default.
 */
const buildDownloadQuery = (KIV: Kiv, query: DownloadQuery): DownloadQuery => ({
  dbName: KIV.getDbName(),
  mobile: KIV.config.isMobile() ? 1 : 0,
  ...query,
});

function buildDownloadUrl(KIV: Kiv, name: "download_file" | "download_document", query: DownloadQuery): string {
  // Joins with `&`, so the configured URL has to contain a `?` already.
  const url = `${KIV.config.getAccessPointConfig("token")?.[name]}&${encodePlatformQuery(query)}`;
  return KIV.isFromKEZ111() ? `${url}&auth_mode=${KIV.constants.AUTH_MODE_KEZ111}` : url;
}

/** Returns the download URL with the fields of `record`. Also saves the URL's query in `record.querystring`. */
function setQueryAndBuildDownloadUrl(
  KIV: Kiv,
  name: "download_file" | "download_document",
  record: DownloadQuery,
): string {
  assertApp(KIV, MISSING_KIV_TEXT);
  // Leaves out the query saved by an earlier call; otherwise each call would nest the previous one
  // inside the new query.
  const { querystring: _earlier, ...ownFields } = record;
  const query = buildDownloadQuery(KIV, ownFields);
  record.querystring = query;
  return buildDownloadUrl(KIV, name, query);
}

export const getDownloadFileUrl = (KIV: Kiv, record: DownloadQuery): string =>
  setQueryAndBuildDownloadUrl(KIV, "download_file", record);

export const getDownloadDocumentUrlWithToken = (KIV: Kiv, record: DownloadQuery): string =>
  setQueryAndBuildDownloadUrl(KIV, "download_document", record);

/** Returns undefined if the platform gives no token for the document. */
export async function getDownloadDocumentUrl(
  KIV: Kiv,
  id: Id,
  extraQuery: DownloadQuery = {},
): Promise<string | undefined> {
  assertApp(KIV, MISSING_KIV_TEXT);
  const { GET_TOKEN_ENTITY_DOWNLOAD, GET_TOKEN_DOWNLOAD_YOUR_DOCUMENT } = KIV.constants;
  try {
    const { token } = await TokenService(KIV, GET_TOKEN_ENTITY_DOWNLOAD, id, GET_TOKEN_DOWNLOAD_YOUR_DOCUMENT);
    return buildDownloadUrl(KIV, "download_document", buildDownloadQuery(KIV, { token, ...extraQuery }));
  } catch {
    // Covers a failed token request as well as an error while building the URL. The check of `KIV`
    // is outside the `try`, so its error reaches the caller.
    return undefined;
  }
}
