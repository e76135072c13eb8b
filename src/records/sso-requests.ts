import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { pathSegment } from "../utilities/path-segment.ts";

/** How the browser is sent to an identity provider. */
export interface ProviderRedirection {
  method?: string;
  url?: string;
  /** In the order in which the provider wants them. */
  params?: { key: string; value: string }[];
}

export interface IdentityToken {
  entity_data?: { sessionid?: string; force_page?: string; force_route?: string; [field: string]: unknown };
}

/** A refusal as a rule has no value, so these give nothing then. */
async function read<Value>(
  KIV: Kiv,
  searchPath: string,
  querystring?: Record<string, unknown>,
  options?: Partial<RequestOptions>,
) {
  const answer = await KIV.ajaxRest<Value>({
    searchPath,
    querystring,
    ajax: { options: { method: "GET" } },
    ...options,
  });
  return answer.return;
}

export const getSaml2Redirection = (KIV: Kiv, idp: Id) =>
  read<ProviderRedirection>(KIV, "sso/service_provider/saml2", { idp });

export const getSpidRedirection = (KIV: Kiv, querystring: Record<string, unknown>) =>
  read<ProviderRedirection>(KIV, "sso/service_provider/spid", querystring);

/** Identity data of a person who is not registered yet. Rejects when the platform cannot be asked. */
export const getToken27 = (KIV: Kiv, id: Id) =>
  read<IdentityToken>(KIV, `token/27/${pathSegment(id)}`, undefined, {
    bypassCheckResponse: true,
    preventThrowException: true,
  });

/** The session that a sign-on by deep link opens. */
export const getToken29 = (KIV: Kiv, tokenid: string) => read<IdentityToken>(KIV, `token/29/${pathSegment(tokenid)}`);
