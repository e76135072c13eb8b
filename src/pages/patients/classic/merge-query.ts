import { objectToQueryString, parseQueryString } from "../../../utilities/query.ts";

/**
 * Returns the classic console's query string with some parameters changed. All others stay, because the URL holds the
 * console's whole state.
 */
export const mergeQuery = (query: string, changes: Record<string, unknown>): string =>
  `&${objectToQueryString({ ...parseQueryString(query), ...changes })}`;
