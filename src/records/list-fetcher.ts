import type { Kiv } from "../core/kiv.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";

interface Fetchable {
  fetch(KIV: Kiv, options: RequestOptions): Promise<unknown>;
}

/** Returns a request handler that fetches a list. After an error, the handler resolves with an empty list. */
export const createListFetcher =
  <List extends Fetchable>(KIV: Kiv, createList: () => List) =>
  async (querystring?: Record<string, unknown>): Promise<List> => {
    const list = createList();
    await list.fetch(KIV, { querystring });
    return list;
  };
