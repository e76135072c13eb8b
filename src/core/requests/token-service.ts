import { getTimestamp } from "../../utilities/clock.ts";
import type { Id } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { NO_ANSWER } from "./requests.ts";

export interface AccessToken {
  token: string;
  /** Unix seconds. */
  expiration: number;
}

/** Seconds. The platform never gives out a token that is over: then this device's clock is ahead, and cannot tell more. */
const AT_LEAST = 300;

/**
 * A token that opens one thing, such as a document's file, by its address alone. The platform may answer with one that
 * is still valid; `force` asks for a new one. Rejects when there is none, with nothing where the person has been told.
 * One that is fetched in advance comes in the `background`: nobody has asked for it yet.
 */
export async function TokenService(
  KIV: Kiv,
  entity: string,
  id: Id,
  reason: number,
  force = false,
  background = false,
): Promise<AccessToken> {
  const answer = await KIV.ajaxRest<AccessToken>({
    searchPath: "token",
    ajax: { options: { method: "POST" }, data: { entity, entity_id: id, reason, force: force ? 1 : 0 } },
    preventThrowException: true,
    background,
  });
  if (answer?.exception === NO_ANSWER) return Promise.reject();
  if (answer?.result !== "OK" || !answer.return?.token) throw new Error("The platform gave no access token");
  const { return: given } = answer;
  const isOver = given.expiration <= getTimestamp();
  return isOver ? { ...given, expiration: getTimestamp() + AT_LEAST } : given;
}
