import type { Kiv } from "../core/kiv.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";

interface Fetchable {
  fetch(KIV: Kiv, options: RequestOptions): Promise<unknown>;
}

/**
 * Returns a request handler that fetches a list. The list is empty if the platform refuses or does not respond. After
 * an exception of which the user has been notified, the handler never settles.
 */
export const createListFetcher =
  <List extends Fetchable>(KIV: Kiv, createList: () => List) =>
  async (querystring?: Record<string, unknown>): Promise<List> => {
    const list = createList();
    await list.fetch(KIV, { querystring });
    return list;
  };
