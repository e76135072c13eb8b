/*
 * Builds a full address from host, path and encoded query, and throws first if the app or the path
 * is missing.
 */
import type { Kiv } from "../core/kiv.ts";
import { encodePlatformQuery } from "../utilities/query.ts";

export interface UrlParts {
  KIV: Kiv;
  pathname: string;
  querystring?: Record<string, unknown>;
  /** Scheme and host, such as "https://example.com". The default is the clinic's own host. */
  hostname?: string;
}

export function formatURL(options: UrlParts): string {
  if (!options) throw new ReferenceError("You can not use this function without parameters.");
  const { KIV, pathname, querystring = {}, hostname } = options;
  if (!KIV) throw new ReferenceError('The "KIV" parameter is missing.');
  if (!pathname) throw new ReferenceError('The "pathname" parameter is missing.');
  const host = hostname || `${KIV.config.getRightProtocol()}://${KIV.config.get("hostname")}`;
  return `${host}${pathname}?${encodePlatformQuery(querystring)}`;
}
