import type { Kiv } from "../core/kiv.ts";
import { offerRetryIfPageIsMissing } from "../core/navigation/error-page.ts";
import type { ResponseEnvelope } from "../core/platform-data.ts";
import type { RequestOptions } from "../core/requests/requests.ts";
import { NO_RESPONSE_EXCEPTION } from "../core/requests/requests.ts";
import { awaitCheckedResponse } from "./form-request.ts";

/** Shows a loading mask. Returns a function that tells whether the user is still waiting for the page. */
export function showPageLoading(KIV: Kiv): () => boolean {
  const previousView = KIV.mainRegion.currentView;
  KIV.TM.blockLoading({}, true);
  // If no mask has appeared, because the phone app has no network, replaces the previous page with a "try again"
  // button.
  if (previousView && KIV.mainRegion.currentView === previousView) {
    KIV.mainRegion.reset();
    offerRetryIfPageIsMissing(KIV);
  }
  const { currentView } = KIV.mainRegion;
  return () => KIV.mainRegion.currentView === currentView;
}

/** Shows a "try again" button instead of a page that could not be fetched, and the platform's reason. */
export function showPageLoadError(KIV: Kiv, response?: Partial<ResponseEnvelope>): void {
  offerRetryIfPageIsMissing(KIV);
  // Shows no second alert about a missing response.
  if (response?.exception !== NO_RESPONSE_EXCEPTION) KIV.execute("KIV:alert:danger", { msg: response?.msg });
}

interface FetchableList<Entry> {
  fetch(KIV: Kiv, options: RequestOptions): Promise<ResponseEnvelope>;
  toJSON(): Entry[];
}

/**
 * Shows a loading mask while a list is fetched. Resolves with undefined if the user has left the page, or has already
 * been notified of an error. Returns other errors as `errorResponse`.
 */
export async function fetchListWithLoadingMask<Entry>(
  KIV: Kiv,
  list: FetchableList<Entry>,
  querystring?: Record<string, unknown>,
): Promise<{ items: Entry[] } | { errorResponse: ResponseEnvelope } | undefined> {
  const isStillWaiting = showPageLoading(KIV);
  const response = await awaitCheckedResponse(KIV, list.fetch(KIV, { querystring, background: true }));
  if (!isStillWaiting()) return undefined;
  if (!response) {
    offerRetryIfPageIsMissing(KIV);
    return undefined;
  }
  return response.result === "OK" ? { items: list.toJSON() } : { errorResponse: response };
}
