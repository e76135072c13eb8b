import type { Kiv } from "../core/kiv.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";

interface Fetchable {
  fetch(KIV: Kiv, options: RequestOptions): Promise<unknown>;
}

/** Creates the handler of a request for a list. It also resolves after an error, with an empty list. */
export const createListFetcher =
  <List extends Fetchable>(KIV: Kiv, createList: () => List) =>
  async (querystring?: Record<string, unknown>): Promise<List> => {
    const list = createList();
    await list.fetch(KIV, { querystring });
    return list;
  };
