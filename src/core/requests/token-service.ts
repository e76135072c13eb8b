import { getTimestamp } from "../../utilities/clock.ts";
import type { Kiv } from "../kiv.ts";
import type { Id } from "../platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "./requests.ts";

export interface AccessToken {
  token: string;
  /** Unix seconds. */
  expiration: number;
}

/**
 * How long a token is used if it looks expired. The platform never sends expired tokens, so the device's clock must be
 * wrong.
 */
const ASSUMED_TOKEN_VALIDITY_S = 300;

/**
 * Fetches a token for a URL that opens one thing, such as a document's file. The platform may return an earlier token
 * that is still valid; `force` requests a new one. Rejects if there is no token, without a reason if the user has
 * already been notified. Use `background` to fetch a token in advance.
 */
export async function TokenService(
  KIV: Kiv,
  entity: string,
  id: Id,
  reason: number,
  force = false,
  background = false,
): Promise<AccessToken> {
  const response = await KIV.ajaxRest<AccessToken>({
    searchPath: "token",
    ajax: { options: { method: "POST" }, data: { entity, entity_id: id, reason, force: force ? 1 : 0 } },
    preventThrowException: true,
    isOptional: true,
    background,
  });
  if (response?.exception === NO_RESPONSE_EXCEPTION) return Promise.reject();
  if (response?.result !== "OK" || !response.return?.token) throw new Error("The platform gave no access token");
  const { return: accessToken } = response;
  const isExpired = accessToken.expiration <= getTimestamp();
  return isExpired ? { ...accessToken, expiration: getTimestamp() + ASSUMED_TOKEN_VALIDITY_S } : accessToken;
}
