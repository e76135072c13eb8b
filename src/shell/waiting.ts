import type { ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { offerAnotherTry } from "../core/navigation/page-problem.ts";
import type { RequestOptions } from "../core/requests/requests.ts";
import { NO_ANSWER } from "../core/requests/requests.ts";
import { heard } from "./form-request.ts";

/** Shows that the page is on its way. Answers later whether the person is still waiting for it. */
export function waitForPage(KIV: Kiv): () => boolean {
  const before = KIV.mainRegion.currentView;
  KIV.TM.blockLoading({}, true);
  // Without a network the phone app shows no mask, and the page before must not stand at the address of this one.
  if (before && KIV.mainRegion.currentView === before) {
    KIV.mainRegion.reset();
    offerAnotherTry(KIV);
  }
  const { currentView } = KIV.mainRegion;
  return () => KIV.mainRegion.currentView === currentView;
}

/** In place of a page that could not be read: the platform's reason, and another try. */
export function tellMissingPage(KIV: Kiv, answer?: Partial<ResponseEnvelope>): void {
  offerAnotherTry(KIV);
  // Of a missing answer the request layer has told already.
  if (answer?.exception !== NO_ANSWER) KIV.execute("KIV:alert:danger", { msg: answer?.msg });
}

interface FetchedList<Entry> {
  fetch(KIV: Kiv, options: RequestOptions): Promise<ResponseEnvelope>;
  toJSON(): Entry[];
}

/** Shows that a list is on its way. Nothing once the person has gone on, or reads already why it does not come. */
export async function waitForList<Entry>(
  KIV: Kiv,
  list: FetchedList<Entry>,
  querystring?: Record<string, unknown>,
): Promise<{ entries: Entry[] } | { refusal: ResponseEnvelope } | undefined> {
  const isWaiting = waitForPage(KIV);
  const answer = await heard(KIV, list.fetch(KIV, { querystring, background: true }));
  if (!isWaiting()) return undefined;
  if (!answer) {
    offerAnotherTry(KIV);
    return undefined;
  }
  return answer.result === "OK" ? { entries: list.toJSON() } : { refusal: answer };
}
