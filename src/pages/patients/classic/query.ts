import { objectToQueryString, parseQueryString } from "../../../utilities/query.ts";

/** The address holds the whole state of the older console; what a change does not name stays. */
export const changedQuery = (query: string, changes: Record<string, unknown>): string =>
  `&${objectToQueryString({ ...parseQueryString(query), ...changes })}`;
