import type { Kiv } from "../core/kiv.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";

interface Fetchable {
  fetch(KIV: Kiv, options: RequestOptions): Promise<unknown>;
}

/** Handler of a request for a list. It resolves with the list after a refusal too; the list is empty then. */
export const listFetcher =
  <List extends Fetchable>(KIV: Kiv, create: () => List) =>
  async (querystring?: Record<string, unknown>): Promise<List> => {
    const list = create();
    await list.fetch(KIV, { querystring });
    return list;
  };
