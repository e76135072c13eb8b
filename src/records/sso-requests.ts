import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";

/** How the browser is redirected to an identity provider. */
export interface IdentityProviderRedirection {
  method?: string;
  url?: string;
  /** Parameters of the redirection, in the order that the identity provider expects. */
  params?: { key: string; value: string }[];
}

export interface TokenContent {
  entity_data?: { sessionid?: string; force_page?: string; force_route?: string; [field: string]: unknown };
}

/** Returns undefined after a refusal, because refusals usually have no value. */
async function fetchResponseValue<Value>(
  KIV: Kiv,
  searchPath: string,
  querystring?: Record<string, unknown>,
  options?: Partial<RequestOptions>,
) {
  const response = await KIV.ajaxRest<Value>({
    searchPath,
    querystring,
    ajax: { options: { method: "GET" } },
    ...options,
  });
  return response.return;
}

export const getSaml2Redirection = (KIV: Kiv, idp: Id) =>
  fetchResponseValue<IdentityProviderRedirection>(KIV, "sso/service_provider/saml2", { idp });

export const getSpidRedirection = (KIV: Kiv, querystring: Record<string, unknown>) =>
  fetchResponseValue<IdentityProviderRedirection>(KIV, "sso/service_provider/spid", querystring);

/**
 * Fetches identity data of a person who is not registered yet. Returns undefined if the platform refuses or does not
 * respond.
 */
export const getToken27 = (KIV: Kiv, id: Id) =>
  fetchResponseValue<TokenContent>(KIV, `token/27/${encodePathSegment(id)}`, undefined, {
    bypassCheckResponse: true,
    preventThrowException: true,
  });

/** Fetches the session that a sign-in by deep link has opened. */
export const getToken29 = (KIV: Kiv, tokenid: string) =>
  fetchResponseValue<TokenContent>(KIV, `token/29/${encodePathSegment(tokenid)}`);
